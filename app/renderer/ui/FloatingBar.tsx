// The toolbar for the selected rows, floating over the end of their list.

import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

export function FloatingBar({ label, className, ...props }: ComponentProps<'div'> & { label: string }) {
  return (
    <div
      role="toolbar"
      aria-label={label}
      data-bottom-bar
      className={cn(
        'absolute inset-x-0 bottom-6 z-bar mx-auto flex w-fit max-w-[calc(100%-32px)] items-center gap-1 rounded-bar bg-paper p-0.75 shadow-menu transition-[opacity,translate] duration-150 ease-out starting:translate-y-1 starting:opacity-0',
        // The bar makes way for the assistant's disc in a narrow window.
        'max-[52rem]:right-20',
        className,
      )}
      {...props}
    />
  )
}
