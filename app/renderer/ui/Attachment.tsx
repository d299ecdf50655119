// A file or page that goes along with a text: picture or tile, title, what it is, what can be done with it.

import type { ComponentProps } from 'react'
import { Button, type ButtonProps } from './Button.tsx'
import { focusRing } from './classes.ts'
import { cn } from './cn.ts'

/**
 * Lays out one row whose parts the caller puts together. AttachmentTrigger is stretched over this
 * `relative` box, and the box shows the trigger's hover and press through the
 * `data-attachment-trigger` selectors. AttachmentActions is positioned too, so it must follow the
 * trigger in the markup to be painted above it and get its own clicks.
 */
export function Attachment({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      className={cn(
        'relative flex min-h-14.5 min-w-0 items-center gap-2.5 rounded-menu border border-border bg-card px-2.5 py-2 text-card-foreground text-ui has-[[data-attachment-trigger]:hover]:bg-wash has-[[data-attachment-trigger]:active]:bg-hover',
        className,
      )}
      {...props}
    />
  )
}

export function AttachmentGroup({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-wrap gap-2', className)} {...props} />
}

/**
 * A picture fills the tile and is cropped, not squeezed: one twice as wide as high loses a quarter
 * of its width at each side.
 */
export function AttachmentMedia({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      className={cn(
        'grid size-8 shrink-0 place-items-center overflow-hidden rounded-control bg-muted text-muted-foreground [&>img]:size-full [&>img]:object-cover [&>svg]:size-4 [&>svg]:stroke-[1.6]',
        className,
      )}
      {...props}
    />
  )
}

/**
 * Without `min-w-0` this column could not become narrower than its text, and the `truncate` of
 * title and description would not take effect.
 */
export function AttachmentContent({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('min-w-0 flex-1', className)} {...props} />
}

export function AttachmentTitle({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('truncate', className)} {...props} />
}

export function AttachmentDescription({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('truncate text-muted-foreground text-small', className)} {...props} />
}

export function AttachmentActions({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('relative flex shrink-0 items-center gap-1', className)} {...props} />
}

export function AttachmentAction(props: ButtonProps) {
  return <Button variant="ghost" size="icon-sm" {...props} />
}

/** Makes the whole attachment a button, under its actions. */
export function AttachmentTrigger({ className, ...props }: ComponentProps<'button'>) {
  // The button has no content of its own, so the caller must give it an `aria-label`.
  // `type="button"` keeps it from submitting a form around it.
  return (
    <button
      type="button"
      data-attachment-trigger=""
      className={cn('absolute inset-0 cursor-default rounded-menu', focusRing, className)}
      {...props}
    />
  )
}
