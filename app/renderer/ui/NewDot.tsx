// "Something new": a red dot, never a number.

import { cn } from './cn.ts'

export function NewDot({ label, className }: { label: string; className?: string }) {
  return <span role="img" aria-label={label} className={cn('size-1.5 shrink-0 rounded-full bg-new', className)} />
}
