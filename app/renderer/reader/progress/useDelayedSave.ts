// Saves the reading position a moment after the last page turn, or when the reader or the window closes earlier.

import { useEffect, useMemo } from 'react'
import { finishBeforeEnding } from '../../platform/ending.ts'

export const PROGRESS_SAVE_DELAY_MS = 2000

export interface DelayedSave {
  /** Schedules a save, in place of one that is still waiting. */
  schedule(save: () => Promise<void>): void
  /** Runs the save that waits, if there is one, and resolves when the last save has ended. */
  flush(): Promise<void>
}

export function useDelayedSave(): DelayedSave {
  const delayed = useMemo(createDelayedSave, [])
  useEffect(() => {
    const stop = finishBeforeEnding(delayed.flush)
    return () => {
      void delayed.flush().finally(stop)
    }
  }, [delayed])
  return delayed
}

function createDelayedSave(): DelayedSave {
  let waiting: (() => Promise<void>) | undefined
  let running = Promise.resolve()
  let timer: ReturnType<typeof setTimeout> | undefined
  function flush(): Promise<void> {
    clearTimeout(timer)
    const save = waiting
    waiting = undefined
    if (save) running = save()
    return running
  }
  return {
    flush,
    schedule(save) {
      clearTimeout(timer)
      waiting = save
      timer = setTimeout(flush, PROGRESS_SAVE_DELAY_MS)
    },
  }
}
