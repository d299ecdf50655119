// Who gets the user's keys and clicks inside a module's frame: not the browser, and not the module while its texts are edited.

import { isInputMethodKey } from '../../ui/inputMethod.ts'

/** The shell's guard against the browser's keys and menu. The build puts its source here: the shell cannot reach this frame. */
declare const GUARD_PAGE: (development: boolean, isUntrustedFrame: boolean) => void

export function guardInput({ onPointerDown, onFocus }: { onPointerDown(): void; onFocus(): void }): void {
  GUARD_PAGE(false, true)
  window.addEventListener('pointerdown', ({ isTrusted }) => isTrusted && onPointerDown(), { capture: true })
  window.addEventListener('focus', ({ target }) => target === window && onFocus(), { capture: true })
  for (const type of ['click', 'auxclick']) window.addEventListener(type, cancelLeavingLink, { capture: true })
  window.addEventListener('click', followLinkWithin)
  ignoreUninvitedFocus()
}

/**
 * A module cannot take the focus uninvited: the page would take it back, but a key pressed in that moment would be
 * lost.
 */
function ignoreUninvitedFocus(): void {
  // A module that cancels the press leaves the focus outside, and may then ask for it.
  let isClicked = false
  function onPressOrBlur(event: Event): void {
    if (event.type === 'pointerdown' || event.target === window) isClicked = event.type === 'pointerdown'
  }
  for (const type of ['pointerdown', 'blur']) window.addEventListener(type, onPressOrBlur, { capture: true })

  for (const owner of [HTMLElement.prototype, SVGElement.prototype, window]) {
    const { focus } = owner
    owner.focus = function (this: unknown, ...options: unknown[]) {
      if (document.hasFocus() || isClicked) Reflect.apply(focus, this, options)
    }
  }
}

/** Following a link would put the browser's error page in the module's place. */
function cancelLeavingLink(event: Event): void {
  if (clickedAddress(event)?.startsWith('#') === false) event.preventDefault()
}

/** The browser refuses even a "#…" link in a document without an origin. */
function followLinkWithin(event: Event): void {
  const address = clickedAddress(event)
  if (address && !event.defaultPrevented) document.getElementById(address.slice(1))?.scrollIntoView()
}

function clickedAddress(event: Event): string | undefined {
  const link = event.composedPath().find((node) => node instanceof Element && node.matches(':any-link'))
  return link instanceof Element ? (link.getAttribute('href') ?? '') : undefined
}

/** The browser goes on focusing, selecting and typing; only the module's own handlers hear nothing. */
export function pauseInputWhileTextEditing(isTextEditing: () => boolean, finish: () => void): void {
  function pause(event: Event): void {
    if (!isTextEditing()) return
    event.stopImmediatePropagation()
    if (event.type === 'click') event.preventDefault()
    if (!(event instanceof KeyboardEvent && endsTextEditing(event))) return
    event.preventDefault()
    // The field saves its last value on blur, so that arrives before the request to finish.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    finish()
  }
  for (const type of ['click', 'pointerdown', 'mousedown', 'keydown'])
    document.addEventListener(type, pause, { capture: true })
}

function endsTextEditing(event: KeyboardEvent): boolean {
  if (isInputMethodKey(event)) return false
  return event.key === 'Escape' || (event.key === 'Enter' && !event.shiftKey)
}
