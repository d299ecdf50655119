// The frame of a popup beside a selection. A press on it neither reaches the reader nor changes the selection.

import type { ComponentProps, CSSProperties } from 'react'
import { cn } from '../../ui/index.ts'

export function SelectionPopup({ className, ...props }: ComponentProps<'div'> & { style: CSSProperties }) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: holds presses back, and does nothing of its own
    <div
      className={cn('absolute z-30', className)}
      onMouseDown={(event) => {
        event.preventDefault()
        event.stopPropagation()
      }}
      {...props}
    />
  )
}
