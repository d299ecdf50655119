// Long work on the interface's thread, cut into slices between which keys and clicks are answered.

import { serialQueue } from './serialQueue.ts'

const SLICE_MS = 8

/** Sixteen feeds are read at once; side by side, their slices would add up to a pause. */
const oneSliceAtATime = serialQueue()

/** For work that cannot be cut. */
export function inOwnSlice<T>(work: () => T): Promise<T> {
  return oneSliceAtATime(() => nextTask().then(work))
}

export async function inSlices<T>(values: readonly T[], work: (value: T) => void): Promise<void> {
  let next = 0
  while (next < values.length) {
    await inOwnSlice(() => {
      const end = performance.now() + SLICE_MS
      do work(values[next++] as T)
      while (next < values.length && performance.now() < end)
    })
  }
}

/** By a message, since the timers of a hidden window run as seldom as once a minute. */
function nextTask(): Promise<void> {
  const { port1, port2 } = new MessageChannel()
  return new Promise((resolve) => {
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}
