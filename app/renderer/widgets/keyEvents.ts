// Finds out what handles a key press, so that a shortcut never takes it from a field, a menu or an input method.

import { isInputMethodKey } from '../ui/inputMethod.ts'

const TEXT_FIELDS =
  'input, textarea, select, [contenteditable="true"], [contenteditable="true"] *, [role="textbox"], [role="combobox"]'

/** Returns true for fields, buttons and links, in which keys move the cursor or press the control. */
export function isEditableTarget({ target }: Pick<Event, 'target'>): boolean {
  return isTextField(target) || matches(target, 'button, a')
}

export function isTextField(target: EventTarget | null): boolean {
  return (target as Partial<HTMLElement> | null)?.isContentEditable === true || matches(target, TEXT_FIELDS)
}

export function isInPopup({ target }: Pick<Event, 'target'>): boolean {
  return matches(target, ['dialog', 'alertdialog', 'menu'].map((role) => `[role="${role}"], [role="${role}"] *`).join())
}

/**
 * Returns true for a key that the text in front may use to scroll or to turn a page, although the focus may be elsewhere.
 * A button that was pressed, or whose menu was closed, keeps the focus but uses only the space bar and Enter.
 */
export function isFreeForText(event: KeyboardEvent): boolean {
  const { key, target, defaultPrevented } = event
  if (defaultPrevented || isTextField(target) || isInPopup(event) || isFullMapOpen()) return false
  return !(key === ' ' && isEditableTarget(event)) && !isInScroller(target)
}

function isInScroller(target: EventTarget | null): boolean {
  let element = target instanceof Element ? target : null
  while (element && !canScroll(element)) element = element.parentElement
  return element !== null
}

function canScroll(element: Element): boolean {
  return element.scrollHeight > element.clientHeight && /auto|scroll/.test(getComputedStyle(element).overflowY)
}

/** Returns true while the knowledge map covers the window. Nothing behind it may react to keys then. */
export function isFullMapOpen(): boolean {
  return document.querySelector('[data-knowledge-map="true"]') !== null
}

/** Returns true while an input method composes text, when Enter, Escape and the arrow keys belong to it. */
export function isComposing(event: KeyboardEvent | { nativeEvent: KeyboardEvent }): boolean {
  return isInputMethodKey('nativeEvent' in event ? event.nativeEvent : event)
}

/** The target may also be the window or a document. */
function matches(target: EventTarget | null, selector: string): boolean {
  return (target as Partial<Element> | null)?.matches?.(selector) === true
}
