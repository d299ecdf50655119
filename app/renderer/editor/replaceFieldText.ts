// Shows a text that was changed elsewhere in a plain text field that is in use. The caret and the selection stay with
// the words around them, and the caret's line stays where it is on the screen.

export function replaceFieldText(field: HTMLInputElement | HTMLTextAreaElement, text: string): void {
  const { value, selectionDirection, scrollTop, scrollHeight } = field
  const [caret, selectionEnd] = [field.selectionStart ?? 0, field.selectionEnd ?? 0]
  const [start, end] = [placeIn(text, value, caret), placeIn(text, value, selectionEnd)]
  // The text above the caret is replaced first, since only that moves the caret's line.
  field.value = text.slice(0, start) + value.slice(caret)
  const moved = field.scrollHeight - scrollHeight
  field.value = text
  field.setSelectionRange(start, end, selectionDirection ?? 'none')
  field.scrollTop = scrollTop + moved
}

/** Returns where a place in the old text lies in the new one: for a place in words that were replaced, behind the new ones. */
export function placeIn(text: string, old: string, place: number): number {
  const shorter = Math.min(old.length, text.length)
  let start = 0
  while (start < shorter && old[start] === text[start]) start++
  if (place <= start) return place
  let end = 0
  while (end < shorter - start && old.at(-1 - end) === text.at(-1 - end)) end++
  return text.length - Math.min(end, old.length - place)
}
