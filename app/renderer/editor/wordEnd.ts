// The end of a word that an input method is composing. Until then nobody else may change the text around it.

/** The field reads the finished word a moment after the input method has reported its end. */
const READ_MS = 30

export function wordEnd(field: HTMLElement): Promise<void> {
  return new Promise((resolve) => {
    field.addEventListener('compositionend', () => setTimeout(resolve, READ_MS), { once: true })
  })
}
