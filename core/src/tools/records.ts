// The records that `ToolDeps` returns to the tools. The application's own records have more fields; tools read only
// these. Times are in milliseconds.

import type { BookFormat } from '../sourceFormats.ts'
import type { WikiPageType } from '../wiki/pageTypes.ts'

export interface McpBook {
  id: string
  title: string
  author?: string | undefined
  format: BookFormat
  /** The path shows whether an article is a text file, which is stored as plain text, or HTML. */
  filePath: string
  sourceUrl?: string | undefined
  createdAt?: number | undefined
  /** A row of the older topics table. */
  topicId?: string | null | undefined
  transcriptReady?: boolean | undefined
}

/** A row of the older topics table. The topics themselves are pages of the wiki. */
export interface TopicRow {
  id: string
  name: string
  summary?: string | undefined
  source: 'user' | 'ai'
}

export interface McpIndexStatus {
  bookId: string
  embeddingStatus: string
  chunked: boolean
}

/** A passage of a book. */
export interface McpChunk {
  id: string
  bookId: string
  chapterChunkId: string
  seq: number
  text: string
  chapterTitle?: string
}

export interface SearchBooksInput {
  searchableBookIds: readonly string[]
  action: { query: string }
  bookTitles: ReadonlyMap<string, string>
}

export interface McpFeed {
  id: string
  title: string
  url: string
  siteUrl: string | null
  intervalMin: number
  enabled: boolean
  lastFetchedAt: number | null
  lastError: string | null
  failCount: number
  folderId: string | null
}

export interface McpFeedFolder {
  id: string
  name: string
  position: number
}

/**
 * "ignored" items were deleted by the user, and never come back. "archived" items became too old without being saved.
 */
export const FEED_ITEM_STATUSES = ['unseen', 'seen', 'saved', 'ignored', 'archived'] as const
export type FeedItemStatus = (typeof FEED_ITEM_STATUSES)[number]

/** Leaves out the content, which is a thousand times larger than the rest. `getFeedItemContent` reads it. */
export interface McpFeedItem {
  id: string
  feedId: string
  title: string
  link: string | null
  summary: string | null
  publishedAt: number | null
  fetchedAt: number
  status: FeedItemStatus
  savedBookId: string | null
}

/** Items must meet all given conditions. */
export interface FeedItemQuery {
  feedId?: string | undefined
  /** An empty list matches no item. */
  feedIds?: readonly string[] | undefined
  /** An empty list matches every status. */
  statuses?: readonly FeedItemStatus[] | undefined
  /** Bounds of the fetch time, both inclusive. */
  since?: number | undefined
  until?: number | undefined
  /** Each of its terms must occur in the title or the summary, in any case. */
  query?: string | undefined
  limit?: number | undefined
}

export interface FeedUpdateCount {
  feedId: string
  unseen: number
  /** The number of items fetched in the requested period. */
  today: number
}

export interface FeedChanges {
  paused?: boolean | undefined
  /** Null removes the feeds from their folder. */
  folderId?: string | null | undefined
  intervalMin?: number | undefined
  title?: string | undefined
}

export interface DiscoveredFeed {
  feedUrl: string
  /** Set if the site offers several feeds. */
  candidates?: ReadonlyArray<{ url: string; title?: string | undefined }> | undefined
}

/** Feeds and categories for Chinese readers have no English texts. */
export interface DirectoryFeed {
  category: string
  categoryEn?: string | undefined
  title: string
  url: string
  desc: string
  descEn?: string | undefined
}

export interface TopicSummary {
  title: string
  /** The names of the topics that the summary belongs to. */
  topics: string[]
}

export type { WikiPageType }

/** The stored values. They mean: to research, in progress, done for now. */
export type TopicStatus = '未解答' | '部分回答' | '已回答'

export interface WikiPageInfo {
  /** The page's path inside the wiki folder. */
  rel: string
  type: WikiPageType
  title: string
  /** The research state of a topic; absent for other pages. */
  status?: TopicStatus | undefined
  /** The source of an excerpt page. */
  bookId?: string | null | undefined
  /** The sources to which the page belongs. Those of a concept or an entity are the ones in its links. */
  bookIds?: readonly string[] | undefined
  /** The sources in a topic; absent for other pages. */
  materialBookIds?: readonly string[] | undefined
  /** The titles of the topics that a summary, a concept or an entity belongs to. */
  topicNames?: readonly string[] | undefined
  /** The targets of the page's links as written, which may hold a source's position. */
  linkTargets?: readonly string[] | undefined
  updatedAt?: number | null | undefined
}

export interface NewWikiPage {
  kind: 'output' | 'source' | 'concept' | 'entity'
  title: string
  topic?: string | undefined
  bookId?: string | undefined
  bookIds?: readonly string[] | undefined
  body: string
}

/** A topic page, with its row of the older topics table if it has one. */
export interface TopicRef {
  rel: string
  topicId: string | null
}

export interface ToolMapNode {
  id: string
  type: Exclude<WikiPageType, 'source'> | 'book'
  title: string
  bookId?: string | undefined
  /** False for a source that the library no longer holds. */
  available: boolean
}

/** `source` and `target` are in alphabetical order. Only the relations have a direction. */
export interface ToolMapEdge {
  source: string
  target: string
  relations: ReadonlyArray<{ source: string; target: string; kind: 'includes' | 'link' | 'book' }>
}

export interface ToolRelationMap {
  nodes: readonly ToolMapNode[]
  edges: readonly ToolMapEdge[]
}

export interface ImportInput {
  kind: 'url' | 'file'
  /** A link or a path on this machine. */
  value: string
  name?: string | undefined
}

export interface ImportResult {
  /** The `value` of the input to which the result belongs. */
  source: string
  status: 'imported' | 'transcribing' | 'duplicate' | 'background' | 'failed'
  title: string
  errorCode?: string
  /** The reason as the user reads it. */
  reason?: string
  bookId?: string
  format?: McpBook['format']
  topicName?: string | null
  /** The time of the earlier import, in words for the user. */
  importedAgo?: string
}
