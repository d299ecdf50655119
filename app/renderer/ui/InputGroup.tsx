// A field with something inside besides the text: an icon before it, a spinner or a button after it.

import type { ComponentProps } from 'react'
import { fieldBox } from './classes.ts'
import { cn } from './cn.ts'

export function InputGroup({ className, ...props }: ComponentProps<'div'>) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press on the frame only reaches the input that it frames
    <div
      onMouseDown={(event) => {
        if ((event.target as Element).closest('input, textarea, button, a')) return
        event.preventDefault()
        event.currentTarget.querySelector('input')?.focus()
      }}
      className={cn(
        fieldBox,
        'flex cursor-text items-center gap-2 px-2.5 has-[input:focus]:border-ring has-[input:focus]:ring-3 has-[input:focus]:ring-accent-soft has-[input:disabled]:border-line has-[input:disabled]:bg-hover has-[input:disabled]:text-ink-4 has-[input[aria-invalid=true]]:border-destructive [&>svg]:size-4 [&>svg]:shrink-0 [&>svg]:stroke-[1.6] [&>svg]:text-ink-3',
        className,
      )}
      {...props}
    />
  )
}

export function InputGroupInput({ className, ...props }: ComponentProps<'input'>) {
  return (
    <input
      className={cn(
        'h-full min-w-0 flex-1 bg-transparent outline-none placeholder:text-ink-3 disabled:placeholder:text-ink-4 [&::-webkit-search-cancel-button]:hidden',
        className,
      )}
      {...props}
    />
  )
}
