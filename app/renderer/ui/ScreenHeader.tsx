// The strip at the top of every screen: the breadcrumb at the left, the buttons at the right.

import type { ReactNode } from 'react'
import { cn } from './cn.ts'

export function ScreenHeader({
  children,
  actions,
  className,
}: {
  children: ReactNode
  actions?: ReactNode
  className?: string
}) {
  return (
    <header className={cn('flex h-12 shrink-0 items-center gap-4 px-gutter', className)}>
      <div className="flex min-w-0 flex-1 items-center gap-2">{children}</div>
      {actions && <div className="flex shrink-0 items-center gap-2">{actions}</div>}
    </header>
  )
}
