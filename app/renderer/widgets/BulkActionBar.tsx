// The bar with the actions on the selected rows of a list. It floats in the nearest positioned element.

import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, type ButtonProps, cn, FloatingBar, IconButton, Separator } from '../ui/index.ts'

export interface BulkActionBarProps {
  label: string
  clearLabel: string
  onClear(): void
  children: ReactNode
}

export function BulkActionBar({ label, clearLabel, onClear, children }: BulkActionBarProps) {
  return (
    <FloatingBar label={label}>
      {children}
      <Separator orientation="vertical" className="my-1.5" />
      <IconButton label={clearLabel} onClick={onClear}>
        <X />
      </IconButton>
    </FloatingBar>
  )
}

export function BulkButton({ variant = 'ghost', className, ...props }: ButtonProps) {
  return (
    <Button
      variant={variant}
      size="sm"
      className={cn('h-8', variant === 'ghost' && 'text-ink', className)}
      {...props}
    />
  )
}
