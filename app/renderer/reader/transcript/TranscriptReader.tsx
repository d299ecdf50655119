// A recording with its text: marks the paragraph that is being spoken, and plays from a paragraph that is clicked.

import { type Ref, useCallback, useEffect, useImperativeHandle, useRef, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import type { Book } from '../../library/book.ts'
import { findBlockAt } from '../../library/transcription/transcriptService.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { useTranslationStore } from '../../library/useTranslationStore.ts'
import { EmptyState } from '../../ui/index.ts'
import { MediaPlayer } from './MediaPlayer.tsx'
import { TranscriptionStatus } from './TranscriptionStatus.tsx'
import { TranscriptText } from './TranscriptText.tsx'
import { type Transcript, useTranscript } from './useTranscript.ts'

export interface TranscriptReaderHandle {
  seekTo(positionMs: number): void
}

export interface TranscriptReaderProps {
  bookId: string
  /** The position to begin with, in place of the saved one. */
  initialSeekMs?: number
  ref?: Ref<TranscriptReaderHandle>
}

export function TranscriptReader({ bookId, ...props }: TranscriptReaderProps) {
  const { t } = useTranslation('reader')
  const book = useBookStore(({ books }) => books.find(({ id }) => id === bookId))
  const transcript = useTranscript(bookId)
  const loadApiKey = useTranslationStore((state) => state.loadApiKey)
  useEffect(() => {
    loadApiKey().catch((error) => console.warn('[keychain] Failed to read API key:', error))
  }, [loadApiKey])

  if (!book) return null
  if (!transcript) {
    return (
      <p className="grid flex-1 place-items-center pb-24 text-ink-3 transition-opacity delay-200 starting:opacity-0">
        {t('transcript.loading')}
      </p>
    )
  }
  return <OpenTranscript key={bookId} book={book} transcript={transcript} {...props} />
}

interface OpenTranscriptProps extends Omit<TranscriptReaderProps, 'bookId'> {
  book: Book
  transcript: Transcript
}

function OpenTranscript({ book, transcript: { blocks, positionMs }, initialSeekMs = 0, ref }: OpenTranscriptProps) {
  const { t } = useTranslation('reader')
  const player = useRef<HTMLMediaElement>(null)
  const startMs = initialSeekMs > 0 ? initialSeekMs : positionMs
  const [nowMs, setNowMs] = useState(startMs || -1)

  const seekTo = useCallback((targetMs: number) => {
    const media = player.current
    if (!media) return
    media.currentTime = targetMs / 1000
    media.play().catch(() => {}) // the player is at the right position, and the user can press its play button
  }, [])
  useImperativeHandle(ref, () => ({ seekTo }), [seekTo])

  /** Follows the playing, but renders again only when another block is being spoken. */
  function follow(timeMs: number): void {
    setNowMs((before) => (findBlockAt(blocks, before) === findBlockAt(blocks, timeMs) ? before : timeMs))
  }

  const hasText = blocks.length > 0
  return (
    <div className="isolate flex min-h-0 flex-1 flex-col">
      {/* The player also shows when there is only a file: that of an episode is downloaded for its transcription. */}
      {(hasText || book.mediaPath) && (
        <MediaPlayer key={book.mediaPath} book={book} startMs={startMs} onTime={follow} player={player} />
      )}
      {hasText ? (
        <TranscriptText book={book} blocks={blocks} nowMs={nowMs} onSeek={seekTo} />
      ) : (
        <EmptyState className="flex-1 pb-24" title={t('transcript.notReady')}>
          <TranscriptionStatus bookId={book.id} />
        </EmptyState>
      )}
    </div>
  )
}
