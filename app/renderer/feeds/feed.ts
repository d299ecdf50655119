// What the feed reader keeps: feeds, the folders they are filed in, and their items. Times are in milliseconds.

import { FEED_ITEM_STATUSES, type FeedItemStatus } from '@quillmere/core/tools/records.ts'

export interface Feed {
  id: string
  title: string
  /** The address as it was followed: a web address or an "rsshub://" route. */
  url: string
  siteUrl: string | null
  iconDataUrl: string | null
  intervalMin: number
  /** False while it is paused. */
  enabled: boolean
  etag: string | null
  lastModified: string | null
  /** When the last attempt was made, successful or not; null before the first. */
  lastFetchedAt: number | null
  lastError: string | null
  /** Failures in a row. */
  failCount: number
  /** May name a folder that is gone; see `effectiveFolderId`. */
  folderId: string | null
  createdAt: number
}

/** A feed that has items may fail a few times before it is shown as failing. */
export const FAILING_FROM_COUNT = 3

/** An SVG is not shown as an icon: it can be made so that it freezes each list of feeds. */
export const isSvg = (dataUrl: string): boolean => /^data:image\/svg/i.test(dataUrl)

export type FeedPatch = Partial<Omit<Feed, 'id' | 'createdAt'>>

export interface FeedFolder {
  id: string
  name: string
  sortOrder: number
  createdAt: number
}

export { FEED_ITEM_STATUSES, type FeedItemStatus }

/** An entry of a feed document, ready to be stored. */
export interface ParsedFeedItem {
  /** The guid is unique within its feed. */
  guid: string
  title: string
  link: string | null
  /** Plain text. */
  summary: string | null
  /** Sanitised. */
  contentHtml: string | null
  publishedAt: number | null
}

export interface FeedItem extends ParsedFeedItem {
  id: string
  feedId: string
  fetchedAt: number
  status: FeedItemStatus
  savedBookId: string | null
}

/** An item as lists hold it. Its content is read when it is opened or saved. */
export type ListedFeedItem = Omit<FeedItem, 'contentHtml'>

/** A feed to follow as it is, without discovery. */
export interface FeedImportEntry {
  title: string
  url: string
  siteUrl?: string | undefined
  /** A folder's name. */
  folder?: string | undefined
}

/** What the feeds screen shows: the daily briefing, the items, or the table of feeds. */
export type FeedView = 'digest' | 'stream' | 'manage'

/**
 * Returns the time by which items are ordered, filtered and labelled. A date in the future counts as the time of
 * arrival, so that no feed can keep its items on top.
 */
export function itemTime({ publishedAt, fetchedAt }: Pick<FeedItem, 'publishedAt' | 'fetchedAt'>): number {
  return Math.min(publishedAt ?? fetchedAt, fetchedAt)
}
