// Which feeds a screen is about: all of them, one folder's, or a chosen few.

import { i18n } from '../i18n/index.ts'
import type { Feed, FeedFolder, ListedFeedItem } from './feed.ts'
import type { FeedFilters } from './filters.ts'

/** The folder null holds the feeds without a folder. */
export type FeedScope = { kind: 'all' } | { kind: 'folder'; folderId: string | null }

export interface FeedGroup {
  folderId: string | null
  name: string
  feeds: Feed[]
}

export const ALL_FEEDS: FeedScope = { kind: 'all' }

/** Returns null for a feed without a folder, and for one whose folder no longer exists. */
export function effectiveFolderId(feed: Feed, folders: readonly FeedFolder[]): string | null {
  return folders.some(({ id }) => id === feed.folderId) ? feed.folderId : null
}

/** `folderIds` narrows the scope "all feeds"; an empty list does not. */
export function feedsInScope(
  feeds: readonly Feed[],
  folders: readonly FeedFolder[],
  scope: FeedScope,
  folderIds: ReadonlyArray<string | null> = [],
): Feed[] {
  const wanted = scope.kind === 'folder' ? [scope.folderId] : folderIds
  return feeds.filter((feed) => wanted.length === 0 || wanted.includes(effectiveFolderId(feed, folders)))
}

/** Returns the ids of the filter's feeds that lie in the scope. */
export function scopedFeedIds(
  feeds: readonly Feed[],
  folders: readonly FeedFolder[],
  scope: FeedScope,
  filters: FeedFilters,
): string[] {
  const inScope = new Set(feedsInScope(feeds, folders, scope, filters.folderIds).map(({ id }) => id))
  return filters.feedIds.filter((id) => inScope.has(id))
}

/** Removes the feeds outside the scope; returns the same object when there are none. */
export function effectiveFeedFilters(
  feeds: readonly Feed[],
  folders: readonly FeedFolder[],
  scope: FeedScope,
  filters: FeedFilters,
): FeedFilters {
  const feedIds = scopedFeedIds(feeds, folders, scope, filters)
  return feedIds.length === filters.feedIds.length ? filters : { ...filters, feedIds }
}

/** Returns the scope's feeds folder by folder, the unfiled ones last. No group is empty. */
export function feedGroupsOf(
  feeds: readonly Feed[],
  folders: readonly FeedFolder[],
  scope: FeedScope,
  folderIds: ReadonlyArray<string | null> = [],
): FeedGroup[] {
  const filed = Map.groupBy(feedsInScope(feeds, folders, scope, folderIds), (feed) => effectiveFolderId(feed, folders))
  return [...folders, { id: null, name: i18n.t('feeds:unfiled') }]
    .map(({ id, name }) => ({ folderId: id, name, feeds: filed.get(id) ?? [] }))
    .filter((group) => group.feeds.length > 0)
}

/** Returns the folder whose feeds are exactly the chosen ones, null for the unfiled; undefined when there is none. */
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

export function unseenFeedIds(items: readonly ListedFeedItem[]): Set<string> {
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
