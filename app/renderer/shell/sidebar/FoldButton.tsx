// The button that folds and unfolds the list below its row.

import { ChevronDown } from 'lucide-react'
import { cn, IconButton } from '../../ui/index.ts'

interface FoldButtonProps {
  open: boolean
  collapseLabel: string
  expandLabel: string
  onToggle: () => void
}

export function FoldButton({ open, collapseLabel, expandLabel, onToggle }: FoldButtonProps) {
  return (
    <IconButton size="xs" label={open ? collapseLabel : expandLabel} hintSide="right" onClick={onToggle}>
      <ChevronDown className={cn('transition-transform duration-120', !open && '-rotate-90')} />
    </IconButton>
  )
}
