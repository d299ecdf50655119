// The places that the main panel can show.

import type { ReaderPosition } from '../library/position.ts'

export type Tab = 'home' | 'questions' | 'feeds'

/** Where a source was opened from, which decides where "Back" leads. */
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
  /** `locate` is a position to scroll to once. */
  | { page: 'reader'; bookId: string; from?: ReaderOrigin | undefined; locate?: ReaderPosition | undefined }
  | { page: 'wiki'; rel: string; openBook?: OpenBookRequest | undefined }
  | { page: 'outputDoc'; rel: string }
  | { page: 'feedItem'; itemId: string }
  | { page: 'feedManager' }

export function fromTopicRel(from: ReaderOrigin | undefined): string | null {
  return typeof from === 'object' ? from.topic : null
}
