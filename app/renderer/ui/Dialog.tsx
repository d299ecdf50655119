// A window over the page: title, one sentence, content, buttons at the right with the main one last.
// With a DialogBody, that part scrolls while header and footer stay.

import { Dialog as Base } from '@base-ui/react/dialog'
import { X } from 'lucide-react'
import type { ComponentProps } from 'react'
import { dialogFrame, dialogOverlay, dialogPopup, dialogWidth, type Styled } from './classes.ts'
import { cn } from './cn.ts'
import { IconButton } from './IconButton.tsx'

export const Dialog = Base.Root
export const DialogTrigger = Base.Trigger
export const DialogPortal = Base.Portal
export const DialogClose = Base.Close

export function DialogOverlay({ className, ...props }: Styled<ComponentProps<typeof Base.Backdrop>>) {
  return <Base.Backdrop className={cn(dialogOverlay, className)} {...props} />
}

export function DialogContent({
  size = 'default',
  closeLabel,
  className,
  children,
  ...props
}: Styled<ComponentProps<typeof Base.Popup>> & {
  /** 480 px, or 640 px for forms with their labels beside the fields. */
  size?: keyof typeof dialogWidth
  /** Adds a close mark at the top right, for dialogs without a button that closes them. */
  closeLabel?: string
}) {
  return (
    <Base.Portal>
      <DialogOverlay />
      <Base.Viewport className={dialogFrame}>
        <Base.Popup className={cn(dialogPopup, dialogWidth[size], className)} {...props}>
          {children}
          {closeLabel && (
            <Base.Close
              render={
                <IconButton label={closeLabel} size="sm" className="absolute top-5.5 right-6">
                  <X />
                </IconButton>
              }
            />
          )}
        </Base.Popup>
      </Base.Viewport>
    </Base.Portal>
  )
}

export function DialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex shrink-0 flex-col gap-0.5', className)} {...props} />
}

export function DialogTitle({ className, ...props }: Styled<ComponentProps<typeof Base.Title>>) {
  return <Base.Title className={cn('text-dialog font-semibold text-foreground', className)} {...props} />
}

export function DialogDescription({ className, ...props }: Styled<ComponentProps<typeof Base.Description>>) {
  return <Base.Description className={cn('text-ui text-ink-2', className)} {...props} />
}

export function DialogBody({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('-mx-6 min-h-0 overflow-y-auto px-6', className)} {...props} />
}

export function DialogFooter({
  divided = false,
  className,
  ...props
}: ComponentProps<'div'> & {
  /** Draws a line above the footer, for a body that scrolls underneath. */
  divided?: boolean
}) {
  return (
    <div
      className={cn(
        'flex shrink-0 items-center justify-end gap-2',
        divided && '-mx-6 -mt-4 border-line border-t px-6 pt-3.5',
        className,
      )}
      {...props}
    />
  )
}
