// The look of one row of a table, 44 px high. Its cells are up to the table.

import { mergeProps } from '@base-ui/react/merge-props'
import { useRender } from '@base-ui/react/use-render'
import type { ComponentProps } from 'react'
import { focusRingInside } from './classes.ts'
import { cn } from './cn.ts'

export function TableRow({
  selected = false,
  render,
  className,
  ...props
}: useRender.ComponentProps<'div'> & { selected?: boolean }) {
  const look = cn(
    'group/row flex h-11 cursor-default items-center border-hover border-b text-ui transition-colors duration-120',
    selected ? 'bg-accent-soft' : 'hover:bg-wash',
    focusRingInside,
    'focus-visible:rounded-control',
    className,
  )
  return useRender({ defaultTagName: 'div', render, props: mergeProps<'div'>({ className: look }, props) })
}

/** Buttons or a checkbox that appear with the pointer or focus on the row, in space that is kept for them. */
export function RowReveal({ always = false, className, ...props }: ComponentProps<'div'> & { always?: boolean }) {
  return (
    <div
      className={cn(
        'flex items-center gap-1',
        !always &&
          'opacity-0 group-hover/row:opacity-100 group-has-focus-visible/row:opacity-100 has-aria-expanded:opacity-100',
        className,
      )}
      {...props}
    />
  )
}
