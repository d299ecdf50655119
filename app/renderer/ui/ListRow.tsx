// A source, topic or page in a list: tile, title, and under it what it is.

import { mergeProps } from '@base-ui/react/merge-props'
import { useRender } from '@base-ui/react/use-render'
import type { ReactNode } from 'react'
import { focusRingInside } from './classes.ts'
import { cn } from './cn.ts'
import { Truncate } from './Truncate.tsx'

/**
 * Builds the classes and the content of a row, then lets `useRender` put both on a button or on
 * whatever element the caller passes as `render`. `children` is left out of the props because the
 * row assembles its own from tile, title, detail and trailing.
 */
export interface ListRowProps extends Omit<useRender.ComponentProps<'button'>, 'title' | 'children'> {
  tile?: ReactNode
  title: string
  detail?: ReactNode
  /** What stands at the right end. */
  trailing?: ReactNode
  selected?: boolean
  dragged?: boolean
}

export function ListRow({
  tile,
  title,
  detail,
  trailing,
  selected = false,
  dragged = false,
  render,
  className,
  ...props
}: ListRowProps) {
  // The selected look names its background for hover too, because the base hover class would
  // otherwise change the colour under the pointer.
  const look = cn(
    'group/row flex h-13 w-full cursor-default items-center gap-3 rounded-menu px-2.5 text-left transition-colors duration-120 hover:bg-hover active:bg-press',
    selected && 'bg-accent-soft hover:bg-accent-soft',
    dragged && 'opacity-40',
    focusRingInside,
    className,
  )
  const children = (
    <>
      {tile}
      <span className="min-w-0 flex-1">
        <Truncate text={title} className="font-medium font-serif text-ink text-title" />
        {detail && <span className="block truncate text-ink-3 text-small">{detail}</span>}
      </span>
      {trailing}
    </>
  )
  // In `mergeProps` the later props win, while event handlers from both sides run. `className` was
  // taken out above and is already part of `look`.
  return useRender({
    defaultTagName: 'button',
    render,
    props: mergeProps<'button'>({ className: look, type: 'button', children }, props),
  })
}
