// A side panel with its own open state. Without the overlay the page beside it stays in use.

import type { ComponentProps } from 'react'
import { Sheet, SheetContent } from './Sheet.tsx'

export interface DrawerProps extends ComponentProps<typeof SheetContent> {
  open: boolean
  onOpenChange: (open: boolean) => void
}

export function Drawer({ open, onOpenChange, overlay = true, ...props }: DrawerProps) {
  return (
    <Sheet open={open} onOpenChange={(next) => onOpenChange(next)} modal={overlay} disablePointerDismissal={!overlay}>
      <SheetContent overlay={overlay} {...props} />
    </Sheet>
  )
}
