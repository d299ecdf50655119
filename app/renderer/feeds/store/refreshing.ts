// Loading the store, and keeping it in step with the fetches of feeds.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { i18n } from '../../i18n/index.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import type { Feed, FeedPatch } from '../feed.ts'
import { listDueFeeds, recordFrozenFeed, updateFeed } from '../feedRepo.ts'
import { archiveOlderThan, createItemIndexes, unmarkSavedOfDeletedBooks } from '../itemRepo.ts'
import type { RefreshOptions } from '../services/feed/fetchFeed.ts'
import { createRefreshScheduler, type RefreshScheduler } from '../services/feed/scheduler.ts'
import { type Inbox, logLoadFailure, pendingUnsubscribes } from './inboxLists.ts'
import type { LoadMethods } from './inboxState.ts'

/**
 * While all feeds are fetched, the list shows the first new items after this time, and later ones less often: each
 * update loads thousands of items and moves the list.
 */
const FIRST_GATHER_MS = 1000
const LATER_GATHER_MS = 4000

export interface Refreshing {
  methods: LoadMethods
  /** Fetches one feed, unless its answer is given, and shows what that brought. */
  fetchAndShow(feed: Feed, answer?: RefreshOptions['answer']): Promise<void>
}

export function refreshing(inbox: Inbox): Refreshing {
  const { get, set, feeds, folders, items, countUnseen } = inbox
  let scheduler: RefreshScheduler | null = null
  let busyCount = 0
  /** How many items were added, and how many fetches have failed, since the start. */
  let fetched = { added: 0, failed: 0 }
  /** What fetches have stored and the lists do not show yet. */
  let gathered = { patches: new Map<string, FeedPatch>(), haveItemsChanged: false }
  let gathering: ReturnType<typeof setTimeout> | undefined
  let gatherMs = FIRST_GATHER_MS
  /** Loads take turns, so that a pass ends only when all its items are shown. */
  const afterEarlierLoads = serialQueue()

  /** Counts the unseen items in any case, since a day may have ended. */
  async function showGathered(): Promise<void> {
    const { patches, haveItemsChanged } = gathered
    gathered = { patches: new Map(), haveItemsChanged: false }
    clearTimeout(gathering)
    gathering = undefined
    if (patches.size > 0)
      feeds.change((rows) => rows.map((feed) => (patches.has(feed.id) ? { ...feed, ...patches.get(feed.id) } : feed)))
    await afterEarlierLoads(() => Promise.all([haveItemsChanged && items.load(), countUnseen()]))
  }

  async function recordOutcome(feedId: string, patch: FeedPatch): Promise<void> {
    await updateFeed(feedId, patch)
    gathered.patches.set(feedId, { ...gathered.patches.get(feedId), ...patch })
  }

  async function refreshFeedInStore(feed: Feed, answer?: RefreshOptions['answer']): Promise<void> {
    if (pendingUnsubscribes.has(feed.id)) return
    const { refreshFeed } = await import('../services/feed/fetchFeed.ts')
    const { added, outcome } = await refreshFeed(feed, { answer, repo: { updateFeed: recordOutcome } })
    fetched = { added: fetched.added + added, failed: fetched.failed + Number(outcome === 'failed') }
    set({ lastFetchedAt: Date.now() })
    gathered.haveItemsChanged ||= added > 0
    gathering ??= setTimeout(() => {
      gatherMs = LATER_GATHER_MS
      showGathered().catch(logLoadFailure)
    }, gatherMs)
  }

  async function fetchAndShow(feed: Feed, answer?: RefreshOptions['answer']): Promise<void> {
    await refreshFeedInStore(feed, answer)
    await showGathered()
  }

  function afterPass(archivedCount: number): Promise<void> {
    gatherMs = FIRST_GATHER_MS
    gathered.haveItemsChanged ||= archivedCount > 0
    return showGathered()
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
      await recordFrozenFeed().catch(logLoadFailure)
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
    async refreshNow(options) {
      const { runOnce } = scheduler ?? {}
      const before = fetched
      if (runOnce) await whileLoading(() => runOnce(options))
      return { added: fetched.added - before.added, failed: fetched.failed - before.failed }
    },
    async retryFeed(feedId) {
      const loadedFeed = () => get().feeds.find(({ id }) => id === feedId)
      const before = loadedFeed()
      if (!before) return { ok: false, error: i18n.t('feeds:errors.feedGone') }
      const thrown = await fetchAndShow(before).catch(messageOf)
      const after = loadedFeed()
      if (thrown === undefined && after?.failCount === 0 && !after.lastError) return { ok: true }
      return { ok: false, error: thrown || after?.lastError || i18n.t('feeds:errors.fetchFailed') }
    },
  }

  return { methods, fetchAndShow }
}
