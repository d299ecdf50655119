// The path to this screen. The last entry is the screen's name.

import { mergeProps } from '@base-ui/react/merge-props'
import { useRender } from '@base-ui/react/use-render'
import { Ellipsis } from 'lucide-react'
import type { ComponentProps } from 'react'
import { focusRing } from './classes.ts'
import { cn } from './cn.ts'

/**
 * Builds the path as an ordered list inside a `nav`. The caller places a BreadcrumbItem for each
 * level, with a link in the upper ones and BreadcrumbPage in the last, and puts the separators
 * between them. The `nav` gets no label here, so the caller gives one.
 */
export function Breadcrumb(props: ComponentProps<'nav'>) {
  return <nav {...props} />
}

export function BreadcrumbList({ className, ...props }: ComponentProps<'ol'>) {
  return <ol className={cn('flex min-w-0 items-center gap-2 text-ink-3 text-title', className)} {...props} />
}

export function BreadcrumbItem({ className, ...props }: ComponentProps<'li'>) {
  // Only the last entry may shrink, so a long screen name is cut off while the levels above stay
  // readable. A separator after it would be the last `li` instead, and the name would no longer
  // shrink.
  return <li className={cn('flex min-w-0 shrink-0 items-center last:shrink', className)} {...props} />
}

/** A link, or with `render` a button, that leads back up. */
export function BreadcrumbLink({ render, className, ...props }: useRender.ComponentProps<'a'>) {
  const look = cn(
    'cursor-default rounded-badge text-ui transition-colors duration-120 hover:text-foreground active:text-foreground',
    focusRing,
    className,
  )
  // The default anchor takes the keyboard focus only when it has an `href`.
  return useRender({ defaultTagName: 'a', render, props: mergeProps<'a'>({ className: look }, props) })
}

export function BreadcrumbPage({ className, ...props }: ComponentProps<'span'>) {
  return <span aria-current="page" className={cn('truncate font-semibold text-foreground', className)} {...props} />
}

/**
 * A list item of its own, so it stands beside the entries and not inside one. Children replace the
 * slash.
 */
export function BreadcrumbSeparator({ className, children = '/', ...props }: ComponentProps<'li'>) {
  return (
    <li role="presentation" aria-hidden="true" className={cn('shrink-0 text-ink-3 text-ui', className)} {...props}>
      {children}
    </li>
  )
}

/**
 * Hidden from screen readers, so a button around it needs its own label.
 */
export function BreadcrumbEllipsis({ className, ...props }: ComponentProps<'span'>) {
  return (
    <span aria-hidden="true" className={cn('grid size-5 place-items-center', className)} {...props}>
      <Ellipsis className="size-4 stroke-[1.6]" />
    </span>
  )
}
