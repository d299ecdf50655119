// The keys of a text that scrolls. The page keys go to whatever has the focus, so a text that has just been opened
// takes it; and Control+A selects the text, not the whole window.

import { type RefObject, useEffect, useEffectEvent } from 'react'

/** `wholeText` returns the element whose text Control+A selects, unless that is the whole scroller. */
export function useScrollFocus(
  scroller: RefObject<HTMLElement | null>,
  wholeText?: () => Element | null | undefined,
): void {
  const selectAll = useEffectEvent((event: KeyboardEvent) => {
    if (event.key.toLowerCase() !== 'a' || !(event.ctrlKey || event.metaKey) || event.altKey || event.shiftKey) return
    event.preventDefault()
    const text = wholeText ? wholeText() : scroller.current
    if (text) getSelection()?.selectAllChildren(text)
  })

  useEffect(() => {
    const element = scroller.current
    // When the user works in another pane, the text takes no focus: its own pane finds it later by this attribute.
    element?.setAttribute('data-page-keys', '')
    const isWaiting = element?.closest('[data-keys-elsewhere]')
    if (!isWaiting && document.activeElement === document.body) element?.focus({ preventScroll: true })

    const onKeyDown = (event: KeyboardEvent) => selectAll(event)
    element?.addEventListener('keydown', onKeyDown)
    return () => element?.removeEventListener('keydown', onKeyDown)
  }, [scroller])
}
