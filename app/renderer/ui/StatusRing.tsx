// The status of a topic: an empty ring, a half, a tick. The status is also given in words, beside it or as its label.

import { cn } from './cn.ts'

export type TopicStatus = 'open' | 'partial' | 'answered'

const colours = { open: 'text-warn', partial: 'text-type-epub', answered: 'text-ok' }

export function StatusRing({
  status,
  label,
  className,
  ...marks
}: {
  status: TopicStatus
  label?: string | undefined
  className?: string | undefined
  'data-status-ring'?: string
}) {
  return (
    <svg
      {...marks}
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={!label}
      viewBox="0 0 14 14"
      fill="none"
      className={cn('size-3.5 shrink-0', colours[status], className)}
    >
      {status === 'answered' ? (
        <>
          <circle cx="7" cy="7" r="6" fill="currentColor" />
          <path d="m4.4 7.2 1.9 1.8 3.4-3.8" className="stroke-paper" strokeWidth="1.5" strokeLinecap="round" />
        </>
      ) : (
        <circle cx="7" cy="7" r="5.2" stroke="currentColor" strokeWidth="1.6" />
      )}
      {status === 'partial' && <path d="M7 3.8a3.2 3.2 0 0 1 0 6.4z" fill="currentColor" />}
    </svg>
  )
}
