// The part of the books store about recordings that are being transcribed.

import type { Book } from '../book.ts'
import type { TranscribeProgressView } from './progressView.ts'

export interface TranscriptionState {
  transcribingIds: ReadonlySet<string>
  /** The progress of each source that is being transcribed, by its id. */
  transcribeProgress: ReadonlyMap<string, TranscribeProgressView>
  /** Why the last transcription of a source failed. */
  transcribeErrors: ReadonlyMap<string, string>
  /**
   * Never rejects: a failure is stored in `transcribeErrors` and shown to the user. Does nothing while the source is
   * being transcribed.
   */
  runTranscription(book: Book): Promise<void>
  retryTranscription(bookId: string): Promise<void>
}
