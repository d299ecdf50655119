// A banner that tells the user something important about the page, with its buttons underneath.

import type { ReactNode } from 'react'
import { cn } from './cn.ts'

/**
 * Draws a banner in which one `tone` picks the colours of the box here and of the dot from `dots`.
 * The keys of this table are also the type of `tone`, so a new tone needs an entry in both.
 */
const tones = {
  warn: 'bg-warn-soft text-warn-ink',
  danger: 'bg-danger-soft text-danger-press',
  info: 'bg-accent-soft text-accent-press',
}
const dots = { warn: 'bg-warn', danger: 'bg-danger', info: 'bg-accent' }

export function Notice({
  tone = 'warn',
  children,
  actions,
  className,
}: {
  tone?: keyof typeof tones
  children: ReactNode
  actions?: ReactNode
  className?: string
}) {
  // The status role is announced politely, without interrupting what is being read.
  return (
    <div role="status" className={cn('rounded-menu px-3 py-2.5 text-ui', tones[tone], className)}>
      <div className="flex gap-2">
        <span aria-hidden="true" className={cn('mt-2 size-1.5 shrink-0 rounded-full', dots[tone])} />
        <div className="min-w-0">{children}</div>
      </div>
      {actions && <div className="mt-2 flex flex-wrap items-center gap-1.5">{actions}</div>}
    </div>
  )
}
