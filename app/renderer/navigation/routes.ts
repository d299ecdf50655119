// The places that the main panel can show.

import type { ReaderPosition } from '../library/position.ts'

export type Tab = 'home' | 'questions' | 'feeds'

/** Where a reader was opened from, when that matters for the way back. */
export type ReaderOrigin = 'materials' | { topic: string }

/** Asks a topic page to show a source beside it. */
export interface OpenBookRequest {
  bookId: string
  position?: ReaderPosition | undefined
  seq: number
}

export type RouteEntry =
  | { page: 'tab'; tab: Tab }
  | { page: 'materials' }
  /** `locate` is a position to show once. */
  | { page: 'reader'; bookId: string; from?: ReaderOrigin | undefined; locate?: ReaderPosition | undefined }
  | { page: 'wiki'; rel: string; openBook?: OpenBookRequest | undefined }
  | { page: 'outputDoc'; rel: string }
  | { page: 'feedItem'; itemId: string }
  | { page: 'feedManager' }

export function fromTopicRel(from: ReaderOrigin | undefined): string | null {
  return typeof from === 'object' ? from.topic : null
}
