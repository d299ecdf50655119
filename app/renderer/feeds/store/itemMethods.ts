// What the store does with items: their status, their content, and saving them to the library.

import { i18n } from '../../i18n/index.ts'
import type { FeedItemStatus } from '../feed.ts'
import * as itemRepo from '../itemRepo.ts'
import { type Inbox, keptItemIds, logLoadFailure } from './inboxLists.ts'
import type { ItemMethods } from './inboxState.ts'

/** The running fetches of articles by item id: all who open an item share one. */
const contentFetches = new Map<string, Promise<string | null>>()

export function itemMethods({ get, items, countUnseen }: Inbox): ItemMethods {
  const loadedItem = (itemId: string) => get().items.find(({ id }) => id === itemId)

  function unseenItemsOf(feedIds: readonly string[]) {
    const chosen = new Set(feedIds)
    return get().items.filter(({ feedId, status }) => status === 'unseen' && chosen.has(feedId))
  }

  /** Undoing a deletion must bring back items that a load has dropped since, and their source may be gone by then. */
  async function showStatusChange(status: FeedItemStatus, wereAllLoaded: boolean): Promise<void> {
    // A book may have been deleted between saving the item and undoing its removal. This step only
    // runs for 'saved', and a count above zero means that rows in the table now differ from the
    // list, so it has to be loaded again.
    const hasLostSource = status === 'saved' && (await itemRepo.unmarkSavedOfDeletedBooks()) > 0
    // A change can only patch rows that are in the list, so an id that was missing needs a load to
    // appear. Ignored items need none, since loads leave them out.
    if (hasLostSource || (!wereAllLoaded && status !== 'ignored')) await items.load()
    await countUnseen()
  }

  async function readOrFetchContent(itemId: string): Promise<string | null> {
    const item = loadedItem(itemId)
    const stored = await itemRepo.readItemContent(itemId)
    // Empty content counts as missing. An item that is not in the list has no known link here, so
    // it gets just what is stored.
    if (stored || !item?.link) return stored
    const { fetchArticleContent } = await import('../saveFeedItem.ts')
    const article = await fetchArticleContent(item)
    // A failed fetch stores nothing, so opening the item again tries again.
    if (article) await itemRepo.updateItemContent(itemId, article)
    return article
  }

  return {
    async keepItemLoaded(itemId) {
      // The id must be noted before the load, which would otherwise leave out an item beyond the
      // newest ones again.
      keptItemIds.add(itemId)
      if (!loadedItem(itemId)) await items.load()
    },

    async markSeen(itemId) {
      if (loadedItem(itemId)?.status !== 'unseen') return
      await itemRepo.setItemStatus(itemId, 'seen')
      // An item that was deleted in the meantime stays deleted.
      if (loadedItem(itemId)?.status === 'unseen') items.patch([itemId], { status: 'seen' })
      await countUnseen()
    },

    async markFolderSeen(folderId) {
      const filed = get().feeds.filter((feed) => feed.folderId === folderId)
      const unseen = unseenItemsOf(filed.map(({ id }) => id))
      if (unseen.length === 0) return
      for (const feedId of new Set(unseen.map((item) => item.feedId))) await itemRepo.markFeedSeen(feedId)
      items.patch(idsOf(unseen), { status: 'seen' })
      await countUnseen()
    },

    async markFeedsSeen(feedIds) {
      // Collected before the change, because afterwards these items no longer count as unseen. The
      // caller gets the ids that changed, or null after a failed write.
      const itemIds = idsOf(unseenItemsOf(feedIds))
      return (await get().setItemsStatus(itemIds, 'seen')) ? itemIds : null
    },

    async setItemsStatus(itemIds, status, onFailure) {
      if (itemIds.length === 0) return true
      // Taken before the write is awaited, since a load that ends meanwhile can change which items
      // are in the list.
      const loaded = new Set(idsOf(get().items))
      const write = () => itemRepo.setItemsStatus(itemIds, status)
      if (!(await items.setOptimistically(itemIds, 'status', status, write, onFailure))) return false
      // The status is stored by now, so a failing reload is logged and the result stays true.
      await showStatusChange(
        status,
        itemIds.every((id) => loaded.has(id)),
      ).catch(logLoadFailure)
      return true
    },

    save: async (itemId) => (await get().saveWithOrigin(itemId)).bookId,

    async saveWithOrigin(itemId) {
      const item = loadedItem(itemId)
      if (!item) throw new Error(i18n.t('feeds:errors.itemGone'))
      const feed = get().feeds.find(({ id }) => id === item.feedId)
      if (!feed) throw new Error(i18n.t('feeds:errors.itemFeedDeleted'))
      const { saveFeedItem } = await import('../saveFeedItem.ts')
      const saved = await saveFeedItem(item, feed)
      items.patch([itemId], { status: 'saved', savedBookId: saved.bookId })
      await countUnseen()
      // The patch put a new object into the list, so `item` still holds the status from before
      // saving.
      return { ...saved, prevStatus: item.status }
    },

    async unsave(itemId, status) {
      await itemRepo.unmarkSaved(itemId, status)
      items.patch([itemId], { status, savedBookId: null })
      await countUnseen()
    },

    readContent: itemRepo.readItemContent,

    ensureContent(itemId) {
      // Nothing is awaited between looking up the map and setting it, so two calls in a row get
      // the same promise. A failure becomes null for all who wait, and the entry goes once the
      // fetch has settled.
      const fetching =
        contentFetches.get(itemId) ??
        readOrFetchContent(itemId)
          .catch(() => null)
          .finally(() => contentFetches.delete(itemId))
      contentFetches.set(itemId, fetching)
      return fetching
    },
  }
}

const idsOf = (records: ReadonlyArray<{ id: string }>) => records.map(({ id }) => id)
