// Runs the chapter tracker for an open EPUB.

import { useEffect, useState } from 'react'
import { finishBeforeEnding } from '../../platform/ending.ts'
import { createChapterTracker } from './chapterTracker.ts'

/** Returns the function to call at every page turn. */
export function useChapterReadTracker(activeHref: string | null, bookId: string | null): () => void {
  const [tracker] = useState(createChapterTracker)

  useEffect(() => {
    if (bookId) tracker.enter(bookId, activeHref)
  }, [tracker, activeHref, bookId])

  useEffect(() => {
    const onVisibility = () => tracker.setHidden(document.hidden)
    document.addEventListener('visibilitychange', onVisibility)
    const stopSaving = finishBeforeEnding(tracker.save)
    return () => {
      document.removeEventListener('visibilitychange', onVisibility)
      stopSaving()
      tracker.close()
    }
  }, [tracker])

  return tracker.turnPage
}
