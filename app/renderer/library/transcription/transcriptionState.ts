// What the library's store knows of the recordings that are being transcribed.

import type { Book } from '../book.ts'
import type { TranscribeProgressView } from './progressView.ts'

export interface TranscriptionState {
  transcribingIds: ReadonlySet<string>
  /** Of the sources that are being transcribed. */
  transcribeProgress: ReadonlyMap<string, TranscribeProgressView>
  /** Why a source has no text, from its last transcription. */
  transcribeErrors: ReadonlyMap<string, string>
  /** Never rejects: a failure stands in `transcribeErrors`, and the user is told. Does nothing while one runs. */
  runTranscription(book: Book): Promise<void>
  retryTranscription(bookId: string): Promise<void>
}
