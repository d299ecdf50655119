// The store's methods that change followed feeds, delete them and unsubscribe from them.

import { finishBeforeEnding } from '../../platform/index.ts'
import * as feedRepo from '../feedRepo.ts'
import { type Inbox, logLoadFailure, pendingUnsubscribes, type UnsubscribeBatch } from './inboxLists.ts'
import type { FeedMethods } from './inboxState.ts'
import { toastWriteFailure } from './loadedList.ts'

export const UNSUBSCRIBE_UNDO_MS = 6000

export function feedMethods(inbox: Inbox): Omit<FeedMethods, 'addFeed' | 'importFeeds' | 'followDirectoryFeeds'> {
  const { get, feeds, items, reload } = inbox

  function dropFromFilter(feedIds: readonly string[]): void {
    const chosen = get().filters.feedIds
    const kept = chosen.filter((id) => !feedIds.includes(id))
    if (kept.length < chosen.length) get().setFilters({ feedIds: kept })
  }

  return {
    updateFeed: (feedId, patch) => get().updateFeeds([feedId], patch),

    async updateFeeds(feedIds, patch) {
      await feedRepo.updateFeeds(feedIds, patch)
      // The rows change only after the write has succeeded. Undefined fields are left out, but
      // null stays: `{ title: undefined, iconDataUrl: null }` becomes `{ iconDataUrl: null }`.
      feeds.patch(feedIds, Object.fromEntries(Object.entries(patch).filter(([, value]) => value !== undefined)))
    },

    setFeedsFolder: (feedIds, folderId) =>
      feeds.setOptimistically(feedIds, 'folderId', folderId, () => feedRepo.setFeedsFolder(feedIds, folderId)),

    setFeedsEnabled: (feedIds, enabled) =>
      feeds.setOptimistically(feedIds, 'enabled', enabled, () => feedRepo.setFeedsEnabled(feedIds, enabled)),

    async deleteFeeds(feedIds, onFailure) {
      if (feedIds.length === 0) return
      dropFromFilter(feedIds)
      try {
        // Without `onFailure`, `catch(undefined)` lets the rejection through and ends the loop;
        // with it, the error is handed over and the next feed follows.
        for (const id of feedIds) await feedRepo.deleteFeed(id).catch(onFailure && ((error) => onFailure(error, id)))
      } finally {
        // Needed after a failure too, since feeds earlier in the list may already be deleted.
        await reload()
      }
    },

    unsubscribeFeeds(feedIds, onCommit) {
      const leaving = get().feeds.filter(({ id }) => feedIds.includes(id) && !pendingUnsubscribes.has(id))
      // Nothing is left to hide, so the undo does nothing and `onCommit` is never called.
      if (leaving.length === 0) return () => {}
      const batch: UnsubscribeBatch = { settled: false }
      // This must come before the lists change, because the filters below and every later load of
      // feeds or items read this map.
      for (const { id, url } of leaving) pendingUnsubscribes.set(id, { url, batch })
      const ids = leaving.map(({ id }) => id)
      dropFromFilter(ids)
      feeds.change((rows) => rows.filter(({ id }) => !pendingUnsubscribes.has(id)))
      items.change((rows) => rows.filter(({ feedId }) => !pendingUnsubscribes.has(feedId)))

      /** Following a feed again takes it out of its batch. */
      const stillWaiting = () => ids.filter((id) => pendingUnsubscribes.get(id)?.batch === batch)
      const timer = setTimeout(commit, UNSUBSCRIBE_UNDO_MS)
      const stopWatchingEnd = finishBeforeEnding(commit)

      // The timer, the end of the application and the undo can each get here; only the first
      // receives true, and it cancels the other ways to commit.
      function settle(): boolean {
        if (batch.settled) return false
        batch.settled = true
        clearTimeout(timer)
        stopWatchingEnd()
        return true
      }

      function release(): Promise<void> {
        for (const id of stillWaiting()) pendingUnsubscribes.delete(id)
        return reload().catch(logLoadFailure)
      }

      async function commit(): Promise<void> {
        if (!settle()) return
        onCommit?.()
        try {
          // The batch is settled by now, so `reclaim` no longer takes feeds out of it. Those it
          // took out earlier are missing from `stillWaiting` and are not deleted.
          for (const id of stillWaiting()) await feedRepo.deleteFeed(id)
        } catch (error) {
          toastWriteFailure(error)
        }
        // Runs after a failure as well: feeds that could not be deleted leave the map, and the
        // reload shows them again.
        await release()
      }

      return () => {
        if (settle()) void release()
      }
    },
  }
}
