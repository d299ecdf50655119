// Tells when the user leaves the application, and when they come back and so may have changed files in another program.

/** Ignores clicks into the frame of a book or module and back. Returns a function that stops listening. */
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

/** Ignores clicks into a frame, which leave the focus in the document. Returns a function that stops listening. */
export function onLeaveWindow(listener: () => void): () => void {
  const onBlur = () => document.hasFocus() || listener()
  window.addEventListener('blur', onBlur)
  return () => window.removeEventListener('blur', onBlur)
}
