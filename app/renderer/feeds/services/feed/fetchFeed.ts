// Fetches one feed, stores its new items, and records on the feed how that went.

import { inSlices } from '@quillmere/core/timeSlices.ts'
import type { Fetch } from '../../../platform/adapter.ts'
import { platformFetch } from '../../../platform/index.ts'
import type { Feed, FeedItemStatus, ParsedFeedItem } from '../../feed.ts'
import { feedWaits, READ_FEED_KEY, updateFeed } from '../../feedRepo.ts'
import { insertItemsIgnore, readStoredEntries } from '../../itemRepo.ts'
import { resolveFeedUrl } from '../../rsshub.ts'
import { type FeedAnswer, requestText } from './feedRequest.ts'
import { fetchFailureText } from './fetchFailure.ts'
import { guidOf, normalizeFeedItem, publishedTimeOf, type RawFeedEntry } from './normalizeFeedItem.ts'
import { parseFeedAnswer } from './parseFeed.ts'

export const FIRST_FETCH_LIMIT = 30
/** A server that asks for a longer wait may be wrong about it, and the feed would be silent for good. */
const WAIT_MAX_MS = 86_400_000

const DATABASE = { updateFeed, insertItemsIgnore, readStoredEntries }
type FetchRepo = typeof DATABASE

export interface FeedFetchResult {
  outcome: 'updated' | 'notModified' | 'failed'
  /** How many new items were stored. */
  added: number
  error?: string
}

export interface RefreshOptions {
  fetch?: Fetch
  /** The answer to a request that was made just now; the feed is then not requested again. */
  answer?: FeedAnswer | Promise<FeedAnswer> | undefined
  repo?: Partial<FetchRepo>
  now?: () => number
}

/** Resolves with the outcome "failed" when the feed cannot be fetched. Rejects only when that cannot be recorded. */
export async function refreshFeed(feed: Feed, options: RefreshOptions = {}): Promise<FeedFetchResult> {
  const { fetch = platformFetch, now = Date.now } = options
  const repo = { ...DATABASE, ...options.repo }
  const success = () => ({ lastFetchedAt: now(), lastError: null, failCount: 0 })
  feedWaits.delete(feed.id)
  try {
    const answer = await (options.answer ??
      requestText(resolveFeedUrl(feed.url), fetch, {
        ...(feed.etag && { 'If-None-Match': feed.etag }),
        ...(feed.lastModified && { 'If-Modified-Since': feed.lastModified }),
      }))
    const { ok, status, headers } = answer
    if (status === 304) {
      await repo.updateFeed(feed.id, success())
      return { outcome: 'notModified', added: 0 }
    }
    if (!ok) {
      feedWaits.set(feed.id, endOfWait(headers.get('Retry-After'), now()))
      throw new Error(`HTTP ${status}`)
    }
    // A hostile item can freeze the page. Its feed must not do so again right after the next start.
    await repo.updateFeed(feed.id, { lastFetchedAt: now() })
    const { entries } = await parseFeedAnswer(answer)
    const added = await storeNewEntries(feed, entries, repo)
    await repo.updateFeed(feed.id, {
      etag: headers.get('ETag'),
      lastModified: headers.get('Last-Modified'),
      ...success(),
    })
    return { outcome: 'updated', added }
  } catch (failure) {
    const error = fetchFailureText(failure)
    const failCount = feed.failCount + 1
    await repo.updateFeed(feed.id, { lastFetchedAt: now(), lastError: error, failCount })
    return { outcome: 'failed', added: 0, error }
  }
}

/** Returns the time until which the server wants to be left alone. `retryAfter` gives seconds or a date. */
function endOfWait(retryAfter: string | null, now: number): number {
  if (!retryAfter) return now
  const end = /^\s*\d+\s*$/.test(retryAfter) ? now + Number(retryAfter) * 1000 : Date.parse(retryAfter)
  return end > now ? Math.min(end, now + WAIT_MAX_MS) : now
}

/** Returns the newest entries; undated ones count as the oldest. */
export function limitFirstFetch(entries: readonly RawFeedEntry[]): readonly RawFeedEntry[] {
  if (entries.length <= FIRST_FETCH_LIMIT) return entries
  return entries
    .map((entry) => ({ entry, time: publishedTimeOf(entry) ?? 0 }))
    .sort((a, b) => b.time - a.time)
    .slice(0, FIRST_FETCH_LIMIT)
    .map(({ entry }) => entry)
}

function readMarked({ id }: Feed, entry: RawFeedEntry): ParsedFeedItem {
  sessionStorage.setItem(READ_FEED_KEY, id)
  try {
    return normalizeFeedItem(entry)
  } finally {
    sessionStorage.removeItem(READ_FEED_KEY)
  }
}

/** Old articles never arrive as new: neither those of the first fetch, nor later those that its limit left out. */
async function storeNewEntries(feed: Feed, entries: readonly RawFeedEntry[], repo: FetchRepo): Promise<number> {
  const isFirstFetch = feed.lastFetchedAt === null
  const { guids, oldestPublishedAt } = await repo.readStoredEntries(feed.id)
  const leftOutUntil = guids.size >= FIRST_FETCH_LIMIT ? oldestPublishedAt : null
  const wasLeftOut = (time: number | null) => time !== null && leftOutUntil !== null && time <= leftOutUntil

  const items: Array<ParsedFeedItem & { status: FeedItemStatus }> = []
  await inSlices(isFirstFetch ? limitFirstFetch(entries) : entries, (entry) => {
    if (guids.has(guidOf(entry))) return
    const item = readMarked(feed, entry)
    guids.add(item.guid)
    items.push({ ...item, status: isFirstFetch || wasLeftOut(item.publishedAt) ? 'seen' : 'unseen' })
  })
  return repo.insertItemsIgnore(feed.id, items)
}
