// The shape of what is being loaded. It waits 200 ms, since most things are there by then.

import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

export function Skeleton({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      aria-hidden="true"
      className={cn(
        'rounded-badge bg-press transition-opacity delay-200 duration-120 starting:opacity-0 motion-reduce:duration-0',
        className,
      )}
      {...props}
    />
  )
}

const widths = ['w-[70%]', 'w-[54%]', 'w-[63%]', 'w-[46%]']

export function SkeletonRows({
  label,
  rows = 3,
  size = 'default',
  className,
}: {
  /** Read aloud while the rows load. */
  label: string
  rows?: number
  /** The height of the real rows: 52 px in lists, 44 px in tables. */
  size?: 'default' | 'sm'
  className?: string
}) {
  return (
    <div role="status" aria-label={label} className={className}>
      {Array.from({ length: rows }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows have no other identity
        <div key={row} className={cn('flex items-center gap-3', size === 'sm' ? 'h-11' : 'h-13')}>
          <Skeleton className={size === 'sm' ? 'size-5.5 rounded-control' : 'size-8 rounded-menu'} />
          <div className={widths[row % widths.length]}>
            <Skeleton className="h-3" />
            {size === 'default' && <Skeleton className="mt-2 h-2.25 w-[45%] bg-press/70" />}
          </div>
        </div>
      ))}
    </div>
  )
}
