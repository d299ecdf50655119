// Reads the text of a recording and the saved position, and reads both again when the transcription has progressed.

import { useEffect, useState } from 'react'
import {
  getTranscriptPosition,
  loadTranscriptBlocks,
  type TranscriptBlock,
} from '../../library/transcription/transcriptService.ts'
import { useBookStore } from '../../library/useBookStore.ts'

export interface Transcript {
  blocks: readonly TranscriptBlock[]
  /** The position at which the user stopped listening. */
  positionMs: number
}

/** Returns the transcript, or null until it is read. A text that cannot be read counts as missing. */
export function useTranscript(bookId: string): Transcript | null {
  const [read, setRead] = useState<(Transcript & { bookId: string }) | null>(null)
  // At first there are only sentences. Punctuation and paragraphs are there when the transcription has ended.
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
