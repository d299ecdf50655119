// The keys of a text that scrolls. The browser sends them to whatever has the focus, so a text that has just been
// opened takes it, and later takes it back from a button that has no use for the key. Control+A selects the text, not
// the whole window.

import { type RefObject, useEffect, useEffectEvent } from 'react'
import { isFreeForText } from '../widgets/keyEvents.ts'

const SCROLL_KEYS = new Set(['PageDown', 'PageUp', 'ArrowDown', 'ArrowUp', 'End', 'Home'])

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
    if (!element) return
    // When the user works in another pane, the text takes no focus: its own pane finds it later by this attribute.
    element.setAttribute('data-page-keys', '')
    const isWaiting = () => element.closest('[data-keys-elsewhere]') !== null
    if (!isWaiting() && document.activeElement === document.body) element.focus({ preventScroll: true })

    const onKeyDown = (event: KeyboardEvent) => selectAll(event)
    const onKeyElsewhere = (event: KeyboardEvent) => {
      if (element.contains(event.target as Node) || isWaiting()) return
      if (scrolls(event) && isFreeForText(event)) takeKey(element, event)
    }
    element.addEventListener('keydown', onKeyDown)
    window.addEventListener('keydown', onKeyElsewhere)
    return () => {
      element.removeEventListener('keydown', onKeyDown)
      window.removeEventListener('keydown', onKeyElsewhere)
    }
  }, [scroller])
}

function scrolls({ key, shiftKey, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  return SCROLL_KEYS.has(key) && !shiftKey && !ctrlKey && !metaKey && !altKey
}

/** The browser scrolls what has the focus after the event, unless the text scrolls itself. */
function takeKey(text: HTMLElement, event: KeyboardEvent): void {
  text.focus({ preventScroll: true })
  const isLeftToBrowser = text.dispatchEvent(new KeyboardEvent('keydown', { key: event.key, cancelable: true }))
  if (!isLeftToBrowser) event.preventDefault()
}
