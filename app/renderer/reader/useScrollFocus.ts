// A text that has just been opened scrolls with the page keys: they go to whatever has the focus.

import { type RefObject, useEffect } from 'react'

export function useScrollFocus(scroller: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    if (document.activeElement === document.body) scroller.current?.focus({ preventScroll: true })
  }, [scroller])
}
