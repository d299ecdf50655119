// Tells when the user leaves the application, and when they come back and so may have changed files in another program.

/** A click into a book's or a module's frame and back is no such return. Returns the way to stop listening. */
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

/** A click into a frame blurs the window too, but the document then still has the focus. Returns the way to stop. */
export function onLeaveWindow(listener: () => void): () => void {
  const onBlur = () => document.hasFocus() || listener()
  window.addEventListener('blur', onBlur)
  return () => window.removeEventListener('blur', onBlur)
}
