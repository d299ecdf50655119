// An editor that is rebuilt while an input method is composing leaves the raw letters in the text. Whoever is about to
// rebuild one can wait here until the word is finished.

const LOOK_EVERY_MS = 100

export interface CompositionWatch {
  /** Answers the way to stop watching. */
  start(): () => void
  /** At once when nothing is being composed. */
  ended(): Promise<void>
}

export function watchComposition(): CompositionWatch {
  let field: Element | null = null
  return {
    start() {
      const stopping = new AbortController()
      const options = { capture: true, signal: stopping.signal }
      window.addEventListener('compositionstart', () => (field = document.activeElement), options)
      window.addEventListener('compositionend', () => (field = null), options)
      return () => {
        stopping.abort()
        field = null
      }
    },
    async ended() {
      // A field that is removed in the middle of a word sends no event.
      while (field && field === document.activeElement)
        await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS))
    },
  }
}
