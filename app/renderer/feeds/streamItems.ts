// Which of the loaded items the stream lists, in which order, and which of its rows are selected.

import { parseTerms } from '@quillmere/core/tools/searchTerms.ts'
import { rowsBetween } from '../widgets/rowsBetween.ts'
import { type Feed, type FeedFolder, itemTime, type ListedFeedItem } from './feed.ts'
import type { ItemChoice } from './feedStatements.ts'
import type { FeedFilters } from './filters.ts'
import { type FeedScope, feedsInScope, scopedFeedIds } from './scope.ts'
import { addLocalDays, resolveTimeFilter, startOfLocalDay, type TimeFilterValue } from './timeFilter.ts'

/** Filters by time, status and the words of the title, but not by the feeds and folders of `filters`. */
export function filterItems(
  items: readonly ListedFeedItem[],
  filters: FeedFilters,
  now = Date.now(),
): ListedFeedItem[] {
  const span = spanOf(filters.time, now)
  const terms = parseTerms(filters.q.toLowerCase())
  return items.filter((item) => {
    if (item.status === 'ignored') return false
    if (filters.status !== 'all' && (filters.status === 'unseen') !== (item.status === 'unseen')) return false
    if (span && (itemTime(item) < span.start || itemTime(item) >= span.end)) return false
    return terms.length === 0 || hasAll(item.title, terms)
  })
}

/** Returns the newest items first. The search also looks into the summary and the feed's title. */
export function streamItems(
  feeds: readonly Feed[],
  items: readonly ListedFeedItem[],
  scope: FeedScope,
  filters: FeedFilters,
  folders: readonly FeedFolder[],
  now = Date.now(),
): ListedFeedItem[] {
  const feedTitles = new Map(shownFeeds({ feeds, folders, scope, filters }).map(({ id, title }) => [id, title]))
  const terms = parseTerms(filters.q.toLowerCase())
  const isFound = ({ feedId, title, summary }: ListedFeedItem) =>
    terms.length === 0 || hasAll(`${feedTitles.get(feedId)}\n${title}\n${summary ?? ''}`, terms)
  return filterItems(items, { ...filters, q: '' }, now)
    .filter((item) => feedTitles.has(item.feedId) && isFound(item))
    .sort((a, b) => itemTime(b) - itemTime(a))
}

/** Returns the items in the order of "previous" and "next". An item keeps its place when opening it marks it seen. */
export function streamNavigationItems(
  feeds: readonly Feed[],
  items: readonly ListedFeedItem[],
  scope: FeedScope,
  filters: FeedFilters,
  folders: readonly FeedFolder[],
  now = Date.now(),
): ListedFeedItem[] {
  return streamItems(feeds, items, scope, { ...filters, status: 'all' }, folders, now)
}

interface StreamState {
  feeds: readonly Feed[]
  folders: readonly FeedFolder[]
  scope: FeedScope
  filters: FeedFilters
}

/** Returns the feeds and days that the stream is narrowed to; null while it shows all of both. */
export function streamChoice(state: StreamState, now = Date.now()): ItemChoice | null {
  const shown = shownFeeds(state)
  const feedIds = shown.length < state.feeds.length ? shown.map(({ id }) => id) : []
  const span = spanOf(state.filters.time, now)
  return shown.length > 0 && (feedIds.length > 0 || span) ? { feedIds, span } : null
}

/** Returns the keys of the days that have items. */
export function itemDaysOf(items: readonly ListedFeedItem[]): Set<number> {
  return new Set(items.filter(({ status }) => status !== 'ignored').map((item) => startOfLocalDay(itemTime(item))))
}

/**
 * Toggles a row. With Shift, selects every row from the anchor to this one and deselects none; without an anchor in the
 * list, Shift has no effect.
 */
export function toggleRowSelection(
  orderedIds: readonly string[],
  selected: ReadonlySet<string>,
  id: string,
  isShiftHeld: boolean,
  anchorId: string | null,
): Set<string> {
  const range = isShiftHeld ? rowsBetween(orderedIds, anchorId, id) : null
  if (range) return new Set([...selected, ...range])
  const toggled = new Set(selected)
  if (!toggled.delete(id)) toggled.add(id)
  return toggled
}

function shownFeeds({ feeds, folders, scope, filters }: StreamState): Feed[] {
  const chosen = new Set(scopedFeedIds(feeds, folders, scope, { ...filters, folderIds: [] }))
  return feedsInScope(feeds, folders, scope).filter(({ id }) => chosen.size === 0 || chosen.has(id))
}

function spanOf(time: TimeFilterValue, now: number): ItemChoice['span'] {
  const days = resolveTimeFilter(time, now)
  return days && { start: days.from, end: addLocalDays(days.to, 1) }
}

function hasAll(text: string, lowerCaseTerms: readonly string[]): boolean {
  const lowerCase = text.toLowerCase()
  return lowerCaseTerms.every((term) => lowerCase.includes(term))
}
