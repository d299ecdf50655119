// Loading the store, and keeping it in step with the fetches of feeds.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { i18n } from '../../i18n/index.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import type { Feed } from '../feed.ts'
import { listDueFeeds } from '../feedRepo.ts'
import { archiveOlderThan, createItemIndexes, unmarkSavedOfDeletedBooks } from '../itemRepo.ts'
import { createRefreshScheduler, type RefreshScheduler } from '../services/feed/scheduler.ts'
import { type Inbox, logLoadFailure, pendingUnsubscribes } from './inboxLists.ts'
import type { LoadMethods } from './inboxState.ts'

/** The items of a pass appear this often, not after each of hundreds of feeds. */
const GATHER_MS = 1000

export interface Refreshing {
  methods: LoadMethods
  /** Fetches the feed unless it waits to be unsubscribed. The loaded feed follows at once, its items soon. */
  refreshFeedInStore(feed: Feed): Promise<void>
  /** A pass over the feeds that are due, once the scheduler has started. */
  runPass(): Promise<void>
}

export function refreshing(inbox: Inbox): Refreshing {
  const { get, set, feeds, folders, items, countUnseen } = inbox
  let scheduler: RefreshScheduler | null = null
  let gathering: ReturnType<typeof setTimeout> | undefined
  let hasPassAddedItems = false
  let busyCount = 0

  async function showArrived(): Promise<void> {
    clearTimeout(gathering)
    gathering = undefined
    await Promise.all([items.load(), countUnseen()])
  }

  async function refreshFeedInStore(feed: Feed): Promise<void> {
    if (pendingUnsubscribes.has(feed.id)) return
    const { refreshFeed } = await import('../services/feed/fetchFeed.ts')
    const { added } = await refreshFeed(feed, { repo: { updateFeed: get().updateFeed } })
    set({ lastFetchedAt: Date.now() })
    if (added === 0) return
    hasPassAddedItems = true
    gathering ??= setTimeout(() => showArrived().catch(logLoadFailure), GATHER_MS)
  }

  /** The count is taken anew in any case, since a day may have ended. */
  function afterPass(archivedCount: number): Promise<void> {
    const hasChanged = hasPassAddedItems || archivedCount > 0
    hasPassAddedItems = false
    return hasChanged ? showArrived() : countUnseen()
  }

  async function whileLoading(work: () => Promise<unknown>): Promise<void> {
    busyCount++
    set({ loading: true })
    try {
      await work()
    } finally {
      set({ loading: --busyCount > 0 })
    }
  }

  async function followDeletedBooks(): Promise<void> {
    if ((await unmarkSavedOfDeletedBooks()) > 0) await items.load()
  }

  useBookStore.subscribe((now, before) => {
    if (now.books.length < before.books.length) followDeletedBooks().catch(logLoadFailure)
  })

  const methods: LoadMethods = {
    async init() {
      await whileLoading(() =>
        Promise.all([feeds.load(), folders.load(), countUnseen(), createItemIndexes().then(items.load)]),
      )
      if (scheduler) return
      scheduler = createRefreshScheduler({ listDueFeeds, archiveOlderThan }, refreshFeedInStore, afterPass)
      scheduler.start()
      await followDeletedBooks()
    },
    loadFeeds: feeds.load,
    loadFolders: folders.load,
    loadItems: items.load,
    refreshUnseenToday: countUnseen,
    async refreshNow() {
      if (scheduler) await whileLoading(scheduler.runOnce)
    },
    async retryFeed(feedId) {
      const loadedFeed = () => get().feeds.find(({ id }) => id === feedId)
      const before = loadedFeed()
      if (!before) return { ok: false, error: i18n.t('feeds:errors.feedGone') }
      const thrown = await refreshFeedInStore(before).catch(messageOf)
      await inbox.reload()
      const after = loadedFeed()
      if (thrown === undefined && after?.failCount === 0 && !after.lastError) return { ok: true }
      return { ok: false, error: thrown || after?.lastError || i18n.t('feeds:errors.fetchFailed') }
    },
  }

  return { methods, refreshFeedInStore, runPass: async () => scheduler?.runOnce() }
}
