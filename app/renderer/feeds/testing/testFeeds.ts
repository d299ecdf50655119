// For tests under jsdom and of the real window: feeds, folders and items, as records and in a database.

import type { Row } from '@quillmere/core/db/connection.ts'
import type { Feed, FeedFolder, FeedItem } from '../feed.ts'

type Given<Whole> = Partial<Whole> & { id: string }

export interface FeedSeed {
  folders?: ReadonlyArray<Given<FeedFolder>>
  feeds?: ReadonlyArray<Given<Feed>>
  /** The items belong to the first feed unless they say otherwise, and stand in the stream in this order. */
  items?: ReadonlyArray<Given<FeedItem>>
}

export function testFolder(given: Given<FeedFolder>): FeedFolder {
  return { name: given.id, sortOrder: 0, createdAt: 1, ...given }
}

/** The feed counts as just fetched, so that the scheduler leaves it alone; `lastFetchedAt: 1` makes it due. */
export function testFeed(given: Given<Feed>): Feed {
  return {
    title: given.id,
    url: `https://${given.id}.example/feed`,
    siteUrl: null,
    iconDataUrl: null,
    folderId: null,
    intervalMin: 60,
    enabled: true,
    etag: null,
    lastModified: null,
    createdAt: 1,
    lastFetchedAt: Date.now(),
    lastError: null,
    failCount: 0,
    ...given,
  }
}

/** The item is unseen, has just arrived and has nothing but a title. */
export function testItem(given: Given<FeedItem>): FeedItem {
  return {
    feedId: 'feed',
    guid: given.id,
    title: given.id,
    link: null,
    summary: null,
    contentHtml: null,
    publishedAt: null,
    fetchedAt: Date.now(),
    status: 'unseen' as const,
    savedBookId: null,
    ...given,
  }
}

/**
 * Writes the feeds into a database. Fill the one of `databaseAt` before the application starts, to test the real
 * window.
 */
export async function seedFeeds(
  database: { insert(table: string, rows: Row[]): Promise<void> },
  { folders = [], feeds = [], items = [] }: FeedSeed,
): Promise<void> {
  const shared = { feedId: feeds[0]?.id ?? 'feed', fetchedAt: Date.now() }
  const records = {
    feed_folders: folders.map((folder, sortOrder) => testFolder({ sortOrder, ...folder })),
    feeds: feeds.map(testFeed),
    feed_items: items.map((item) => testItem({ ...shared, ...item })),
  }
  for (const [table, rows] of Object.entries(records)) await database.insert(table, rows.map(toRow))
}

function toRow(record: object): Row {
  const columns = Object.entries(record).map(([field, value]) => [
    field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`),
    typeof value === 'boolean' ? Number(value) : value,
  ])
  return Object.fromEntries(columns)
}
