// Turns the speech of a recording or a podcast episode into its text. The main process recognises it and stores the
// sentences; afterwards they are cleaned up.

import type { TranscribeProgress, TranscriptSegment } from '@quillmere/core/bridge/transcription.ts'
import { execute } from '../../db/query.ts'
import { i18n } from '../../i18n/index.ts'
import { invoke, isDesktop, listen } from '../../platform/index.ts'
import { getDashscopeApiKey } from '../apiKeys.ts'
import type { Book } from '../book.ts'
import { resolvePodcastEpisode } from '../import/media/podcastParser.ts'
import { cleanupTranscript } from './cleanup.ts'

export type ProgressHandler = (progress: TranscribeProgress) => void

export async function transcribeLocalMedia(book: Book, onProgress?: ProgressHandler): Promise<void> {
  const { id: bookId, format, mediaPath } = book
  if (!isDesktop() || format !== 'transcript' || !mediaPath) return
  const key = await requireKey()
  await reporting(bookId, onProgress, async () => {
    const segments = await invoke('transcribe_media', { input: { bookId, mediaPath, key } })
    await cleanUp(bookId, segments, '[transcription]')
  })
}

/** `onDownloaded` receives the path of the downloaded audio file, which the reader plays from then on. */
export async function transcribePodcast(
  book: Book,
  onProgress?: ProgressHandler,
  onDownloaded?: (mediaPath: string) => void,
): Promise<void> {
  const { id: bookId, format, sourceUrl } = book
  if (!isDesktop() || format !== 'transcript') return
  if (!sourceUrl) throw new Error(i18n.t('import:transcribe.noSourceUrl'))
  const key = await requireKey()
  const { audioUrl } = await resolvePodcastEpisode(sourceUrl, book.title)
  await reporting(bookId, onProgress, async () => {
    const { segments, mediaPath } = await invoke('transcribe_remote', { input: { bookId, audioUrl, key } })
    if (mediaPath) {
      await execute('UPDATE books SET media_path = ? WHERE id = ?', [mediaPath, bookId]).catch((error) =>
        console.warn('[podcast] failed to write back media_path:', error),
      )
      onDownloaded?.(mediaPath)
    }
    await cleanUp(bookId, segments, '[podcast]')
  })
}

async function requireKey(): Promise<string> {
  const key = await getDashscopeApiKey()
  if (!key) throw new Error(i18n.t('import:transcribe.noDashscopeKey'))
  return key
}

/** Passes on the events of this source only: those of all transcriptions come on one channel. */
async function reporting(
  bookId: string,
  onProgress: ProgressHandler | undefined,
  work: () => Promise<void>,
): Promise<void> {
  const stopListening =
    onProgress &&
    (await listen('transcribe-progress', ({ payload }) => {
      if (!payload.bookId || payload.bookId === bookId) onProgress(payload)
    }))
  try {
    await work()
  } finally {
    stopListening?.()
  }
}

async function cleanUp(bookId: string, segments: readonly TranscriptSegment[], source: string): Promise<void> {
  await cleanupTranscript(bookId, segments).catch((error) =>
    console.warn(`${source} cleanup skipped, keeping raw transcript:`, error),
  )
}
