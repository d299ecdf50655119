// The queries on the feed tables, shared by the application and the assistant's process. Lists leave out the content of
// items, which is a thousand times larger than the rest, and is stored before the times and the status.

import type { BatchStatement, DbConnection } from '../db/connection.ts'
import {
  FEED_ITEM_STATUSES,
  type FeedItemQuery,
  type FeedUpdateCount,
  type McpFeed,
  type McpFeedFolder,
  type McpFeedItem,
} from './records.ts'
import { parseTerms, termCondition } from './searchTerms.ts'
import type { FeedReadingDeps } from './toolDeps.ts'

export const FEED_COLUMNS = `id, title, url, site_url AS siteUrl, interval_min AS intervalMin, enabled,
  last_fetched_at AS lastFetchedAt, last_error AS lastError, fail_count AS failCount, folder_id AS folderId`

export const FEED_ITEM_COLUMNS = `id, feed_id AS feedId, title, link, summary, published_at AS publishedAt,
  fetched_at AS fetchedAt, status, saved_book_id AS savedBookId`

/** Returns titles and summaries as stored, which may include character references such as "&amp;". */
export function feedQueries(db: Pick<DbConnection, 'select' | 'execute'>): FeedReadingDeps {
  async function items({ sql, params }: BatchStatement): Promise<McpFeedItem[]> {
    return (await db.select<McpFeedItem>(sql, params)).map(withKnownStatus)
  }
  const itemsWhere = (condition: string, ...params: Array<string | number>) =>
    items({ sql: `SELECT ${FEED_ITEM_COLUMNS} FROM feed_items WHERE ${condition}`, params })

  return {
    async listFeeds() {
      const sql = `SELECT ${FEED_COLUMNS} FROM feeds ORDER BY created_at, rowid`
      const rows = await db.select<Omit<McpFeed, 'enabled'> & { enabled: number }>(sql)
      return rows.map((row) => ({ ...row, enabled: row.enabled === 1 }))
    },

    listFeedFolders: () =>
      db.select<McpFeedFolder>(
        'SELECT id, name, sort_order AS position FROM feed_folders ORDER BY sort_order, created_at',
      ),

    listFeedItems: (query) => items(buildSearchItemsQuery(query)),

    listFeedItemsFetchedBetween: (start, end) =>
      itemsWhere('fetched_at BETWEEN ? AND ? ORDER BY fetched_at', start, end),

    // The prefix becomes a range of ids, since LIKE would not use the index and would read "%" and "_" as wildcards.
    findFeedItemsByIdPrefix: async (prefix) =>
      prefix ? itemsWhere('id >= ? AND id < ?', prefix, `${prefix}\u{10ffff}`) : [],

    async getFeedItemContent(itemId) {
      const [row] = await db.select('SELECT content_html FROM feed_items WHERE id = ?', [itemId])
      return row?.content_html || null
    },

    countFeedUpdates(start, end) {
      const { sql, params } = buildCountUpdatesQuery(start, end)
      return db.select<FeedUpdateCount>(sql, params)
    },

    async countFeedItems(feedId) {
      const sql = 'SELECT COUNT(*) AS total, COUNT(saved_book_id) AS saved FROM feed_items WHERE feed_id = ?'
      const [row] = await db.select(sql, [feedId])
      return { total: row?.total ?? 0, saved: row?.saved ?? 0 }
    },

    async latestFeedItemFetchedAt() {
      const sql = "SELECT fetched_at FROM feed_items WHERE status <> 'ignored' ORDER BY fetched_at DESC LIMIT 1"
      return (await db.select(sql))[0]?.fetched_at ?? null
    },

    async setFeedItemStatus(itemId, status) {
      await db.execute('UPDATE feed_items SET status = ? WHERE id = ?', [status, itemId])
    },

    async updateFeedItemContent(itemId, contentHtml) {
      await db.execute('UPDATE feed_items SET content_html = ? WHERE id = ?', [contentHtml, itemId])
    },
  }
}

/** The last fetched items come first. Items of the same fetch keep the order of their feed. */
export function buildSearchItemsQuery(query: FeedItemQuery): BatchStatement {
  return buildItemsQuery(FEED_ITEM_COLUMNS, query, 'fetched_at DESC, rowid')
}

export function buildCountUpdatesQuery(start: number, end: number): BatchStatement {
  const counts = "SUM(status = 'unseen') AS unseen, SUM(fetched_at BETWEEN ? AND ?) AS today"
  return { sql: `SELECT feed_id AS feedId, ${counts} FROM feed_items GROUP BY feed_id`, params: [start, end] }
}

export function buildItemsQuery(
  columns: string,
  { feedId, feedIds, statuses, since, until, query = '', limit }: FeedItemQuery,
  order: string,
  statusColumn = 'status',
): BatchStatement {
  const conditions: Array<[sql: string, ...params: Array<string | number>]> = []
  if (feedId) conditions.push(['feed_id = ?', feedId])
  if (feedIds) conditions.push([feedIds.length > 0 ? `feed_id IN (${places(feedIds)})` : '0', ...feedIds])
  // The search terms come before the status, which the engine can read only after the large content.
  for (const { test, pattern } of parseTerms(query).map(termCondition))
    conditions.push([`(title ${test} OR summary ${test})`, pattern, pattern])
  if (statuses?.length) conditions.push([`${statusColumn} IN (${places(statuses)})`, ...statuses])
  if (since !== undefined) conditions.push(['fetched_at >= ?', since])
  if (until !== undefined) conditions.push(['fetched_at <= ?', until])
  const where = conditions.map(([sql]) => sql).join(' AND ') || '1'
  return {
    sql: `SELECT ${columns} FROM feed_items WHERE ${where} ORDER BY ${order} LIMIT ?`,
    params: [...conditions.flatMap(([, ...params]) => params), limit ?? -1],
  }
}

/** Replaces an unknown status by "unseen", since other programs may also write this table. */
export function withKnownStatus<Item extends McpFeedItem>(item: Item): Item {
  return FEED_ITEM_STATUSES.includes(item.status) ? item : { ...item, status: 'unseen' }
}

export const places = (values: readonly unknown[]): string => values.map(() => '?').join(', ')
