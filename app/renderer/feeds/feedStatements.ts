// Builds the statements on feeds and items. Pure, so that their plans can be tested and their times measured.

import type { BatchStatement } from '@quillmere/core/db/connection.ts'
import { likeParam, parseTerms } from '@quillmere/core/tools/searchTerms.ts'
import type { FeedItemStatus, FeedPatch } from './feed.ts'

export const ID_BATCH_SIZE = 500

export const LISTED_ITEM_COLUMNS = `id, feed_id AS feedId, guid, title, link, summary, published_at AS publishedAt,
  fetched_at AS fetchedAt, status, saved_book_id AS savedBookId`
export const ITEM_COLUMNS = `${LISTED_ITEM_COLUMNS}, content_html AS contentHtml`

/** `itemTime`, for the database. */
export const ITEM_TIME = 'MIN(COALESCE(published_at, fetched_at), fetched_at)'

export const FEED_COLUMN_BY_FIELD: Readonly<Record<keyof FeedPatch, string>> = {
  title: 'title',
  url: 'url',
  siteUrl: 'site_url',
  iconDataUrl: 'icon_data_url',
  intervalMin: 'interval_min',
  enabled: 'enabled',
  etag: 'etag',
  lastModified: 'last_modified',
  lastFetchedAt: 'last_fetched_at',
  lastError: 'last_error',
  failCount: 'fail_count',
  folderId: 'folder_id',
}

export interface FeedItemQuery {
  feedId?: string | undefined
  /** An empty list matches nothing. */
  feedIds?: readonly string[] | undefined
  /** An empty list matches every status. */
  statuses?: readonly FeedItemStatus[] | undefined
  /** Bounds on the arrival, both included. */
  since?: number | undefined
  until?: number | undefined
  /** Every term must stand in the title or the summary. */
  query?: string | undefined
  limit?: number | undefined
}

export type FeedItemFilter = Pick<FeedItemQuery, 'feedId' | 'statuses' | 'since' | 'limit'>

/** Newest first, without the content; items of one time stand as they did in their feed. */
export function buildListItemsQuery(filter: FeedItemFilter): BatchStatement {
  // The "+" keeps the engine from taking the index of statuses, after which it would read and sort every item.
  return selectItems(LISTED_ITEM_COLUMNS, filter, `${ITEM_TIME} DESC, rowid`, '+status')
}

/** Last arrived first. */
export function buildSearchItemsQuery(query: FeedItemQuery): BatchStatement {
  return selectItems(ITEM_COLUMNS, query, 'fetched_at DESC')
}

export function buildCountUpdatesQuery(start: number, end: number): BatchStatement {
  const counts = "SUM(status = 'unseen') AS unseen, SUM(fetched_at BETWEEN ? AND ?) AS today"
  return { sql: `SELECT feed_id AS feedId, ${counts} FROM feed_items GROUP BY feed_id`, params: [start, end] }
}

/** Null when the patch sets nothing. */
export function buildUpdateFeedSql(id: string, patch: FeedPatch): BatchStatement | null {
  const changes = Object.entries(patch).filter(
    ([field, value]) => Object.hasOwn(FEED_COLUMN_BY_FIELD, field) && value !== undefined,
  )
  if (changes.length === 0) return null
  const assignments = changes.map(([field]) => `${FEED_COLUMN_BY_FIELD[field as keyof FeedPatch]} = ?`)
  const values = changes.map(([, value]) => (typeof value === 'boolean' ? Number(value) : value))
  return { sql: `UPDATE feeds SET ${assignments.join(', ')} WHERE id = ?`, params: [...values, id] }
}

export function buildUpdateByIdsBatch(
  table: 'feeds' | 'feed_items',
  column: string,
  value: string | number | null,
  ids: readonly string[],
): BatchStatement[] {
  return Array.from({ length: Math.ceil(ids.length / ID_BATCH_SIZE) }, (_, index) => {
    const slice = ids.slice(index * ID_BATCH_SIZE, (index + 1) * ID_BATCH_SIZE)
    return { sql: `UPDATE ${table} SET ${column} = ? WHERE id IN (${places(slice)})`, params: [value, ...slice] }
  })
}

function selectItems(columns: string, wanted: FeedItemQuery, order: string, statusColumn = 'status'): BatchStatement {
  const { feedId, feedIds, statuses, since, until, query = '', limit } = wanted
  const conditions: Array<[sql: string, ...params: Array<string | number>]> = []
  if (feedId) conditions.push(['feed_id = ?', feedId])
  if (feedIds) conditions.push([feedIds.length > 0 ? `feed_id IN (${places(feedIds)})` : '0', ...feedIds])
  if (statuses?.length) conditions.push([`${statusColumn} IN (${places(statuses)})`, ...statuses])
  if (since !== undefined) conditions.push(['fetched_at >= ?', since])
  if (until !== undefined) conditions.push(['fetched_at <= ?', until])
  for (const pattern of parseTerms(query).map(likeParam)) {
    const found = "(lower(title) LIKE ? ESCAPE '\\' OR lower(COALESCE(summary, '')) LIKE ? ESCAPE '\\')"
    conditions.push([found, pattern, pattern])
  }
  const where = conditions.map(([sql]) => sql).join(' AND ') || '1'
  return {
    sql: `SELECT ${columns} FROM feed_items WHERE ${where} ORDER BY ${order} LIMIT ?`,
    params: [...conditions.flatMap(([, ...params]) => params), limit ?? -1],
  }
}

const places = (values: readonly unknown[]) => values.map(() => '?').join(', ')
