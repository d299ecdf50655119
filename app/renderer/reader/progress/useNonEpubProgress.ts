// Saves the reading position in a PDF or an article.

import { useCallback, useEffect, useRef } from 'react'
import type { Book, BookProgress } from '../../library/book.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { useDelayedSave } from '../../platform/useDelayedSave.ts'
import type { ReaderPosition } from '../types.ts'
import { PROGRESS_SAVE_DELAY_MS } from './useEpubProgressSaver.ts'

/** The percentage from which a text counts as finished, since its last lines rarely reach the top of the window. */
const FINISHED_PERCENT = 95

export interface NonEpubProgress {
  handleProgress: (position: ReaderPosition, percent: number) => void
  /** The position that was saved last. */
  initialPosition: ReaderPosition | null
  /** Saves the position at once. */
  flush: () => void
}

/** Follows the position of a source. Does nothing for an EPUB, whose pages report theirs by themselves. */
export function useNonEpubProgress(book: Book | undefined): NonEpubProgress {
  const { schedule, flush } = useDelayedSave(PROGRESS_SAVE_DELAY_MS)
  const bookId = book && book.format !== 'epub' ? book.id : undefined
  const isNew = !book?.progress?.progressPercent
  const hasBegun = useRef(false)

  useEffect(() => {
    if (!bookId || hasBegun.current) return
    hasBegun.current = true
    // An opened source shows at least 1 %.
    if (isNew) void save(bookId, { cfiPosition: progressOf(bookId)?.cfiPosition, progressPercent: 1 })
  }, [bookId, isNew])

  const handleProgress = useCallback(
    (position: ReaderPosition, percent: number) => {
      if (!bookId) return
      const progressPercent = percent >= FINISHED_PERCENT ? 100 : Math.max(percent, 1)
      schedule(() => save(bookId, { cfiPosition: position, progressPercent }))
    },
    [bookId, schedule],
  )
  return { handleProgress, initialPosition: book?.progress?.cfiPosition ?? null, flush }
}

function progressOf(bookId: string): BookProgress | undefined {
  return useBookStore.getState().books.find(({ id }) => id === bookId)?.progress
}

function save(bookId: string, progress: BookProgress): Promise<void> {
  return useBookStore
    .getState()
    .saveProgress(bookId, { ...progress, lastReadAt: Date.now() })
    .catch(() => {}) // the next move tries again
}
