// The data about transcripts that the main process and the interface exchange.

/** One spoken sentence. */
export interface TranscriptSegment {
  /** The sentence's number: from 0, without gaps. */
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
