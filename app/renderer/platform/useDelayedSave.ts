// Saves what a view shows a moment after its last change, or when the view or the window closes earlier.

import { useLayoutEffect, useState } from 'react'
import { finishBeforeEnding } from './ending.ts'

export interface DelayedSave {
  /** Schedules a save, in place of one that is still waiting. */
  schedule(save: () => unknown): void
  /** Runs the save that waits, if there is one, and resolves when the last save has ended. */
  flush(): Promise<unknown>
}

export function useDelayedSave(delayMs: number): DelayedSave {
  const [delayed] = useState(() => createDelayedSave(delayMs))
  // A view that takes this one's place may read what is saved here in its own layout effects, which run later.
  useLayoutEffect(() => {
    const stop = finishBeforeEnding(delayed.flush)
    return () => {
      void delayed.flush().finally(stop)
    }
  }, [delayed])
  return delayed
}

function createDelayedSave(delayMs: number): DelayedSave {
  let waiting: (() => unknown) | undefined
  let running: Promise<unknown> = Promise.resolve()
  let timer: ReturnType<typeof setTimeout> | undefined
  function flush(): Promise<unknown> {
    clearTimeout(timer)
    const save = waiting
    waiting = undefined
    if (save) running = Promise.resolve(save())
    return running
  }
  return {
    flush,
    schedule(save) {
      clearTimeout(timer)
      waiting = save
      timer = setTimeout(flush, delayMs)
    },
  }
}
