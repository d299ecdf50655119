// Tabs within a dialog or screen, with a line under the name of the shown one.

import { Tabs as Base } from '@base-ui/react/tabs'
import type { ComponentProps } from 'react'
import { focusRing, focusRingInside, type Styled } from './classes.ts'
import { cn } from './cn.ts'
import { SteadyLabel } from './SteadyLabel.tsx'

/**
 * Holds the active value; a `Tab` and a `TabPanel` belong together when they carry the same
 * `value`.
 */
export const Tabs = Base.Root

/**
 * The indicator is one element for the whole list. Base UI supplies the active tab's left edge and
 * width as CSS variables, and the transition slides the line between them. It is positioned
 * against the list, hence `relative`, and sits 1 px lower to cover the list's border.
 */
export function TabList({ className, children, ...props }: Styled<ComponentProps<typeof Base.List>>) {
  return (
    <Base.List className={cn('relative flex gap-5 border-line border-b', className)} {...props}>
      {children}
      <Base.Indicator className="absolute -bottom-px left-0 h-0.5 w-(--active-tab-width) translate-x-(--active-tab-left) bg-accent transition-[translate,width] duration-150 ease-out" />
    </Base.List>
  )
}

/**
 * Takes a plain string instead of `children`, because `SteadyLabel` renders the text twice, once
 * unseen in bold, to reserve the width that the active tab needs.
 */
export function Tab({
  label,
  className,
  ...props
}: Omit<Styled<ComponentProps<typeof Base.Tab>>, 'children'> & { label: string }) {
  return (
    <Base.Tab
      className={cn(
        'cursor-default select-none rounded-badge pt-1 pb-2 text-ink-3 text-ui transition-colors duration-120 not-data-disabled:hover:text-ink data-active:font-semibold data-active:text-ink data-disabled:text-ink-4',
        focusRing,
        className,
      )}
      {...props}
    >
      <SteadyLabel text={label} />
    </Base.Tab>
  )
}

export function TabPanel({ className, ...props }: Styled<ComponentProps<typeof Base.Panel>>) {
  return <Base.Panel className={cn(focusRingInside, className)} {...props} />
}
