// A word or two about the control under the pointer or focus. It repeats or extends the control's label, and never
// replaces it.

import { Tooltip as Base } from '@base-ui/react/tooltip'
import type { ComponentProps, ReactElement, ReactNode } from 'react'
import { popupMotion, type Styled } from './classes.ts'
import { cn } from './cn.ts'

export const Tooltip = Base.Root
export const TooltipTrigger = Base.Trigger

/** Shares the delay: once one tooltip is open, its neighbours open at once. */
export function TooltipProvider({ delay = 500, ...props }: ComponentProps<typeof Base.Provider>) {
  return <Base.Provider delay={delay} {...props} />
}

type PlacementProps = Pick<ComponentProps<typeof Base.Positioner>, 'side' | 'align' | 'sideOffset' | 'alignOffset'>

export function TooltipContent({
  side = 'bottom',
  align,
  sideOffset = 6,
  alignOffset,
  anchor,
  className,
  ...props
}: Styled<ComponentProps<typeof Base.Popup>> &
  PlacementProps &
  Pick<ComponentProps<typeof Base.Positioner>, 'anchor'>) {
  return (
    <Base.Portal>
      <Base.Positioner
        side={side}
        align={align}
        sideOffset={sideOffset}
        alignOffset={alignOffset}
        anchor={anchor}
        className="z-tooltip"
      >
        <Base.Popup
          role="tooltip"
          className={cn(
            'max-w-72 rounded-control bg-inverse px-2 py-1 text-tiny text-primary-foreground data-instant:transition-none',
            popupMotion,
            className,
          )}
          {...props}
        />
      </Base.Positioner>
    </Base.Portal>
  )
}

interface HintProps extends PlacementProps {
  text: ReactNode
  /** Keys that do the same, such as ⌘B. */
  keys?: string | undefined
  children: ReactElement
}

/** Puts a tooltip on a single control. */
export function Hint({ text, keys, children, ...placement }: HintProps) {
  return (
    <Tooltip>
      <TooltipTrigger render={children} />
      <TooltipContent {...placement}>
        {text}
        {keys && <span className="ml-2 text-ink-4">{keys}</span>}
      </TooltipContent>
    </Tooltip>
  )
}
