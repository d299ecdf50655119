// Splits long work on the interface's thread into slices, so that keys and clicks are handled in between.

import { serialQueue } from './serialQueue.ts'

const SLICE_MS = 8

/** Up to sixteen feeds are read at once. Without this queue their slices would run together into a long pause. */
const oneSliceAtATime = serialQueue()

/** Runs work that cannot be split in a slice of its own. */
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

/** Waits for the next task by a message, since timers in a hidden window may fire only once a minute. */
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
