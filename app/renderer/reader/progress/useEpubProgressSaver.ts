// Saves the reading position in an EPUB.

import { useEffect } from 'react'
import type { BookProgress } from '../../library/book.ts'
import { useDelayedSave } from '../../platform/useDelayedSave.ts'
import type { EpubLocation } from '../types.ts'

export const PROGRESS_SAVE_DELAY_MS = 2000

export interface EpubProgress {
  location: EpubLocation | null
  bookId: string
  /** The title of the chapter; empty when the contents name none. */
  chapterLabel: string
  saveProgress: (bookId: string, progress: BookProgress) => Promise<void>
}

/** Returns the function that saves at once. */
export function useEpubProgressSaver({ location, bookId, chapterLabel, saveProgress }: EpubProgress): () => void {
  const { schedule, flush } = useDelayedSave(PROGRESS_SAVE_DELAY_MS)
  useEffect(() => {
    // A location without a CFI must not replace one that can be found again.
    if (!location?.cfi) return
    schedule(
      () =>
        saveProgress(bookId, {
          progressPercent: location.percentage,
          cfiPosition: location.cfi,
          lastReadAt: Date.now(),
          currentChapter: chapterLabel || undefined,
        }).catch(() => {}), // the next page turn tries again
    )
  }, [location, bookId, chapterLabel, saveProgress, schedule])
  return flush
}
