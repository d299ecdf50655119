// The data about transcripts that the main process and the interface exchange.

/**
 * With the fingerprint of a recording, the key of the setting that holds its running task. `bookId` in the setting's
 * JSON names the source that waits for the text.
 */
export const AWAITED_TASK = 'awaited_transcription:'

/** One spoken sentence. */
export interface TranscriptSegment {
  /** Counts from 0 without gaps. */
  idx: number
  beginMs: number
  endMs: number
  text: string
  speakerId: number | null
}

/** A sentence with corrected punctuation, and the paragraph to which it belongs. */
export interface TranscriptCleanup {
  idx: number
  cleanText: string
  paragraph: number
}

export type TranscribeProgress =
  | { phase: 'extract' | 'download' | 'upload' | 'asr' | 'asr_polling'; bookId: string }
  | { phase: 'cache_hit' | 'writing'; bookId: string; sentences: number }
  | { phase: 'done'; bookId: string; sentences: number; cached: boolean }
