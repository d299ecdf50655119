// The focus of the map that covers the window: it stays inside while the map is open, only the map handles Escape, and
// afterwards the focus returns to where it was.

import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isComposing } from '../../widgets/keyEvents.ts'

const FOCUSABLE = 'button:not(:disabled), input:not(:disabled), [tabindex="0"]'

export function useModalFocus(isModal: boolean) {
  const [focus] = useState(createFocusReturn)
  const focusedBefore = useRef<Element | null>(null)
  // The focus is read while rendering, since the dialog has taken it by the time an effect runs.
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
    /** Wraps an action after which the host decides where the focus goes. */
    leavingItToHost<Args extends unknown[]>(action: ((...args: Args) => void) | undefined) {
      return (...args: Args) => {
        isLeftToHost = true
        action?.(...args)
      }
    },
    /** Call this when the dialog opens. Returns the function to call when it closes. */
    enter(focusedBefore: Element | null): () => void {
      isLeftToHost = false
      // The enlarge button is mounted again in the same commit, so wait for the end of that.
      return () =>
        queueMicrotask(() => {
          const target = isEnlarged ? !isLeftToHost && enlargeButton : focusedBefore
          isEnlarged = false
          if (target instanceof HTMLElement && document.activeElement === document.body) target.focus()
        })
    },
  }
}

/** Handles Tab and Escape in the dialog, before all other listeners but not while a menu is open. */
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
