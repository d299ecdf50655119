// The popover of a citation chip: opens when the pointer rests on the chip, and stays while it moves into the popover.

import { type RefObject, useCallback, useEffect, useRef, useState } from 'react'

export const LINK_HINT_DELAY_MS = 300
/** The time to cross the gap between the chip and its popover. */
const LEAVE_GRACE_MS = 150

export interface HoverPopover {
  open: boolean
  /** Opens or closes the popover. It does not open for a chip that is not displayed. */
  setOpen(open: boolean): void
  close(): void
  triggerRef: RefObject<HTMLButtonElement | null>
  /** The props for the chip and the popover alike. */
  hoverProps: { onPointerEnter(): void; onPointerLeave(): void }
}

export function useHoverPopover(): HoverPopover {
  const [open, setIsOpen] = useState(false)
  const triggerRef = useRef<HTMLButtonElement>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  const setOpen = useCallback((wanted: boolean) => {
    clearTimeout(timer.current)
    setIsOpen(wanted && isDisplayed(triggerRef.current))
  }, [])
  const close = useCallback(() => setOpen(false), [setOpen])

  // A tab that goes into the background hides the chip, but not the popover, which lies outside the tab.
  useEffect(() => {
    const trigger = triggerRef.current
    if (!open || !trigger) return
    const observer = new ResizeObserver(() => isDisplayed(trigger) || close())
    observer.observe(trigger)
    return () => observer.disconnect()
  }, [open, close])

  function setOpenAfter(delayMs: number, wanted: boolean): void {
    clearTimeout(timer.current)
    timer.current = setTimeout(setOpen, delayMs, wanted)
  }

  const hoverProps = {
    onPointerEnter: () => setOpenAfter(LINK_HINT_DELAY_MS, true),
    onPointerLeave: () => setOpenAfter(LEAVE_GRACE_MS, false),
  }
  return { open, setOpen, close, triggerRef, hoverProps }
}

function isDisplayed(element: Element | null): boolean {
  return element !== null && element.getClientRects().length > 0
}
