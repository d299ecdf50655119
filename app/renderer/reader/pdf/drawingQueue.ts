// Draws one page at a time, the nearest to the current page first: drawing several at once would show the first one
// later.

/** Draws a page. Stops early when the signal is aborted. */
export type Drawing = (signal: AbortSignal) => Promise<void>

export interface DrawingQueue {
  /** Adds a drawing. Returns the function that cancels it, before or while it runs. */
  add(page: number, draw: Drawing): () => void
  /** Sets the current page. */
  lookAt(page: number): void
}

export function createDrawingQueue(): DrawingQueue {
  const waiting = new Set<{ page: number; draw: Drawing; signal: AbortSignal }>()
  let current = 1
  let isDrawing = false

  async function drawAll(): Promise<void> {
    if (isDrawing) return
    isDrawing = true
    // Drawings added together are all known before the first is chosen.
    await Promise.resolve()
    while (waiting.size > 0) {
      const next = [...waiting].reduce((a, b) => (distance(b.page) < distance(a.page) ? b : a))
      waiting.delete(next)
      await next.draw(next.signal).catch((error) => {
        // The page stays blank; the others can still be read.
        if (!next.signal.aborted) console.warn(`[pdf] page ${next.page} cannot be drawn:`, error)
      })
    }
    isDrawing = false
  }
  /** A page after the current one comes before one as far back, since reading goes on below. */
  const distance = (page: number) => (page >= current ? page - current : current - page + 0.5)

  return {
    add(page, draw) {
      const drawing = new AbortController()
      const entry = { page, draw, signal: drawing.signal }
      waiting.add(entry)
      void drawAll()
      return () => {
        waiting.delete(entry)
        drawing.abort()
      }
    },
    lookAt(page) {
      current = page
    },
  }
}
