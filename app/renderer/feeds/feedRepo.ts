// Feeds, folders and items in the database.

import { execute, executeAll, select } from '../db/query.ts'
import type { Feed, FeedFolder, FeedItem } from './feed.ts'

/** The newest items that are kept in memory. */
const ITEM_LIMIT = 3000
const ITEM_COLUMNS =
  'id, feed_id AS feedId, title, summary, status, published_at AS publishedAt, fetched_at AS fetchedAt'

export function listFeeds(): Promise<Feed[]> {
  return select<Feed>('SELECT id, title, folder_id AS folderId FROM feeds ORDER BY created_at')
}

export function listFolders(): Promise<FeedFolder[]> {
  return select<FeedFolder>(
    'SELECT id, name, sort_order AS sortOrder FROM feed_folders ORDER BY sort_order, created_at',
  )
}

export function listItems(): Promise<FeedItem[]> {
  return select<FeedItem>(
    `SELECT ${ITEM_COLUMNS} FROM feed_items WHERE status <> 'ignored'
     ORDER BY COALESCE(published_at, fetched_at) DESC LIMIT ?`,
    [ITEM_LIMIT],
  )
}

/** Deleted items too. */
export async function findItemsByIdPrefix(prefix: string): Promise<FeedItem[]> {
  if (!prefix) return []
  // A range, since LIKE would not use the index and would take "%" and "_" for wildcards.
  return select<FeedItem>(`SELECT ${ITEM_COLUMNS} FROM feed_items WHERE id >= ? AND id < ?`, [
    prefix,
    `${prefix}\u{10ffff}`,
  ])
}

export async function countUnseenSince(since: number): Promise<number> {
  const [row] = await select<{ count: number }>(
    "SELECT COUNT(*) AS count FROM feed_items WHERE status = 'unseen' AND fetched_at >= ?",
    [since],
  )
  return row?.count ?? 0
}

export async function insertFolder(name: string): Promise<FeedFolder> {
  const [row] = await select<{ next: number }>('SELECT COALESCE(MAX(sort_order) + 1, 0) AS next FROM feed_folders')
  const folder = { id: crypto.randomUUID(), name, sortOrder: row?.next ?? 0 }
  await execute('INSERT INTO feed_folders (id, name, sort_order, created_at) VALUES (?, ?, ?, ?)', [
    folder.id,
    folder.name,
    folder.sortOrder,
    Date.now(),
  ])
  return folder
}

export async function renameFolder(id: string, name: string): Promise<void> {
  await execute('UPDATE feed_folders SET name = ? WHERE id = ?', [name, id])
}

/** Its feeds stay, without a folder. */
export async function deleteFolder(id: string): Promise<void> {
  await executeAll([
    { sql: 'UPDATE feeds SET folder_id = NULL WHERE folder_id = ?', params: [id] },
    { sql: 'DELETE FROM feed_folders WHERE id = ?', params: [id] },
  ])
}

export async function markFeedSeen(feedId: string): Promise<void> {
  await execute("UPDATE feed_items SET status = 'seen' WHERE feed_id = ? AND status = 'unseen'", [feedId])
}
