// Tells when the user comes back to the application, and so may have changed files in another program.

/** A click into a book's or a module's frame and back is no such return. Answers the way to stop listening. */
export function onReturnToWindow(listener: (event: FocusEvent) => void): () => void {
  const listening = new AbortController()
  let isInOwnFrame = false
  function onBlur(): void {
    isInOwnFrame = document.hasFocus() && document.activeElement instanceof HTMLIFrameElement
  }
  function onFocus(event: FocusEvent): void {
    if (!isInOwnFrame) listener(event)
    isInOwnFrame = false
  }
  window.addEventListener('blur', onBlur, { signal: listening.signal })
  window.addEventListener('focus', onFocus, { signal: listening.signal })
  return () => listening.abort()
}
