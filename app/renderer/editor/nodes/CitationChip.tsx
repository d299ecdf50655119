// The look of citations in the editor and in the read-only view: a small raised chip, and its popover.

import type { ComponentProps } from 'react'
import { cn, Popover, PopoverContent } from '../../ui/index.ts'
import { keepFocus } from '../../widgets/keepFocus.ts'
import type { HoverPopover } from './useHoverPopover.ts'
import './chips.css'

interface CitationChipProps extends ComponentProps<'button'> {
  /** True if the cited thing cannot be opened. */
  muted?: boolean
}

export function CitationChip({ muted = false, className, ...props }: CitationChipProps) {
  return (
    <button
      type="button"
      data-muted={muted || undefined}
      className={className ? `citation-chip ${className}` : 'citation-chip'}
      onMouseDown={keepFocus}
      {...props}
    />
  )
}

interface ChipPopoverProps extends Omit<ComponentProps<typeof PopoverContent>, 'popover'> {
  popover: HoverPopover
}

/** The popover of a chip. Mount it only while it is open: a page may hold thousands of chips. */
export function ChipPopover({ popover, className, ...props }: ChipPopoverProps) {
  return (
    <Popover open onOpenChange={(open) => open || popover.close()}>
      <PopoverContent
        anchor={popover.triggerRef}
        initialFocus={false}
        finalFocus={false}
        className={cn('grid w-80 gap-1 p-3 wrap-anywhere in-data-anchor-hidden:invisible', className)}
        onMouseDown={keepFocus}
        {...popover.hoverProps}
        {...props}
      />
    </Popover>
  )
}
