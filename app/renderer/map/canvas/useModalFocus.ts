// The keyboard and the map that covers the window: the focus stays inside while it is open, Escape is the map's alone,
// and afterwards the focus goes back to where it came from.

import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isComposing } from '../../widgets/keyEvents.ts'

const FOCUSABLE = 'button:not(:disabled), input:not(:disabled), [tabindex="0"]'

export function useModalFocus(isModal: boolean) {
  const [focus] = useState(createFocusReturn)
  const focusedBefore = useRef<Element | null>(null)
  // While rendering: by the time of an effect the dialog has taken the focus.
  if (!isModal) focusedBefore.current = null
  else focusedBefore.current ??= document.activeElement
  useLayoutEffect(() => (isModal ? focus.enter(focusedBefore.current) : undefined), [isModal, focus])
  return focus
}

function createFocusReturn() {
  let isEnlarged = false
  let isLeftToHost = false
  let enlargeButton: HTMLElement | null = null

  return {
    enlargeButtonRef(button: HTMLElement | null): void {
      enlargeButton = button
    },
    noteEnlarging(): void {
      isEnlarged = true
    },
    /** For an action after which the host decides where the focus goes. */
    leavingItToHost<Args extends unknown[]>(action: ((...args: Args) => void) | undefined) {
      return (...args: Args) => {
        isLeftToHost = true
        action?.(...args)
      }
    },
    /** Returns what to do when the dialog closes. */
    enter(focusedBefore: Element | null): () => void {
      isLeftToHost = false
      // The enlarge button is made anew in the same commit, so wait for the end of that.
      return () =>
        queueMicrotask(() => {
          const target = isEnlarged ? !isLeftToHost && enlargeButton : focusedBefore
          isEnlarged = false
          if (target instanceof HTMLElement && document.activeElement === document.body) target.focus()
        })
    },
  }
}

/** For the dialog itself. Its listener runs before all others, but leaves the keys to an open menu. */
export function useModalKeys(panel: RefObject<HTMLElement | null>, onEscape: () => void): void {
  useEffect(() => {
    const element = panel.current
    if (!element) return
    const first = element.querySelector('input') ?? element.querySelector('button')
    first?.focus()

    const onKeyDown = (event: KeyboardEvent) => {
      if (isComposing(event) || element.querySelector('[aria-haspopup="menu"][aria-expanded="true"]')) return
      if (event.key !== 'Tab' && event.key !== 'Escape') return
      event.preventDefault()
      event.stopImmediatePropagation()
      if (event.key === 'Tab') moveFocus(element, event.shiftKey)
      else if (!event.repeat) onEscape()
    }
    window.addEventListener('keydown', onKeyDown, true)
    return () => window.removeEventListener('keydown', onKeyDown, true)
  }, [panel, onEscape])
}

function moveFocus(panel: HTMLElement, isBackwards: boolean): void {
  const stops = [...panel.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (stop) => stop.tabIndex >= 0 && !stop.closest('[aria-hidden="true"], [inert]'),
  )
  if (isBackwards) stops.reverse()
  const next = stops[stops.indexOf(document.activeElement as HTMLElement) + 1] ?? stops[0]
  next?.focus()
}
