// A list that the user filters by typing and moves through with the arrow keys.

import { Command as Base } from 'cmdk'
import { CornerDownLeft, Search } from 'lucide-react'
import type { ComponentProps } from 'react'
import { menuLine } from './classes.ts'
import { cn } from './cn.ts'

/**
 * Styles the parts of cmdk, which holds the typed text and the selected item for everything inside
 * one Command. Typing in CommandInput filters and ranks the items, and CommandEmpty appears when
 * none is left. The arrow keys move `data-selected`, from which CommandItem takes its highlight.
 */
export function Command({ className, ...props }: ComponentProps<typeof Base>) {
  return (
    <Base className={cn('flex min-h-0 flex-col text-popover-foreground text-ui outline-none', className)} {...props} />
  )
}

/**
 * The class name goes to the frame around icon and field, all other props to the field itself.
 */
export function CommandInput({ className, ...props }: ComponentProps<typeof Base.Input>) {
  return (
    <div className={cn('flex h-8.5 shrink-0 items-center gap-2 border-line border-b px-2.5', className)}>
      <Search className="size-4 stroke-[1.6] text-ink-2" />
      <Base.Input className="h-full min-w-0 flex-1 bg-transparent outline-none placeholder:text-ink-3" {...props} />
    </div>
  )
}

export function CommandList({ className, ...props }: ComponentProps<typeof Base.List>) {
  return (
    <Base.List className={cn('max-h-75 min-h-0 scroll-py-1 overflow-y-auto p-1 outline-none', className)} {...props} />
  )
}

export function CommandEmpty({ className, ...props }: ComponentProps<typeof Base.Empty>) {
  return <Base.Empty className={cn('px-2 py-3 text-ink-3 text-small', className)} {...props} />
}

/**
 * cmdk creates the heading element itself, so it can be styled only through its attribute.
 */
export function CommandGroup({ className, ...props }: ComponentProps<typeof Base.Group>) {
  return (
    <Base.Group
      className={cn(
        '[&_[cmdk-group-heading]]:flex [&_[cmdk-group-heading]]:h-6.5 [&_[cmdk-group-heading]]:items-center [&_[cmdk-group-heading]]:px-2 [&_[cmdk-group-heading]]:text-ink-3 [&_[cmdk-group-heading]]:text-small',
        className,
      )}
      {...props}
    />
  )
}

/**
 * cmdk writes `data-selected` and `data-disabled` as "true" or "false", so the classes must test
 * the value, not just the presence. The return sign is `invisible` rather than hidden: it keeps
 * its space, and the text does not shift as the selection moves. Without a `value`, cmdk
 * identifies an item by its text, so items with equal text need one each.
 */
export function CommandItem({ className, children, ...props }: ComponentProps<typeof Base.Item>) {
  return (
    <Base.Item
      className={cn(
        'group/item flex min-h-7.5 cursor-default select-none items-center gap-2.5 rounded-badge px-2 outline-none data-[disabled=true]:text-ink-4 data-[selected=true]:bg-hover [&>svg]:shrink-0 [&>svg]:stroke-[1.6] [&>svg:not([class*=size-])]:size-4',
        className,
      )}
      {...props}
    >
      {children}
      <CornerDownLeft className="invisible ml-auto size-3 text-ink-3 group-data-[selected=true]/item:visible" />
    </Base.Item>
  )
}

/**
 * cmdk leaves the separator out while there is search text, unless `alwaysRender` is set.
 */
export function CommandSeparator({ className, ...props }: ComponentProps<typeof Base.Separator>) {
  return <Base.Separator className={cn(menuLine, className)} {...props} />
}
