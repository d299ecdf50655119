// The store's three lists and what all its methods share.

import { singleFlight } from '@quillmere/core/singleFlight.ts'
import type { Feed, FeedFolder, FeedItemStatus, ListedFeedItem } from '../feed.ts'
import { listFeeds, listFolders } from '../feedRepo.ts'
import { countUnseenSince, listChosenItemIds, listItems, listItemsById, listLatestItemIds } from '../itemRepo.ts'
import { streamChoice } from '../streamItems.ts'
import { startOfLocalDay } from '../timeFilter.ts'
import type { GetInbox, SetInbox } from './inboxState.ts'
import { type LoadedList, loadedList } from './loadedList.ts'

export const INBOX_ITEM_LIMIT = 3000
export const INBOX_STATUSES: readonly FeedItemStatus[] = ['unseen', 'seen', 'saved', 'archived']

export interface UnsubscribeBatch {
  /** True once the unsubscribing was undone, or once its feeds are being deleted. */
  settled: boolean
}

/** The feeds that are hidden but still in the database, by their ids. */
export const pendingUnsubscribes = new Map<string, { url: string; batch: UnsubscribeBatch }>()

/** The items opened in this run. A page may cite one that is far older than the newest. */
export const keptItemIds = new Set<string>()

export interface Inbox {
  get: GetInbox
  set: SetInbox
  feeds: LoadedList<Feed>
  folders: LoadedList<FeedFolder>
  items: LoadedList<ListedFeedItem>
  countUnseen(): Promise<void>
  /** Loads the feeds, the items and the count of unseen items. */
  reload(): Promise<void>
}

export function createInbox(set: SetInbox, get: GetInbox): Inbox {
  const feeds = loadedList(
    async () => (await listFeeds()).filter(({ id }) => !pendingUnsubscribes.has(id)),
    () => get().feeds,
    (feeds) => set({ feeds }),
  )
  const folders = loadedList(
    listFolders,
    () => get().folders,
    (folders) => set({ folders }),
  )
  const items = loadedList(
    () => readItems(get),
    () => get().items,
    (items) => set({ items }),
  )
  const countUnseen = singleFlight(async () => {
    set({ unseenTodayCount: await countUnseenSince(startOfLocalDay(Date.now())) })
  })
  async function reload(): Promise<void> {
    await feeds.load()
    await items.load()
    await countUnseen()
  }
  return { get, set, feeds, folders, items, countUnseen, reload }
}

async function readItems(get: GetInbox): Promise<ListedFeedItem[]> {
  const newest = await listItems({ statuses: INBOX_STATUSES, limit: INBOX_ITEM_LIMIT })
  // A quiet feed among busy ones, or a day some weeks ago, has none of its items among the newest.
  const choice = newest.length === INBOX_ITEM_LIMIT && streamChoice(get())
  const chosenIds = choice ? await listChosenItemIds(choice, INBOX_ITEM_LIMIT) : []
  // A quiet feed would also seem never to have published if its latest item were missing.
  const wanted = new Set([...keptItemIds, ...chosenIds, ...(await listLatestItemIds())])
  const older = await listItemsById([...wanted.difference(new Set(newest.map(({ id }) => id)))])
  return [...newest, ...older].filter(({ feedId, status }) => status !== 'ignored' && !pendingUnsubscribes.has(feedId))
}

export function logLoadFailure(error: unknown): void {
  console.error('[inbox] failed to load feeds:', error)
}
