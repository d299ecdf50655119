/** Some input methods end the composition before their last key is reported; that key still carries this code. */
const INPUT_METHOD_KEY_CODE = 229

/** Returns true while an input method composes text, when Enter, Escape and the arrow keys belong to it. */
export function isInputMethodKey({ isComposing, keyCode }: KeyboardEvent): boolean {
  return isComposing || keyCode === INPUT_METHOD_KEY_CODE
}
