// Feeds and their items, for the tools. Reads go to the database, since the store holds only the newest items; changes
// go through the store.

import { feedQueries } from '@quillmere/core/tools/feedQueries.ts'
import type { McpFeed, McpFeedItem } from '@quillmere/core/tools/records.ts'
import type { FeedKeepingDeps, FeedReadingDeps } from '@quillmere/core/tools/toolDeps.ts'
import { execute, select } from '../../db/query.ts'
import { listDueFeeds } from '../../feeds/feedRepo.ts'
import { decodeHtmlEntities } from '../../feeds/htmlEntities.ts'
import { toFeedItem } from '../../feeds/itemRepo.ts'
import { logLoadFailure, pendingUnsubscribes } from '../../feeds/store/inboxLists.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'

const stored = feedQueries({ select, execute })
const inbox = useInboxStore.getState

export const feedReadingDeps: FeedReadingDeps = {
  ...stored,
  async listFeeds() {
    // A feed that the user has just given up stays in the database for as long as that can be undone.
    const followed = (await stored.listFeeds()).filter(({ id }) => !pendingUnsubscribes.has(id))
    return followed.map((feed) => ({ ...feed, title: decodeHtmlEntities(feed.title) }))
  },
  listFeedItems: (query) => asShown(stored.listFeedItems(query)),
  listFeedItemsFetchedBetween: (start, end) => asShown(stored.listFeedItemsFetchedBetween(start, end)),
  findFeedItemsByIdPrefix: (prefix) => asShown(stored.findFeedItemsByIdPrefix(prefix)),
  async setFeedItemStatus(itemId, status) {
    if (inbox().items.some(({ id }) => id === itemId))
      return inbox()
        .setItemsStatus([itemId], status, rethrow)
        .then(() => {})
    await stored.setFeedItemStatus(itemId, status)
    // The call does not wait for the store, which first loads its thousands of items.
    Promise.all([inbox().refreshUnseenToday(), inbox().loadItems()]).catch(logLoadFailure)
  },
}

export const feedKeepingDeps: FeedKeepingDeps = {
  async refreshDueFeeds(waitMs) {
    const waiting = Promise.withResolvers<boolean>()
    const timer = setTimeout(() => waiting.resolve(false), waitMs)
    const before = await feedReadingDeps.listFeeds()
    const due = new Set((await listDueFeeds(Date.now())).map(({ id }) => id))
    const refreshing = inbox().refreshNow()
    const isDone = await Promise.race([refreshing.then(() => true), waiting.promise]).finally(() => clearTimeout(timer))
    return isDone && haveSomeSucceeded(before, due, await feedReadingDeps.listFeeds())
  },

  fetchFullContent: async (item) => (await import('../../feeds/saveFeedItem.ts')).fetchArticleContent(item),

  discoverFeed: async (siteUrl) => (await import('../../feeds/feedDiscovery.ts')).discoverFeedOrFail(siteUrl),

  async followFeed(feedUrl, folderId) {
    const { id, title, siteUrl, lastError } = await inbox().addFeed(feedUrl, folderId ?? null)
    const { total: itemCount } = await stored.countFeedItems(id)
    return { feedId: id, title, siteUrl, itemCount, fetchError: lastError || null }
  },

  async unfollowFeeds(feedIds) {
    const errors = new Map<string, unknown>()
    await inbox().deleteFeeds(feedIds, (error, feedId) => errors.set(feedId, error))
    return errors
  },

  updateFeeds: (feedIds, { paused, ...settings }) =>
    inbox().updateFeeds(feedIds, { ...settings, enabled: paused === undefined ? undefined : !paused }),

  async createFeedFolder(givenName) {
    const { id, name, sortOrder } = await inbox().createFolder(givenName)
    return { id, name, position: sortOrder }
  },

  renameFeedFolder: (folderId, name) => inbox().renameFolder(folderId, name),

  async deleteFeedFolder(folderId) {
    await inbox().deleteFolder(folderId)
  },

  async setFeedItemsStatus(itemIds, status) {
    await inbox().setItemsStatus(itemIds, status, rethrow)
  },

  async deleteFeedItems(itemIds) {
    await inbox().setItemsStatus(itemIds, 'ignored', rethrow)
  },

  async listFeedDirectory() {
    const { loadFeedDirectory } = await import('../../feeds/directory/feedDirectory.ts')
    return loadFeedDirectory().categories.flatMap(({ title: category, titleEn: categoryEn, feeds }) =>
      feeds.map(({ title, url, desc, descEn }) => ({ category, categoryEn, title, url, desc, descEn })),
    )
  },
}

/**
 * Returns whether at least one judged feed was fetched. Feeds that had failed before are not judged, unless no other
 * was due (a failing feed waits for its next attempt): then all feeds are.
 */
function haveSomeSucceeded(before: readonly McpFeed[], due: ReadonlySet<string>, after: readonly McpFeed[]): boolean {
  const newlyTried = new Set(before.filter(({ id, lastError }) => due.has(id) && !lastError).map(({ id }) => id))
  const judged = after.filter(({ id, enabled }) => enabled && (newlyTried.size === 0 || newlyTried.has(id)))
  return judged.length === 0 || judged.some(({ lastError }) => !lastError)
}

async function asShown(reading: Promise<readonly McpFeedItem[]>): Promise<McpFeedItem[]> {
  return (await reading).map(toFeedItem)
}

/** Throws the error again: the model must hear of a failed write, or it reports success. */
function rethrow(error: unknown): never {
  throw error
}
