// Feeds and their folders in the database; their items are in itemRepo.ts.

import { execute, executeAll, select } from '../db/query.ts'
import { i18n } from '../i18n/index.ts'
import { FAILING_FROM_COUNT, type Feed, type FeedFolder, type FeedPatch, isSvg } from './feed.ts'
import { buildUpdateByIdsBatch, buildUpdateFeedSql, FEED_COLUMN_BY_FIELD } from './feedStatements.ts'
import { decodeHtmlEntities } from './htmlEntities.ts'

const DEFAULT_INTERVAL_MIN = 60
const FEED_COLUMNS = Object.entries({ id: 'id', ...FEED_COLUMN_BY_FIELD, createdAt: 'created_at' })
  .map(([field, column]) => `${column} AS ${field}`)
  .join(', ')

/** The times until which servers asked to be left alone, by feed. After a restart each is asked once more. */
export const feedWaits = new Map<string, number>()

/** The window's storage holds a feed's id here while one of its items is read. A page that froze cannot remove it. */
export const READ_FEED_KEY = 'velto.readFeed'

type FeedRow = Omit<Feed, 'enabled'> & { enabled: number }

export type NewFeed = Pick<Feed, 'title' | 'url'> &
  Pick<FeedPatch, 'siteUrl' | 'iconDataUrl' | 'intervalMin' | 'enabled' | 'folderId'>

/** Returns the feeds in the order in which they were followed, and only those icons that are safe to show. */
export async function listFeeds(): Promise<Feed[]> {
  return (await select<FeedRow>(`SELECT ${FEED_COLUMNS} FROM feeds ORDER BY created_at, rowid`)).map(toFeed)
}

/**
 * Returns the feeds that are neither paused nor told to wait, and were last fetched, successfully or not, at least
 * their interval ago. With `byHand`, a minute is enough, and a failed fetch can be repeated at once.
 */
export async function listDueFeeds(now: number, { byHand = false } = {}): Promise<Feed[]> {
  const rows = await select<FeedRow>(
    `SELECT ${FEED_COLUMNS} FROM feeds
     WHERE enabled = 1 AND (last_fetched_at IS NULL OR last_fetched_at + interval_min * 60000 <= ?1
         OR (?2 AND (last_fetched_at + 60000 <= ?1 OR fail_count > 0)))
     ORDER BY created_at, rowid`,
    [now, Number(byHand)],
  )
  return rows.filter(({ id }) => (feedWaits.get(id) ?? 0) <= now).map(toFeed)
}

/** Fails with the database's error when the address is followed already. */
export async function insertFeed(given: NewFeed): Promise<Feed> {
  const feed: Feed = {
    siteUrl: null,
    iconDataUrl: null,
    intervalMin: DEFAULT_INTERVAL_MIN,
    enabled: true,
    folderId: null,
    ...given,
    id: crypto.randomUUID(),
    createdAt: Date.now(),
    etag: null,
    lastModified: null,
    lastFetchedAt: null,
    lastError: null,
    failCount: 0,
  }
  const { id, title, url, siteUrl, iconDataUrl, intervalMin, enabled, folderId, createdAt } = feed
  await execute(
    `INSERT INTO feeds (id, title, url, site_url, icon_data_url, interval_min, enabled, folder_id, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    [id, title, url, siteUrl, iconDataUrl, intervalMin, Number(enabled), folderId, createdAt],
  )
  return feed
}

export async function updateFeed(id: string, patch: FeedPatch): Promise<void> {
  const update = buildUpdateFeedSql(id, patch)
  if (update) await execute(update.sql, update.params)
}

/** If a feed froze this window's last page, it is shown as failing at once, so that the user can unfollow it. */
export async function recordFrozenFeed(): Promise<void> {
  const feedId = sessionStorage.getItem(READ_FEED_KEY)
  if (feedId === null) return
  await updateFeed(feedId, { lastError: i18n.t('feeds:fetchFailure.froze'), failCount: FAILING_FROM_COUNT })
  sessionStorage.removeItem(READ_FEED_KEY)
}

/** Changes all of the feeds, or none. */
export async function updateFeeds(ids: readonly string[], patch: FeedPatch): Promise<void> {
  const updates = ids.flatMap((id) => buildUpdateFeedSql(id, patch) ?? [])
  if (updates.length > 0) await executeAll(updates)
}

/** Deletes the feed with its items. Sources that were saved from them stay in the library. */
export async function deleteFeed(id: string): Promise<void> {
  await executeAll([
    { sql: 'DELETE FROM feed_items WHERE feed_id = ?', params: [id] },
    { sql: 'DELETE FROM feeds WHERE id = ?', params: [id] },
  ])
}

export function setFeedFolder(id: string, folderId: string | null): Promise<void> {
  return updateFeed(id, { folderId })
}

export async function setFeedsFolder(ids: readonly string[], folderId: string | null): Promise<void> {
  if (ids.length > 0) await executeAll(buildUpdateByIdsBatch('feeds', 'folder_id', folderId, ids))
}

export async function setFeedsEnabled(ids: readonly string[], enabled: boolean): Promise<void> {
  if (ids.length > 0) await executeAll(buildUpdateByIdsBatch('feeds', 'enabled', Number(enabled), ids))
}

export function listFolders(): Promise<FeedFolder[]> {
  return select<FeedFolder>(
    'SELECT id, name, sort_order AS sortOrder, created_at AS createdAt FROM feed_folders ORDER BY sort_order, created_at',
  )
}

export async function insertFolder(name: string): Promise<FeedFolder> {
  const [row] = await select<{ next: number }>('SELECT COALESCE(MAX(sort_order) + 1, 0) AS next FROM feed_folders')
  const folder = { id: crypto.randomUUID(), name, sortOrder: row?.next ?? 0, createdAt: Date.now() }
  await execute('INSERT INTO feed_folders (id, name, sort_order, created_at) VALUES (?, ?, ?, ?)', [
    folder.id,
    folder.name,
    folder.sortOrder,
    folder.createdAt,
  ])
  return folder
}

export async function renameFolder(id: string, name: string): Promise<void> {
  await execute('UPDATE feed_folders SET name = ? WHERE id = ?', [name, id])
}

/** Deletes the folder. Its feeds stay, without a folder. */
export async function deleteFolder(id: string): Promise<void> {
  await executeAll([
    { sql: 'UPDATE feeds SET folder_id = NULL WHERE folder_id = ?', params: [id] },
    { sql: 'DELETE FROM feed_folders WHERE id = ?', params: [id] },
  ])
}

function toFeed(row: FeedRow): Feed {
  const { title, enabled, iconDataUrl } = row
  return {
    ...row,
    title: decodeHtmlEntities(title),
    enabled: enabled === 1,
    iconDataUrl: iconDataUrl && isSvg(iconDataUrl) ? null : iconDataUrl,
  }
}
