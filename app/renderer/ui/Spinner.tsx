// Says that something is under way. Decoration: the words beside it, or its label, carry the meaning.

import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

export function Spinner({ className, label, ...props }: ComponentProps<'svg'> & { label?: string }) {
  return (
    <svg
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={!label}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth="1.6"
      strokeLinecap="round"
      data-spinner=""
      className={cn('size-4 shrink-0 animate-spin', className)}
      {...props}
    >
      <path d="M21 12a9 9 0 1 1-6.2-8.6" />
    </svg>
  )
}
