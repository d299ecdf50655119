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

export const ContextMenu = Base.Root
export const ContextMenuPortal = Base.Portal
export const ContextMenuTrigger = Base.Trigger
export const ContextMenuSub = Base.SubmenuRoot

export function ContextMenuContent({ side, align, sideOffset, alignOffset, ...props }: MenuContentProps) {
  return (
    <Base.Portal>
      <Base.Positioner {...{ side, align, sideOffset, alignOffset }} className="z-menu outline-none">
        <MenuPopup {...props} />
      </Base.Positioner>
    </Base.Portal>
  )
}
