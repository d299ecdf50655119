// The items of feeds in the database. In their table the content lies before the times and the status, so the engine
// reads it to get past it: a statement that finds no index takes seconds, in which no other one runs.

import { feedQueries, withKnownStatus } from '@quillmere/core/tools/feedQueries.ts'
import type { McpFeedItem } from '@quillmere/core/tools/records.ts'
import { execute, executeAll, select } from '../db/query.ts'
import type { FeedItemStatus, ListedFeedItem, ParsedFeedItem } from './feed.ts'
import {
  buildChosenItemIdsQuery,
  buildListItemsQuery,
  buildUpdateByIdsBatch,
  type FeedItemFilter,
  ID_BATCH_SIZE,
  ITEM_TIME,
  type ItemChoice,
  LISTED_ITEM_COLUMNS,
} from './feedStatements.ts'
import { decodeHtmlEntities } from './htmlEntities.ts'

// No migration creates these, since other programs on this database know the schema by its version.
const INDEXES = [
  `idx_feed_items_time ON feed_items (${ITEM_TIME} DESC)`,
  `idx_feed_items_feed_time ON feed_items (feed_id, ${ITEM_TIME} DESC)`,
  'idx_feed_items_fetched ON feed_items (fetched_at)',
  'idx_feed_items_counts ON feed_items (feed_id, status, fetched_at)',
]

/** The thousand episodes of a podcast are megabytes, which would stop both the window and the database. */
const INSERTS_AT_ONCE = 100

/**
 * An article that has a new guid is not added again: sites change their guids when they move, and some at every fetch.
 * Notes can have the same title and link, so undated items and those with other words are always added. Pictures can
 * share their words, too, so only items of other fetches count.
 */
const INSERT_ITEM = `INSERT OR IGNORE INTO feed_items
  (id, feed_id, guid, title, link, summary, content_html, published_at, fetched_at, status)
  SELECT ?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10
  WHERE NOT EXISTS (SELECT 1 FROM feed_items WHERE feed_id = ?2 AND published_at = ?8 AND title = ?4 AND summary IS ?6
    AND replace(link, 'https:', 'http:') IS replace(?5, 'https:', 'http:') AND fetched_at <> ?9)`

export const {
  getFeedItemContent: readItemContent,
  updateFeedItemContent: updateItemContent,
  setFeedItemStatus: setItemStatus,
} = feedQueries({ select, execute })

/** Never rejects: without the indexes, items only load more slowly. */
export async function createItemIndexes(): Promise<void> {
  await Promise.allSettled(INDEXES.map((index) => execute(`CREATE INDEX IF NOT EXISTS ${index}`)))
}

/** Stores the items that the feed does not have yet, and returns how many these were. */
export async function insertItemsIgnore(
  feedId: string,
  items: ReadonlyArray<ParsedFeedItem & { status?: FeedItemStatus }>,
  defaultStatus: FeedItemStatus = 'unseen',
): Promise<number> {
  if (items.length === 0) return 0
  const fetchedAt = Date.now()
  const rows = items.map(({ guid, title, link, summary, contentHtml, publishedAt, status = defaultStatus }) => [
    crypto.randomUUID(),
    feedId,
    guid,
    title,
    link,
    summary,
    contentHtml,
    publishedAt,
    fetchedAt,
    status,
  ])
  for (let from = 0; from < rows.length; from += INSERTS_AT_ONCE)
    await executeAll(rows.slice(from, from + INSERTS_AT_ONCE).map((params) => ({ sql: INSERT_ITEM, params })))
  return count('id IN (SELECT value FROM json_each(?))', JSON.stringify(rows.map(([id]) => id)))
}

/** Returns what a fetch needs to know about the stored items of a feed, deleted ones included. */
export async function readStoredEntries(
  feedId: string,
): Promise<{ guids: Set<string>; oldestPublishedAt: number | null }> {
  const [rows, [oldest]] = await Promise.all([
    select<{ guid: string }>('SELECT guid FROM feed_items WHERE feed_id = ?', [feedId]),
    select<{ time: number | null }>('SELECT MIN(published_at) AS time FROM feed_items WHERE feed_id = ?', [feedId]),
  ])
  return { guids: new Set(rows.map(({ guid }) => guid)), oldestPublishedAt: oldest?.time ?? null }
}

/** Returns the items, newest first. */
export async function listItems(filter: FeedItemFilter = {}): Promise<ListedFeedItem[]> {
  const { sql, params } = buildListItemsQuery(filter)
  return (await select<ListedFeedItem>(sql, params)).map(toFeedItem)
}

/** Returns also deleted items, and in no order. */
export async function listItemsById(ids: readonly string[]): Promise<ListedFeedItem[]> {
  if (ids.length === 0) return []
  const sql = `SELECT ${LISTED_ITEM_COLUMNS} FROM feed_items WHERE id IN (SELECT value FROM json_each(?))`
  return (await select<ListedFeedItem>(sql, [JSON.stringify(ids)])).map(toFeedItem)
}

/** Returns the id of the newest item of every feed that has one. Deleted items do not count. */
export async function listLatestItemIds(): Promise<string[]> {
  const latest = `SELECT id FROM feed_items WHERE feed_id = feeds.id AND +status <> 'ignored'
    ORDER BY ${ITEM_TIME} DESC, rowid LIMIT 1`
  return (await select<{ id: string | null }>(`SELECT (${latest}) AS id FROM feeds`)).flatMap(({ id }) => id ?? [])
}

export async function listChosenItemIds(choice: ItemChoice, limit: number): Promise<string[]> {
  const { sql, params } = buildChosenItemIdsQuery(choice, limit)
  return (await select<{ id: string }>(sql, params)).map(({ id }) => id)
}

export function countUnseenSince(since: number): Promise<number> {
  return count("status = 'unseen' AND fetched_at >= ?", since)
}

/** Returns whether the library's source of this item's link was saved from another item of its feed. */
export async function isLinkSavedByOther({ id, feedId, link }: ListedFeedItem): Promise<boolean> {
  const others = 'feed_id = ? AND link = ? AND id <> ? AND saved_book_id IN (SELECT id FROM books WHERE file_path = ?)'
  return (await count(others, feedId, link, id, link)) > 0
}

export async function setItemsStatus(ids: readonly string[], status: FeedItemStatus): Promise<void> {
  if (ids.length > 0) await executeAll(buildUpdateByIdsBatch('feed_items', 'status', status, ids))
}

export function markFeedSeen(feedId: string): Promise<number> {
  return update("status = 'seen' WHERE feed_id = ? AND status = 'unseen'", feedId)
}

export async function markSaved(id: string, bookId: string): Promise<void> {
  await update("status = 'saved', saved_book_id = ? WHERE id = ?", bookId, id)
}

export async function unmarkSaved(id: string, status: FeedItemStatus): Promise<void> {
  await update('status = ?, saved_book_id = NULL WHERE id = ?', status, id)
}

/** Items whose source was deleted from the library become "seen", so that they can be saved again. */
export function unmarkSavedOfDeletedBooks(): Promise<number> {
  return update(`status = 'seen', saved_book_id = NULL WHERE status = 'saved' AND saved_book_id IS NOT NULL
    AND NOT EXISTS (SELECT 1 FROM books WHERE books.id = saved_book_id)`)
}

/** Archives the "unseen" and "seen" items that arrived before the cutoff, and returns how many. */
export async function archiveOlderThan(cutoff: number): Promise<number> {
  // Other statements can run between the slices: after a long absence there are thousands of items.
  const slice = "SELECT rowid FROM feed_items WHERE status IN ('unseen', 'seen') AND fetched_at < ? LIMIT ?"
  let total = 0
  for (;;) {
    const archived = await update(`status = 'archived' WHERE rowid IN (${slice})`, cutoff, ID_BATCH_SIZE)
    total += archived
    if (archived < ID_BATCH_SIZE) return total
  }
}

/** Makes a stored row fit to be shown: decodes its texts and replaces an unknown status. */
export function toFeedItem<Item extends McpFeedItem>(row: Item): Item {
  const { title, summary } = row
  return { ...withKnownStatus(row), title: decodeHtmlEntities(title), summary: summary && decodeHtmlEntities(summary) }
}

async function count(condition: string, ...params: unknown[]): Promise<number> {
  const [row] = await select<{ count: number }>(`SELECT COUNT(*) AS count FROM feed_items WHERE ${condition}`, params)
  return row?.count ?? 0
}

async function update(assignment: string, ...params: unknown[]): Promise<number> {
  return (await execute(`UPDATE feed_items SET ${assignment}`, params)).rowsAffected
}
