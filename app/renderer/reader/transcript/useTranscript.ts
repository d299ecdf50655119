// The text of a recording and the place in it, read again when its transcription has got further.

import { useEffect, useState } from 'react'
import {
  getTranscriptPosition,
  loadTranscriptBlocks,
  type TranscriptBlock,
} from '../../library/transcription/transcriptService.ts'
import { useBookStore } from '../../library/useBookStore.ts'

export interface Transcript {
  blocks: readonly TranscriptBlock[]
  /** Where listening was left off. */
  positionMs: number
}

/** Null until it is read. What cannot be read counts as not there. */
export function useTranscript(bookId: string): Transcript | null {
  const [read, setRead] = useState<(Transcript & { bookId: string }) | null>(null)
  // First there are sentences; when the run is over they have punctuation and paragraphs.
  const isReady = useBookStore(({ books }) => books.some((book) => book.id === bookId && book.transcriptReady))
  const isRunning = useBookStore(({ transcribingIds }) => transcribingIds.has(bookId))

  // biome-ignore lint/correctness/useExhaustiveDependencies: either tells that the database holds another text
  useEffect(() => {
    let isWanted = true
    const reading = [
      loadTranscriptBlocks(bookId).catch((): TranscriptBlock[] => []),
      getTranscriptPosition(bookId).catch(() => 0),
    ] as const
    void Promise.all(reading).then(([blocks, positionMs]) => {
      if (isWanted) setRead({ bookId, blocks, positionMs })
    })
    return () => {
      isWanted = false
    }
  }, [bookId, isReady, isRunning])
  return read?.bookId === bookId ? read : null
}
