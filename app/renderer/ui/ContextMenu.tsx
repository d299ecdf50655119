// The menu of the thing under the pointer, opened by a right click or the menu key.

import { ContextMenu as Base } from '@base-ui/react/context-menu'
import { type MenuContentProps, MenuPopup } from './Menu.tsx'

export {
  MenuCheckboxItem as ContextMenuCheckboxItem,
  MenuGroup as ContextMenuGroup,
  MenuItem as ContextMenuItem,
  MenuLabel as ContextMenuLabel,
  MenuRadioGroup as ContextMenuRadioGroup,
  MenuRadioItem as ContextMenuRadioItem,
  MenuSeparator as ContextMenuSeparator,
  MenuShortcut as ContextMenuShortcut,
  MenuSubContent as ContextMenuSubContent,
  MenuSubTrigger as ContextMenuSubTrigger,
} from './Menu.tsx'

export const ContextMenuPortal = Base.Portal
export const ContextMenuTrigger = Base.Trigger
export const ContextMenuSub = Base.SubmenuRoot

export function ContextMenu({ onOpenChange, ...props }: Base.Root.Props) {
  return (
    <Base.Root
      {...props}
      onOpenChange={(isOpen, details) => {
        // The library closes the menu when the button that opened it is released more than half a second later. While
        // the page is busy, with a book that is loading for example, an ordinary click takes that long.
        if (details.reason === 'cancel-open') details.cancel()
        else onOpenChange?.(isOpen, details)
      }}
    />
  )
}

export function ContextMenuContent({ side, align, sideOffset, alignOffset, ...props }: MenuContentProps) {
  return (
    <Base.Portal>
      <Base.Positioner
        side={side}
        align={align}
        sideOffset={sideOffset}
        alignOffset={alignOffset}
        className="z-menu outline-none"
      >
        <MenuPopup {...props} />
      </Base.Positioner>
    </Base.Portal>
  )
}
