// Says that there is nothing here yet: one bold sentence, and a grey one that says what to do.

import type { ReactNode } from 'react'
import { cn } from './cn.ts'

export interface EmptyStateProps {
  picture?: ReactNode
  title: ReactNode
  description?: ReactNode
  /** Buttons. */
  children?: ReactNode
  className?: string
}

export function EmptyState({ picture, title, description, children, className }: EmptyStateProps) {
  return (
    <div className={cn('flex flex-col items-center justify-center px-6 py-8 text-center', className)}>
      {picture && <div className="mb-4 text-line-2">{picture}</div>}
      <p className="text-balance font-semibold text-title">{title}</p>
      {description && <p className="mt-1.5 max-w-90 text-pretty text-ink-3 text-small leading-5">{description}</p>}
      {children && <div className="mt-3 flex gap-2">{children}</div>}
    </div>
  )
}
