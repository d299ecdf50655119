// Content of any kind that opens beside its button.

import { Popover as Base } from '@base-ui/react/popover'
import type { ComponentProps } from 'react'
import { popupMotion, type Styled } from './classes.ts'
import { cn } from './cn.ts'

/**
 * Pairs the Base UI popover root and trigger with a styled content part that brings its own portal
 * and positioner. The root holds the open state that trigger and content share, so both must stand
 * inside it.
 */
export const Popover = Base.Root
export const PopoverTrigger = Base.Trigger

export function PopoverContent({
  side = 'bottom',
  align = 'start',
  sideOffset = 4,
  alignOffset = 0,
  anchor,
  className,
  ...props
}: Styled<ComponentProps<typeof Base.Popup>> &
  Pick<ComponentProps<typeof Base.Positioner>, 'side' | 'align' | 'sideOffset' | 'alignOffset' | 'anchor'>) {
  // Without an `anchor` the popup is placed against its trigger. The positioner supplies
  // `--available-height`, so long content scrolls inside the popup instead of running past the
  // window.
  return (
    <Base.Portal>
      <Base.Positioner
        side={side}
        align={align}
        sideOffset={sideOffset}
        alignOffset={alignOffset}
        anchor={anchor}
        className="z-menu"
      >
        <Base.Popup
          className={cn(
            'max-h-(--available-height) w-72 overflow-y-auto rounded-menu bg-popover p-4 text-popover-foreground text-ui shadow-menu outline-none',
            popupMotion,
            className,
          )}
          {...props}
        />
      </Base.Positioner>
    </Base.Portal>
  )
}
