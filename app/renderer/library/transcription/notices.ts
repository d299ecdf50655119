// Tells the user about recordings that have no text yet, wherever in the application they are.

import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import type { Book } from '../book.ts'
import { classifyImportError } from '../import/importErrors.ts'
import type { TranscriptionState } from './transcriptionState.ts'

const TITLE_LENGTH = 24
/** The podcast resolvers' errors begin with a code. */
const CODE = /^(HTTP \d|[A-Z]+_)/
/** A tag for programs, such as "[AUTH]" before the message about a refused key. */
const TAG = /^\[[A-Z]+\] /

export function explainFailure(message: string): string {
  if (CODE.test(message)) return classifyImportError(message, i18n.t('import:errors.podcastAudioNotFound'))
  return message.replace(TAG, '')
}

export function notifyFailure({ id, title }: Book, message: string, retry: (bookId: string) => unknown): void {
  toast.error(i18n.t('import:transcribe.failedFor', { title: shortened(title, TITLE_LENGTH) }), {
    id: 'transcription-failed', // one notice, however many fail for the same reason
    description: explainFailure(message),
    action: { label: i18n.t('app:update.retry'), onClick: () => retry(id) },
  })
}

/** Tells the user why a recording that they have opened shows no text yet. */
export function notifyNotReady(book: Book, runs: TranscriptionState): void {
  const { transcribingIds, transcribeProgress, transcribeErrors, retryTranscription } = runs
  const error = transcribeErrors.get(book.id)
  if (error !== undefined) {
    notifyFailure(book, error, retryTranscription)
    return
  }
  const start = { label: i18n.t('import:transcribe.start'), onClick: () => retryTranscription(book.id) }
  toast(i18n.t('app:transcriptNotReady'), {
    description: transcribeProgress.get(book.id)?.label,
    action: transcribingIds.has(book.id) ? undefined : start,
  })
}
