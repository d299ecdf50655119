// A panel that slides in from one side of the window.

import { Dialog as Base } from '@base-ui/react/dialog'
import type { ComponentProps } from 'react'
import { dialogOverlay, type Styled } from './classes.ts'
import { cn } from './cn.ts'

export const Sheet = Base.Root
export const SheetTrigger = Base.Trigger
export const SheetClose = Base.Close

/**
 * Each entry pins the panel to its edge and, in the starting and ending styles, shifts it by its
 * own full size past that edge. The transform transition in `SheetContent` turns this into the
 * slide, so both shifts must point the way the panel leaves. Top and bottom sheets grow with their
 * content up to 80% of the window's height, then scroll.
 */
const sides = {
  right: 'inset-y-0 right-0 w-90 data-starting-style:translate-x-full data-ending-style:translate-x-full',
  left: 'inset-y-0 left-0 w-90 data-starting-style:-translate-x-full data-ending-style:-translate-x-full',
  top: 'inset-x-0 top-0 max-h-[80dvh] data-starting-style:-translate-y-full data-ending-style:-translate-y-full',
  bottom: 'inset-x-0 bottom-0 max-h-[80dvh] data-starting-style:translate-y-full data-ending-style:translate-y-full',
}

/**
 * `overlay={false}` only leaves out the backdrop; whether the page behind stays usable is decided
 * by `modal` on `Sheet`.
 */
export function SheetContent({
  side = 'right',
  overlay = true,
  className,
  ...props
}: Styled<ComponentProps<typeof Base.Popup>> & { side?: keyof typeof sides; overlay?: boolean }) {
  return (
    <Base.Portal>
      {overlay && <Base.Backdrop className={dialogOverlay} />}
      <Base.Popup
        className={cn(
          'fixed z-dialog flex max-w-full flex-col gap-4 overflow-y-auto bg-background px-6 py-5 text-ui text-foreground shadow-dialog outline-none transition-transform duration-200 ease-out motion-reduce:transition-none',
          sides[side],
          className,
        )}
        {...props}
      />
    </Base.Portal>
  )
}
