// Chooses the feed items for a day's briefing by their fetch times. The windows of the briefings form a chain: each
// starts in the minute after the end of the one before.

import { type DigestEntry, localDate, localMidnight } from './digest.ts'

export const MINUTE_MS = 60_000
/** The length of the first briefing's window. */
export const FIRST_WINDOW_MS = 24 * 60 * MINUTE_MS
/** An item published this long before the window is an old article that arrived with a newly followed feed. */
export const BACKFILL_MS = 48 * 60 * MINUTE_MS

/** A span of fetch times in whole minutes, both ends included. An empty window ends a millisecond before it starts. */
export interface DigestWindow {
  start: number
  end: number
}

/** The fields of a feed item that a window needs. */
export interface WindowItem {
  publishedAt: number | null
  fetchedAt: number
  status: string
}

export interface DigestWindowDeps<Item extends WindowItem> {
  /** Returns the fetch time of the newest item that the user has not deleted. */
  latestFeedItemFetchedAt(): Promise<number | null>
  listFeedItemsFetchedBetween(start: number, end: number): Promise<readonly Item[]>
}

export async function loadDigestWindow<Item extends WindowItem>(
  date: string,
  entries: readonly DigestEntry[],
  deps: DigestWindowDeps<Item>,
  now = Date.now(),
): Promise<{ prev: DigestEntry | null; window: DigestWindow; items: Item[] }> {
  const prev = previousDigest(date, entries)
  const window = resolveDigestWindow(date, prev, await deps.latestFeedItemFetchedAt(), now)
  const fetched = windowIsEmpty(window) ? [] : await deps.listFeedItemsFetchedBetween(window.start, window.end)
  return { prev, window, items: windowItems(fetched, window) }
}

/** Returns the last earlier briefing that has the end of its window in its header. */
export function previousDigest(date: string, entries: readonly DigestEntry[]): DigestEntry | null {
  const earlier = entries.filter((entry) => entry.date < date && entry.meta.windowEnd !== null)
  return earlier.sort((a, b) => a.date.localeCompare(b.date)).at(-1) ?? null
}

export function resolveDigestWindow(
  date: string,
  prev: DigestEntry | null,
  latestFetchedAt: number | null,
  now = Date.now(),
): DigestWindow {
  // A briefing for a past day leaves out items that were fetched after that day.
  const cap = date < localDate(now) ? endOfLocalDay(date) : Number.POSITIVE_INFINITY
  const latest = latestFetchedAt === null ? null : Math.min(latestFetchedAt, cap)
  const previousEnd = prev?.meta.windowEnd ?? null
  const firstStart = latest === null ? now : latest - FIRST_WINDOW_MS
  const start = minuteStart(previousEnd === null ? firstStart : previousEnd + 1)
  return { start, end: latest !== null && latest >= start ? minuteEnd(latest) : start - 1 }
}

export function windowItems<Item extends WindowItem>(items: readonly Item[], window: DigestWindow): Item[] {
  const isInside = ({ fetchedAt }: Item) => window.start <= fetchedAt && fetchedAt <= window.end
  return items.filter((item) => isInside(item) && item.status !== 'ignored' && !isBackfill(item, window))
}

export function isBackfill({ publishedAt }: WindowItem, window: DigestWindow): boolean {
  return publishedAt !== null && publishedAt < window.start - BACKFILL_MS
}

export function windowIsEmpty({ start, end }: DigestWindow): boolean {
  return end < start
}

/** Returns the window in the form of the argument `period`: "YYYY-MM-DD HH:MM..YYYY-MM-DD HH:MM" in local time. */
export function windowPeriod({ start, end }: DigestWindow): string {
  return `${localMinute(start)}..${localMinute(Math.max(start, end))}`
}

/** Returns the time on the user's clock as YYYY-MM-DD HH:MM. */
export function localMinute(ms: number): string {
  return `${localDate(ms)} ${new Date(ms).toTimeString().slice(0, 5)}`
}

export function endOfLocalDay(date: string): number {
  return localMidnight(date, 1) - 1
}

export function minuteStart(ms: number): number {
  return Math.floor(ms / MINUTE_MS) * MINUTE_MS
}

export function minuteEnd(ms: number): number {
  return minuteStart(ms) + MINUTE_MS - 1
}
