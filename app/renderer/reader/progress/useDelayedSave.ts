// Saves where the reader stands a moment after the last page turn. A reader or a window that closes earlier loses
// nothing.

import { useEffect, useMemo } from 'react'

export const PROGRESS_SAVE_DELAY_MS = 2000

export interface DelayedSave {
  /** Takes the place of a save that still waits. */
  schedule(save: () => void): void
  /** Runs the save that waits, if there is one. */
  flush(): void
}

export function useDelayedSave(): DelayedSave {
  const delayed = useMemo(createDelayedSave, [])
  useEffect(() => {
    window.addEventListener('pagehide', delayed.flush)
    return () => {
      window.removeEventListener('pagehide', delayed.flush)
      delayed.flush()
    }
  }, [delayed])
  return delayed
}

function createDelayedSave(): DelayedSave {
  let waiting: (() => void) | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  function flush(): void {
    clearTimeout(timer)
    const save = waiting
    waiting = undefined
    save?.()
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
