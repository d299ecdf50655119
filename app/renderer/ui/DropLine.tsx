// Marks where a dragged row will land. Its parent is the row beside the gap.

import { cn } from './cn.ts'

export function DropLine({ edge, className }: { edge: 'top' | 'bottom'; className?: string }) {
  return (
    <span
      aria-hidden="true"
      className={cn(
        'pointer-events-none absolute right-2.5 left-1.25 z-sticky h-0.5 bg-accent before:absolute before:-top-0.75 before:left-0 before:size-2 before:rounded-full before:border-2 before:border-accent before:bg-paper',
        edge === 'top' ? '-top-px' : '-bottom-px',
        className,
      )}
    />
  )
}
