// Tells whom a key press belongs to, so that a shortcut never takes it from a field, a menu or an input method.

/** Some input methods end the composition before their last key is reported; that key still carries this code. */
const INPUT_METHOD_KEY_CODE = 229
const TEXT_FIELDS =
  'input, textarea, select, [contenteditable="true"], [contenteditable="true"] *, [role="textbox"], [role="combobox"]'

/** Where the same keys move the cursor or press the control. */
export function isEditableTarget({ target }: Pick<Event, 'target'>): boolean {
  return isTextField(target) || matches(target, 'button, a')
}

export function isTextField(target: EventTarget | null): boolean {
  return (target as Partial<HTMLElement> | null)?.isContentEditable === true || matches(target, TEXT_FIELDS)
}

export function isInPopup({ target }: Pick<Event, 'target'>): boolean {
  return matches(target, ['dialog', 'alertdialog', 'menu'].map((role) => `[role="${role}"], [role="${role}"] *`).join())
}

/** The knowledge map that covers the window. What lies behind it must not answer to keys. */
export function isFullMapOpen(): boolean {
  return document.querySelector('[data-knowledge-map="true"]') !== null
}

/** While an input method composes, Enter, Escape and the arrows are its own. */
export function isComposing(event: KeyboardEvent | { nativeEvent: KeyboardEvent }): boolean {
  const native = 'nativeEvent' in event ? event.nativeEvent : event
  return native.isComposing || native.keyCode === INPUT_METHOD_KEY_CODE
}

/** The target may also be the window or a document. */
function matches(target: EventTarget | null, selector: string): boolean {
  return (target as Partial<Element> | null)?.matches?.(selector) === true
}
