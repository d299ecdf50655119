// A text that has just been opened scrolls with the page keys: they go to whatever has the focus.

import { type RefObject, useEffect } from 'react'

export function useScrollFocus(scroller: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = scroller.current
    // Beside the pane that the user works in, it waits until its own pane finds it by this mark.
    element?.setAttribute('data-page-keys', '')
    const isWaiting = element?.closest('[data-keys-elsewhere]')
    if (!isWaiting && document.activeElement === document.body) element?.focus({ preventScroll: true })
  }, [scroller])
}
