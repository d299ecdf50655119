// A framed piece of content. Cards never stand inside cards.

import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/**
 * Stacks header, content and footer in a column, with the space between them set here and not by
 * the parts. Inside the header, a grid places CardAction by its `data-card-action` mark.
 */
export function Card({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      className={cn(
        'flex flex-col gap-3 rounded-menu border border-border bg-card p-4 text-card-foreground text-ui',
        className,
      )}
      {...props}
    />
  )
}

/**
 * Children without the mark are held in the first column. Otherwise, in a header without an
 * action, the description would land beside the title. The rule reaches direct children only.
 */
export function CardHeader({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      className={cn(
        'grid grid-cols-[1fr_auto] items-start gap-x-3 [&>:not([data-card-action])]:col-start-1',
        className,
      )}
      {...props}
    />
  )
}

export function CardTitle({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('font-semibold text-title', className)} {...props} />
}

export function CardDescription({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('text-muted-foreground text-small', className)} {...props} />
}

/** Sits at the right of the header, beside title and description. */
export function CardAction({ className, ...props }: ComponentProps<'div'>) {
  // Spanning two rows lets a tall action share the height of title and description instead of
  // stretching the title's row.
  return <div data-card-action="" className={cn('col-start-2 row-span-2 row-start-1', className)} {...props} />
}

export function CardContent({ className, ...props }: ComponentProps<'div'>) {
  return <div className={className} {...props} />
}

export function CardFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex items-center gap-2', className)} {...props} />
}
