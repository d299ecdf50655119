// Listens inside the frames of an element, whose events never reach the window around them.

/**
 * Calls `listen` with every document that a frame shows, also of frames added later. `listen` returns the function that
 * stops it.
 */
export function followFrameDocuments(container: Element, listen: (document: Document) => () => void): () => void {
  const stops = new Map<HTMLIFrameElement, () => void>()

  function update(): void {
    const frames = new Set(container.querySelectorAll('iframe'))
    for (const [frame, stop] of stops) {
      if (frames.has(frame)) continue
      stop()
      stops.delete(frame)
    }
    for (const frame of frames) if (!stops.has(frame)) stops.set(frame, followFrame(frame, listen))
  }

  const observer = new MutationObserver(update)
  observer.observe(container, { childList: true, subtree: true })
  update()
  return () => {
    observer.disconnect()
    for (const stop of stops.values()) stop()
  }
}

function followFrame(frame: HTMLIFrameElement, listen: (document: Document) => () => void): () => void {
  let stop = attach()
  function attach(): () => void {
    // `contentDocument` is null for a page from another site.
    return frame.contentDocument ? listen(frame.contentDocument) : () => {}
  }
  // Attaches the listeners again, even to the same document: writing it anew has removed them.
  function onLoad(): void {
    stop()
    stop = attach()
  }
  frame.addEventListener('load', onLoad)
  return () => {
    frame.removeEventListener('load', onLoad)
    stop()
  }
}
