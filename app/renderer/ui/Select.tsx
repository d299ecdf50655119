// One choice out of a few. Give `items` to the root, so that the closed control can show the label of its value.

import { Select as Base } from '@base-ui/react/select'
import { Check, ChevronDown, ChevronUp } from 'lucide-react'
import type { ComponentProps } from 'react'
import { fieldBox, focusRing, menuLabel, menuLine, menuPopup, menuRow, popupMotion, type Styled } from './classes.ts'
import { cn } from './cn.ts'

/**
 * Holds the value and the open state that the parts below read through Base UI's context, so they
 * have to be rendered inside it.
 */
export const Select = Base.Root
export const SelectGroup = Base.Group

/**
 * `className` is taken out of the props and merged; left in the spread, it would replace the
 * classes set here. The other parts do the same.
 */
export function SelectValue({ className, ...props }: Styled<ComponentProps<typeof Base.Value>>) {
  return <Base.Value className={cn('truncate data-placeholder:text-ink-3', className)} {...props} />
}

/**
 * The chevron is added after `children`, so a caller passes only what stands to its left, usually
 * a `SelectValue`.
 */
export function SelectTrigger({ className, children, ...props }: Styled<ComponentProps<typeof Base.Trigger>>) {
  return (
    <Base.Trigger
      className={cn(
        fieldBox,
        focusRing,
        'flex cursor-default select-none items-center justify-between gap-2 px-2.5 data-disabled:border-line data-disabled:bg-hover data-disabled:text-ink-4 data-popup-open:border-edge aria-invalid:border-destructive',
        className,
      )}
      {...props}
    >
      {children}
      <Base.Icon>
        <ChevronDown className="size-3.5 stroke-[1.6] text-ink-3" />
      </Base.Icon>
    </Base.Trigger>
  )
}

/**
 * `side`, `align` and `sideOffset` go to the positioner, everything else to the popup.
 * `alignItemWithTrigger` is off because Base UI would otherwise lay the chosen item over the
 * trigger, and the side and offset would not count. The popup is at least as wide as its trigger
 * through `--anchor-width`. The scroll arrows stand outside the list, so `children` should be only
 * items, groups, labels and separators.
 */
export function SelectContent({
  side = 'bottom',
  align = 'start',
  sideOffset = 4,
  className,
  children,
  ...props
}: Styled<ComponentProps<typeof Base.Popup>> &
  Pick<ComponentProps<typeof Base.Positioner>, 'side' | 'align' | 'sideOffset'>) {
  return (
    <Base.Portal>
      <Base.Positioner
        side={side}
        align={align}
        sideOffset={sideOffset}
        alignItemWithTrigger={false}
        className="z-menu select-none outline-none"
      >
        <Base.Popup className={cn(menuPopup, popupMotion, 'min-w-(--anchor-width)', className)} {...props}>
          <SelectScrollUpButton />
          <Base.List>{children}</Base.List>
          <SelectScrollDownButton />
        </Base.Popup>
      </Base.Positioner>
    </Base.Portal>
  )
}

/**
 * `children` sit in `ItemText`, apart from the tick, so the tick is no part of the item's text.
 * Base UI renders the indicator only in the selected item.
 */
export function SelectItem({ className, children, ...props }: Styled<ComponentProps<typeof Base.Item>>) {
  return (
    <Base.Item className={cn(menuRow, className)} {...props}>
      <Base.ItemText className="flex items-center gap-2.5">{children}</Base.ItemText>
      <Base.ItemIndicator className="ml-auto pl-4">
        <Check className="size-4 stroke-[1.6] text-ink-3" />
      </Base.ItemIndicator>
    </Base.Item>
  )
}

/**
 * Belongs inside a `SelectGroup`, which Base UI names after it for screen readers.
 */
export function SelectLabel({ className, ...props }: Styled<ComponentProps<typeof Base.GroupLabel>>) {
  return <Base.GroupLabel className={cn(menuLabel, className)} {...props} />
}

export function SelectSeparator({ className, ...props }: Styled<ComponentProps<typeof Base.Separator>>) {
  return <Base.Separator className={cn(menuLine, className)} {...props} />
}

/**
 * Shared by both arrows; each adds the edge it sticks to, without which `sticky` would have no
 * effect. The opaque background keeps the items that scroll beneath from showing through.
 */
const scrollArrow =
  'sticky z-sticky flex h-5 w-full items-center justify-center bg-popover text-ink-3 [&>svg]:size-3.5 [&>svg]:stroke-[1.6]'

/**
 * `SelectContent` places this one before the list, pinned to the top. Base UI shows it only while
 * there are items above to scroll to.
 */
export function SelectScrollUpButton({ className, ...props }: Styled<ComponentProps<typeof Base.ScrollUpArrow>>) {
  return (
    <Base.ScrollUpArrow className={cn(scrollArrow, 'top-0', className)} {...props}>
      <ChevronUp />
    </Base.ScrollUpArrow>
  )
}

/**
 * The counterpart after the list, pinned to the bottom and shown while items remain below.
 */
export function SelectScrollDownButton({ className, ...props }: Styled<ComponentProps<typeof Base.ScrollDownArrow>>) {
  return (
    <Base.ScrollDownArrow className={cn(scrollArrow, 'bottom-0', className)} {...props}>
      <ChevronDown />
    </Base.ScrollDownArrow>
  )
}
