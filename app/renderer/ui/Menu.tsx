// The parts that dropdown and context menus have in common.

import { Menu } from '@base-ui/react/menu'
import { Check, ChevronRight } from 'lucide-react'
import { type ComponentProps, createContext, useContext } from 'react'
import { menuLabel, menuLine, menuPopup, menuRow, popupMotion, type Styled } from './classes.ts'
import { cn } from './cn.ts'

/**
 * Gives the Base UI menu parts a shared look, for use inside a menu root that the caller supplies.
 * Placement props go to the positioner and the rest to the popup, and submenus take the same path
 * with other defaults. Both kinds of group set a context that the label reads to choose its
 * element.
 */
export type PlacementProps = Pick<
  ComponentProps<typeof Menu.Positioner>,
  'side' | 'align' | 'sideOffset' | 'alignOffset'
>

export type MenuContentProps = Styled<ComponentProps<typeof Menu.Popup>> & PlacementProps

export function MenuPopup({ className, ...props }: Styled<ComponentProps<typeof Menu.Popup>>) {
  return <Menu.Popup className={cn(menuPopup, popupMotion, className)} {...props} />
}

export function MenuItem({
  variant = 'default',
  className,
  ...props
}: Styled<ComponentProps<typeof Menu.Item>> & { variant?: 'default' | 'destructive' }) {
  // The red icon is limited to enabled items and the text turns grey on disabled ones, so an entry
  // that cannot be used does not look like a live one.
  const destructive =
    'text-destructive data-highlighted:bg-danger-soft not-data-disabled:[&>svg]:text-destructive data-disabled:text-ink-4'
  return <Menu.Item className={cn(menuRow, variant === 'destructive' && destructive, className)} {...props} />
}

/**
 * Base UI mounts the indicator only while the item is checked, unless told to keep it. `ml-auto`
 * pushes the tick to the right end, so the text does not shift when it comes and goes.
 */
export function MenuCheckboxItem({ className, children, ...props }: Styled<ComponentProps<typeof Menu.CheckboxItem>>) {
  return (
    <Menu.CheckboxItem className={cn(menuRow, className)} {...props}>
      {children}
      <Menu.CheckboxItemIndicator className="ml-auto pl-4">
        <Check className="size-4 stroke-[1.6] text-ink-3" />
      </Menu.CheckboxItemIndicator>
    </Menu.CheckboxItem>
  )
}

export function MenuRadioItem({ className, children, ...props }: Styled<ComponentProps<typeof Menu.RadioItem>>) {
  return (
    <Menu.RadioItem className={cn(menuRow, className)} {...props}>
      {children}
      <Menu.RadioItemIndicator className="ml-auto pl-4">
        <Check className="size-4 stroke-[1.6] text-ink-3" />
      </Menu.RadioItemIndicator>
    </Menu.RadioItem>
  )
}

// A label inside a group names the group; one that stands alone is only a heading.
const InGroup = createContext(false)

export function MenuGroup(props: ComponentProps<typeof Menu.Group>) {
  return (
    <InGroup value={true}>
      <Menu.Group {...props} />
    </InGroup>
  )
}

/**
 * Sets the same flag as MenuGroup, so a label in here also becomes a `Menu.GroupLabel`.
 */
export function MenuRadioGroup(props: ComponentProps<typeof Menu.RadioGroup>) {
  return (
    <InGroup value={true}>
      <Menu.RadioGroup {...props} />
    </InGroup>
  )
}

export function MenuLabel({ className, ...props }: ComponentProps<'div'>) {
  // A `Menu.GroupLabel` registers itself with the group around it. Outside a group the context
  // keeps its default of false, and a plain div is used, which needs no group.
  const Label = useContext(InGroup) ? Menu.GroupLabel : 'div'
  return <Label className={cn(menuLabel, className)} {...props} />
}

export function MenuSeparator({ className, ...props }: Styled<ComponentProps<typeof Menu.Separator>>) {
  return <Menu.Separator className={cn(menuLine, className)} {...props} />
}

export function MenuShortcut({ className, ...props }: ComponentProps<'span'>) {
  return <span className={cn('ml-auto pl-4 text-small text-ink-3', className)} {...props} />
}

export function MenuSubTrigger({ className, children, ...props }: Styled<ComponentProps<typeof Menu.SubmenuTrigger>>) {
  return (
    <Menu.SubmenuTrigger className={cn(menuRow, 'data-popup-open:bg-hover', className)} {...props}>
      {children}
      <ChevronRight className="ml-auto" />
    </Menu.SubmenuTrigger>
  )
}

export function MenuContent({
  side = 'bottom',
  align = 'start',
  sideOffset = 4,
  alignOffset = 0,
  ...props
}: MenuContentProps) {
  // The portal takes the menu out of its parent's DOM, so an ancestor that clips its overflow
  // cannot cut it off. The stacking class sits on the positioner because that is the element being
  // placed.
  return (
    <Menu.Portal>
      <Menu.Positioner
        side={side}
        align={align}
        sideOffset={sideOffset}
        alignOffset={alignOffset}
        className="z-menu outline-none"
      >
        <MenuPopup {...props} />
      </Menu.Positioner>
    </Menu.Portal>
  )
}

export function MenuSubContent(props: MenuContentProps) {
  // With the inherited `align` of 'start', the offset of -4 moves the submenu 4 px up from the top
  // of its trigger. The defaults stand before the spread, so a caller can replace them.
  return <MenuContent side="right" sideOffset={6} alignOffset={-4} {...props} />
}
