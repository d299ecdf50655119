// Lays an open page's unsaved text over the wiki index a moment after each change, so that a new link shows elsewhere
// before it is saved.

import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import type { OpenPage } from './openPage.ts'

const DELAY_MS = 100
/** Reading a long page would delay the next key, so the index waits until the user pauses. */
const LONG_PAGE = { length: 20_000, delayMs: 1000 }

export interface IndexDraft {
  /** Returns the way to stop. */
  start(): () => void
  setPaused(isPaused: boolean): void
}

export function createIndexDraft({ store }: OpenPage): IndexDraft {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isRunning = false
  let isPaused = false

  function schedule(): void {
    clearTimeout(timer)
    const { rel, draft, error } = store.getState()
    if (!isRunning || isPaused || !draft || error !== null) return
    const delayMs = draft.fullText.length < LONG_PAGE.length ? DELAY_MS : LONG_PAGE.delayMs
    timer = setTimeout(useWikiIndexStore.getState().applyDraft, delayMs, rel, draft.fullText)
  }

  return {
    start() {
      isRunning = true
      const stop = store.subscribe((now, before) => {
        if (now.draft !== before.draft || now.error !== before.error || now.rel !== before.rel) schedule()
      })
      return () => {
        isRunning = false
        clearTimeout(timer)
        stop()
      }
    },
    setPaused(paused) {
      isPaused = paused
      schedule()
    },
  }
}
