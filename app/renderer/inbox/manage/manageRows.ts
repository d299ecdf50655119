// The rows of the table of feeds: which feeds it lists, what it says of each, and in which order.

import { parseTerms } from '@quillmere/core/tools/searchTerms.ts'
import { FAILING_FROM_COUNT, type Feed, type FeedFolder, itemTime, type ListedFeedItem } from '../../feeds/feed.ts'
import type { FeedHealth, FeedManageFilters, FeedManageSort } from '../../feeds/filters.ts'
import { effectiveFolderId, type FeedScope, feedsInScope, unseenFeedIds } from '../../feeds/scope.ts'

const byName = new Intl.Collator('zh-Hans-CN')

export interface FeedManageRow {
  feed: Feed
  /** Null also when the feed's folder was deleted. */
  folderId: string | null
  /** The time of its newest item, which is always loaded. */
  latestAt: number | null
  hasUnseen: boolean
  health: FeedHealth
}

export function manageFeedRows(
  feeds: readonly Feed[],
  items: readonly ListedFeedItem[],
  scope: FeedScope,
  filters: FeedManageFilters,
  sort: FeedManageSort,
  folders: readonly FeedFolder[],
): FeedManageRow[] {
  const latest = latestItemTimes(items)
  const unseen = unseenFeedIds(items)
  const terms = parseTerms(filters.q.toLowerCase())
  return feedsInScope(feeds, folders, scope, filters.folderIds)
    .filter(({ title }) => terms.every((term) => title.toLowerCase().includes(term)))
    .map((feed) => {
      const latestAt = latest.get(feed.id) ?? null
      return {
        feed,
        folderId: effectiveFolderId(feed, folders),
        latestAt,
        hasUnseen: unseen.has(feed.id),
        health: feedHealth(feed, latestAt !== null),
      }
    })
    .filter(({ health }) => filters.health === null || health === filters.health)
    .sort((a, b) => compareRows(a, b, sort))
}

/** Returns the order after a click on a column's head: first names from A or the newest feeds, then the reverse. */
export function nextManageSort(current: FeedManageSort, key: FeedManageSort['key']): FeedManageSort {
  if (current.key !== key) return { key, dir: key === 'name' ? 'asc' : 'desc' }
  return { key, dir: current.dir === 'asc' ? 'desc' : 'asc' }
}

/** A feed without items counts as failing at once. */
function feedHealth({ enabled, failCount }: Feed, hasItems: boolean): FeedHealth {
  if (!enabled) return 'paused'
  return failCount >= (hasItems ? FAILING_FROM_COUNT : 1) ? 'failing' : 'ok'
}

function latestItemTimes(items: readonly ListedFeedItem[]): Map<string, number> {
  const latest = new Map<string, number>()
  for (const item of items) {
    if (item.status !== 'ignored')
      latest.set(item.feedId, Math.max(itemTime(item), latest.get(item.feedId) ?? -Infinity))
  }
  return latest
}

/** Feeds without items stand last in both directions. */
function compareRows(a: FeedManageRow, b: FeedManageRow, { key, dir }: FeedManageSort): number {
  const factor = dir === 'asc' ? 1 : -1
  if (key === 'name') return byName.compare(a.feed.title, b.feed.title) * factor
  if (a.latestAt === null || b.latestAt === null) return Number(a.latestAt === null) - Number(b.latestAt === null)
  return (a.latestAt - b.latestAt) * factor
}
