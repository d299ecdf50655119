// A question that must be answered: a click outside does not close it.

import { AlertDialog as Base } from '@base-ui/react/alert-dialog'
import type { ComponentProps } from 'react'
import { Button, type ButtonProps } from './Button.tsx'
import { dialogFrame, dialogOverlay, dialogPopup, dialogWidth, type Styled } from './classes.ts'
import { cn } from './cn.ts'

/**
 * Gives Base UI's alert dialog the application's look, while root, trigger and portal pass through
 * unchanged. AlertDialogContent brings its own portal, backdrop and viewport, so it goes straight
 * under AlertDialog, with the header, description and footer inside it. Both footer buttons are
 * Base UI Close parts, so a click on either closes the dialog through the root's open state.
 */
export const AlertDialog = Base.Root
export const AlertDialogTrigger = Base.Trigger
export const AlertDialogPortal = Base.Portal

export function AlertDialogOverlay({ className, ...props }: Styled<ComponentProps<typeof Base.Backdrop>>) {
  return <Base.Backdrop className={cn(dialogOverlay, className)} {...props} />
}

/**
 * The class name and all other props land on the popup. The backdrop and the viewport take nothing
 * from the caller.
 */
export function AlertDialogContent({ className, ...props }: Styled<ComponentProps<typeof Base.Popup>>) {
  return (
    <Base.Portal>
      <AlertDialogOverlay />
      <Base.Viewport className={dialogFrame}>
        <Base.Popup className={cn(dialogPopup, dialogWidth.default, className)} {...props} />
      </Base.Viewport>
    </Base.Portal>
  )
}

export function AlertDialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex shrink-0 flex-col gap-0.5', className)} {...props} />
}

/** An icon above the title. */
export function AlertDialogMedia({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      className={cn(
        'mb-2 grid size-8 place-items-center rounded-menu bg-hover text-ink-2 [&>svg]:size-4 [&>svg]:stroke-[1.6]',
        className,
      )}
      {...props}
    />
  )
}

export function AlertDialogTitle({ className, ...props }: Styled<ComponentProps<typeof Base.Title>>) {
  return <Base.Title className={cn('text-dialog font-semibold text-foreground', className)} {...props} />
}

export function AlertDialogDescription({ className, ...props }: Styled<ComponentProps<typeof Base.Description>>) {
  return <Base.Description className={cn('text-ui text-ink-2', className)} {...props} />
}

export function AlertDialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex shrink-0 items-center justify-end gap-2', className)} {...props} />
}

/** Says yes and closes. To stay open while the action runs, hold the dialog's `open` yourself. */
export function AlertDialogAction(props: ButtonProps) {
  // Close brings the behaviour and Button the look. Base UI merges the two sets of props, so an
  // `onClick` given here runs as well as the closing.
  return <Base.Close render={<Button {...props} />} />
}

export function AlertDialogCancel(props: ButtonProps) {
  // The variant stands before the spread, so a caller can replace it.
  return <Base.Close render={<Button variant="outline" {...props} />} />
}
