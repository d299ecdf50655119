// Which feeds a screen is about: all of them, one folder's, or a chosen few.

import type { Feed, FeedFolder, FeedItem } from './feed.ts'

/** A folder of null holds the feeds that are filed nowhere. */
export type FeedScope = { kind: 'all' } | { kind: 'folder'; folderId: string | null }

export interface FeedFilters {
  /** Search words. */
  q: string
  folderIds: ReadonlyArray<string | null>
  feedIds: readonly string[]
}

export const ALL_FEEDS: FeedScope = { kind: 'all' }

export const defaultFeedFilters: FeedFilters = { q: '', folderIds: [], feedIds: [] }

/** A feed whose folder was deleted elsewhere counts as filed nowhere. */
export function effectiveFolderId(feed: Feed, folders: readonly FeedFolder[]): string | null {
  return folders.some(({ id }) => id === feed.folderId) ? feed.folderId : null
}

/** `folderIds` narrows the scope of all feeds; none means every feed. */
export function feedsInScope(
  feeds: readonly Feed[],
  folders: readonly FeedFolder[],
  scope: FeedScope,
  folderIds: ReadonlyArray<string | null> = [],
): Feed[] {
  const wanted = scope.kind === 'folder' ? [scope.folderId] : folderIds
  return feeds.filter((feed) => wanted.length === 0 || wanted.includes(effectiveFolderId(feed, folders)))
}

/** The folder whose feeds are exactly the chosen ones, null for the unfiled; undefined when there is none. */
export function folderOfFeedSelection(
  feedIds: readonly string[],
  feeds: readonly Feed[],
  folders: readonly FeedFolder[],
): string | null | undefined {
  const first = feeds.find(({ id }) => feedIds.includes(id))
  if (!first) return undefined
  const folderId = effectiveFolderId(first, folders)
  const filed = feedsInScope(feeds, folders, { kind: 'folder', folderId })
  return filed.length === feedIds.length && filed.every(({ id }) => feedIds.includes(id)) ? folderId : undefined
}

export function unseenFeedIds(items: readonly FeedItem[]): Set<string> {
  return new Set(items.filter(({ status }) => status === 'unseen').map(({ feedId }) => feedId))
}

/** Shows only one feed, and moves to its folder when the scope is another one. */
export function focusFeedState(
  scope: FeedScope,
  filters: FeedFilters,
  feedId: string,
  feeds: readonly Feed[],
  folders: readonly FeedFolder[],
): { scope: FeedScope; filters: FeedFilters } {
  const feed = feeds.find(({ id }) => id === feedId)
  if (!feed) return { scope, filters: { ...filters, feedIds: [feedId] } }
  const folderId = effectiveFolderId(feed, folders)
  if (scope.kind === 'folder' && scope.folderId !== folderId) {
    return { scope: { kind: 'folder', folderId }, filters: { ...filters, q: '', folderIds: [], feedIds: [feedId] } }
  }
  const keepsFolders = scope.kind === 'folder' || filters.folderIds.includes(folderId)
  return { scope, filters: { ...filters, folderIds: keepsFolders ? filters.folderIds : [], feedIds: [feedId] } }
}
