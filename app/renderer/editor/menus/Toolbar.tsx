// The look of the bars that float over the page. Pressing one moves neither the editor's focus nor its selection.

import type { ComponentProps, ReactNode } from 'react'
import { Button, type ButtonProps, cn } from '../../ui/index.ts'
import { keepFocus } from '../../widgets/keepFocus.ts'

export function Toolbar({ label, className, ...props }: ComponentProps<'div'> & { label: string }) {
  return (
    <div
      role="toolbar"
      aria-label={label}
      className={cn('flex flex-wrap items-center gap-0.5 rounded-bar bg-paper p-1 shadow-menu', className)}
      onMouseDown={keepFocus}
      {...props}
    />
  )
}

export function ToolbarButton({ icon, label, className, ...props }: ButtonProps & { icon: ReactNode; label: string }) {
  return (
    <Button variant="ghost" size="sm" title={label} className={cn('px-2 [&>svg]:size-3.5!', className)} {...props}>
      {icon}
      {label}
    </Button>
  )
}

export function ToolbarRule() {
  return <span className="mx-0.5 h-4 w-px bg-line" />
}
