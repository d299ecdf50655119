// What the feed reader keeps: feeds, the folders they are filed in, and their items.

export interface Feed {
  id: string
  title: string
  /** May name a folder that is gone; see `effectiveFolderId`. */
  folderId: string | null
}

export interface FeedFolder {
  id: string
  name: string
  sortOrder: number
}

/** "ignored" items were deleted by the reader and never come back; "archived" ones were swept away unread. */
export type FeedItemStatus = 'unseen' | 'seen' | 'saved' | 'ignored' | 'archived'

export interface FeedItem {
  id: string
  feedId: string
  title: string
  summary: string | null
  status: FeedItemStatus
  publishedAt: number | null
  fetchedAt: number
}

/** What the feeds screen shows: the daily briefing, the items, or the table of feeds. */
export type FeedView = 'digest' | 'stream' | 'manage'
