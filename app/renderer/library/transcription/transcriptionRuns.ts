// The running transcriptions, as part of the books store: one at a time for each source, given up when it makes no
// progress.

import type { TranscribeProgress } from '@quillmere/core/bridge/transcription.ts'
import { messageOf } from '@quillmere/core/messageOf.ts'
import { i18n } from '../../i18n/index.ts'
import type { Book } from '../book.ts'
import { notifyFailure } from './notices.ts'
import { transcribeProgressView } from './progressView.ts'
import { transcribeLocalMedia, transcribePodcast } from './transcribe.ts'
import type { TranscriptionState } from './transcriptionState.ts'

const STALL_MS = 15 * 60_000

interface Store extends TranscriptionState {
  books: readonly Book[]
  patchBook(bookId: string, patch: Partial<Book>): void
}

export function transcriptionRuns(
  set: (patch: Partial<TranscriptionState>) => void,
  get: () => Store,
): TranscriptionState {
  function begin(id: string): void {
    const { transcribingIds, transcribeErrors, transcribeProgress } = get()
    const first = { phase: 'extract', percent: 3, label: i18n.t('import:transcribe.phase.preparing') }
    set({
      transcribingIds: transcribingIds.union(new Set([id])),
      transcribeErrors: without(transcribeErrors, id),
      transcribeProgress: withEntry(transcribeProgress, id, first),
    })
  }

  function end(id: string, error?: string): void {
    const { transcribingIds, transcribeErrors, transcribeProgress } = get()
    set({
      transcribingIds: transcribingIds.difference(new Set([id])),
      transcribeErrors: error === undefined ? transcribeErrors : withEntry(transcribeErrors, id, error),
      transcribeProgress: without(transcribeProgress, id),
    })
  }

  function show(id: string, event: TranscribeProgress): void {
    const { transcribeProgress } = get()
    const view = transcribeProgressView(event)
    const percent = view.percent < 0 ? (transcribeProgress.get(id)?.percent ?? 0) : view.percent
    set({ transcribeProgress: withEntry(transcribeProgress, id, { ...view, percent }) })
  }

  return {
    transcribingIds: new Set(),
    transcribeProgress: new Map(),
    transcribeErrors: new Map(),

    async runTranscription(book) {
      const { id, mediaPath, sourceUrl, format } = book
      if (get().transcribingIds.has(id)) return
      begin(id)
      const silence = watchSilence()

      function onProgress(event: TranscribeProgress): void {
        const isStored = event.phase === 'done'
        // The text can be read from now on, also when the transcription was given up before.
        if (isStored) get().patchBook(id, { transcriptReady: true })
        if (!get().transcribingIds.has(id)) return
        // Only the cleaning of the text remains, which takes long and sends no events.
        if (isStored) silence.stop()
        else silence.restart()
        show(id, event)
      }

      try {
        const isEpisode = format === 'transcript' && !mediaPath && sourceUrl
        const transcribing = isEpisode
          ? transcribePodcast(book, onProgress, (path) => get().patchBook(id, { mediaPath: path }))
          : transcribeLocalMedia(book, onProgress)
        await Promise.race([transcribing, silence.tooLong])
        end(id)
        get().patchBook(id, { transcriptReady: true })
      } catch (error) {
        console.error('[transcription]', error)
        const message = messageOf(error)
        end(id, message)
        // When the source was deleted meanwhile, the failure is no news to the user.
        if (get().books.some((other) => other.id === id)) notifyFailure(book, message, get().retryTranscription)
      } finally {
        silence.stop()
      }
    },

    async retryTranscription(bookId) {
      const book = get().books.find(({ id }) => id === bookId)
      if (book) await get().runTranscription(book)
    },
  }
}

/** Returns the recording at this path if it has no text and is not being transcribed. */
export function findUntranscribed({ books, transcribingIds }: Store, filePath: string): Book | undefined {
  const book = books.find((other) => other.filePath === filePath)
  const isWaiting = book?.format === 'transcript' && !book.transcriptReady && !transcribingIds.has(book.id)
  return isWaiting ? book : undefined
}

/** `tooLong` rejects after `STALL_MS` without a `restart`. */
function watchSilence() {
  const { promise: tooLong, reject } = Promise.withResolvers<never>()
  let timer: ReturnType<typeof setTimeout> | undefined
  const stop = () => clearTimeout(timer)
  const restart = () => {
    stop()
    timer = setTimeout(() => reject(new Error(i18n.t('import:transcribe.stalled'))), STALL_MS)
  }
  restart()
  return { tooLong, restart, stop }
}

function withEntry<Value>(map: ReadonlyMap<string, Value>, id: string, value: Value): ReadonlyMap<string, Value> {
  return new Map(map).set(id, value)
}

function without<Value>(map: ReadonlyMap<string, Value>, id: string): ReadonlyMap<string, Value> {
  return new Map([...map].filter(([other]) => other !== id))
}
