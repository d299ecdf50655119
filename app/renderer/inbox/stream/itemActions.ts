// Marking items as seen and deleting them, each with a notice that can take it back.

import { toast } from 'sonner'
import type { ListedFeedItem } from '../../feeds/feed.ts'
import { listItemsById } from '../../feeds/itemRepo.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { i18n } from '../../i18n/index.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'

export async function markItemsSeenWithUndo(itemIds: readonly string[]): Promise<void> {
  const { setItemsStatus } = useInboxStore.getState()
  const unseen = idsOf(loadedItems(itemIds).filter(({ status }) => status === 'unseen'))
  const message = i18n.t('feeds:actions.markedSeen')
  if (unseen.length === 0) toast.success(message)
  else if (await setItemsStatus(unseen, 'seen')) showUndoNotice({ message, undo: () => undoMarkSeen(unseen) })
}

/**
 * Changes no item that was saved or deleted since. Asks the database, because older items leave the store when the user
 * chooses another feed.
 */
export async function undoMarkSeen(itemIds: readonly string[]): Promise<boolean> {
  const stillSeen = (await listItemsById(itemIds)).filter(({ status }) => status === 'seen')
  return useInboxStore.getState().setItemsStatus(idsOf(stillSeen), 'unseen')
}

/** Returns whether anything was deleted. */
export async function deleteItemsWithUndo(itemIds: readonly string[]): Promise<boolean> {
  const { setItemsStatus } = useInboxStore.getState()
  const before = loadedItems(itemIds).filter(({ status }) => status !== 'ignored')
  if (before.length === 0 || !(await setItemsStatus(idsOf(before), 'ignored'))) return false
  showUndoNotice({
    message: i18n.t('feeds:actions.deleted', { count: before.length }),
    async undo() {
      for (const [status, items] of Map.groupBy(before, (item) => item.status)) {
        await setItemsStatus(idsOf(items), status)
      }
    },
  })
  return true
}

export function loadedItems(itemIds: readonly string[]): ListedFeedItem[] {
  const wanted = new Set(itemIds)
  return useInboxStore.getState().items.filter(({ id }) => wanted.has(id))
}

export function idsOf(items: readonly ListedFeedItem[]): string[] {
  return items.map(({ id }) => id)
}
