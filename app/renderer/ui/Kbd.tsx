// A key to press.

import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/**
 * Draws its children as a small keycap that grows with longer names; the caller's classes come
 * after the built-in ones.
 */
export function Kbd({ className, ...props }: ComponentProps<'kbd'>) {
  return (
    <kbd
      className={cn(
        'inline-flex h-5 min-w-5.5 items-center justify-center rounded-badge border border-line border-b-2 bg-paper px-1 font-sans text-ink-3 text-tiny',
        className,
      )}
      {...props}
    />
  )
}
