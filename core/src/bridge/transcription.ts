// What the main process and the interface say to each other about recognised speech.

/** One spoken sentence. */
export interface TranscriptSegment {
  /** Counts from 0 without gaps. */
  idx: number
  beginMs: number
  endMs: number
  text: string
  speakerId: number | null
}

/** A sentence with its punctuation put right, and the paragraph it belongs to. */
export interface TranscriptCleanup {
  idx: number
  cleanText: string
  paragraph: number
}

export type TranscribeProgress =
  | { phase: 'extract' | 'download' | 'upload' | 'asr' | 'asr_polling'; bookId: string }
  | { phase: 'cache_hit' | 'writing'; bookId: string; sentences: number }
  | { phase: 'done'; bookId: string; sentences: number; cached: boolean }
