// What narrows the stream of items, and what narrows and orders the table of feeds.

import { type TimeFilterValue, timePresetOf } from './timeFilter.ts'

export interface FeedFilters {
  time: TimeFilterValue
  /** "seen" is every status but "unseen". */
  status: 'all' | 'unseen' | 'seen'
  /** Search words. */
  q: string
  /** Null stands for the feeds without a folder. */
  folderIds: ReadonlyArray<string | null>
  feedIds: readonly string[]
}

export type FeedHealth = 'ok' | 'paused' | 'failing'

export interface FeedManageFilters {
  q: string
  folderIds: ReadonlyArray<string | null>
  health: FeedHealth | null
}

export interface FeedManageSort {
  key: 'name' | 'time'
  dir: 'asc' | 'desc'
}

export const defaultFeedFilters: FeedFilters = { time: 'all', status: 'all', q: '', folderIds: [], feedIds: [] }

export const defaultManageFilters: FeedManageFilters = { q: '', folderIds: [], health: null }

export const defaultManageSort: FeedManageSort = { key: 'time', dir: 'desc' }

export function isDefaultFeedFilters({ time, status, q, folderIds, feedIds }: FeedFilters, now = Date.now()): boolean {
  return timePresetOf(time, now) === 'all' && status === 'all' && !q.trim() && folderIds.length + feedIds.length === 0
}

export function isDefaultManageFilters({ q, folderIds, health }: FeedManageFilters): boolean {
  return !q.trim() && folderIds.length === 0 && health === null
}
