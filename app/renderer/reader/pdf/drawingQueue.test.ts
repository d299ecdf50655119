/*
 * Runs one queue through a jump and two cancellations, and compares the order in which its
 * drawings start.
 */
import { expect, test } from 'vitest'
import { createDrawingQueue } from './drawingQueue.ts'

test('the current page is drawn first, and a page that has left the view is not drawn', async () => {
  const queue = createDrawingQueue()
  const started: number[] = []
  const stops = new Map<number, () => void>()
  const finished = new Promise<void>((resolve) => {
    for (const page of [1, 2, 3, 48, 49, 50, 51]) {
      const stop = queue.add(page, async (signal) => {
        started.push(page)
        if (page === 50) {
          // Seen from page 3, page 2 is 1.5 away, page 1 is 2.5, page 48 is 45 and page 49 is 46,
          // so 49 ends the wait.
          queue.lookAt(3)
          stops.get(51)?.()
          stops.get(50)?.()
        }
        if (page === 49) resolve()
        signal.throwIfAborted()
      })
      stops.set(page, stop)
    }
    queue.lookAt(50)
  })
  await finished
  expect(started).toEqual([50, 3, 2, 1, 48, 49])
})
