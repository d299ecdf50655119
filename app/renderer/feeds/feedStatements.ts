// Builds the statements on feeds and items. Pure, so that their plans can be tested and their times measured.

import type { BatchStatement } from '@quillmere/core/db/connection.ts'
import { buildItemsQuery, FEED_ITEM_COLUMNS, places } from '@quillmere/core/tools/feedQueries.ts'
import type { FeedItemQuery } from '@quillmere/core/tools/records.ts'
import type { FeedPatch } from './feed.ts'

export const ID_BATCH_SIZE = 500

export const LISTED_ITEM_COLUMNS = `${FEED_ITEM_COLUMNS}, guid`

/** The same as `itemTime` in feed.ts, as an SQL expression. */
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

export type FeedItemFilter = Pick<FeedItemQuery, 'feedId' | 'statuses' | 'since' | 'limit'>

/** Selects the newest items first, without their content; items of the same time keep the order of their feed. */
export function buildListItemsQuery(filter: FeedItemFilter): BatchStatement {
  // The "+" keeps the engine from taking the index of statuses, after which it would read and sort every item.
  return buildItemsQuery(LISTED_ITEM_COLUMNS, filter, `${ITEM_TIME} DESC, rowid`, '+status')
}

/** Narrows the items to some feeds, some days, or both. */
export interface ItemChoice {
  /** An empty list means every feed. */
  feedIds: readonly string[]
  /** The item times from `start` to just before `end`. */
  span: { start: number; end: number } | null
}

/** Selects the ids of the newest chosen items. Deleted ones count too: the indexes do not hold the status. */
export function buildChosenItemIdsQuery({ feedIds, span }: ItemChoice, limit: number): BatchStatement {
  const conditions = [
    ...(feedIds.length > 0 ? [`feed_id IN (${places(feedIds)})`] : []),
    ...(span ? [`${ITEM_TIME} >= ? AND ${ITEM_TIME} < ?`] : []),
  ]
  const newest = `SELECT rowid FROM feed_items WHERE ${conditions.join(' AND ') || '1'} ORDER BY ${ITEM_TIME} DESC LIMIT ?`
  return {
    sql: `SELECT id FROM feed_items WHERE rowid IN (${newest})`,
    params: [...feedIds, ...(span ? [span.start, span.end] : []), limit],
  }
}

/** Returns null when the patch sets nothing. */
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
