// Saves items to the library, tells the user where they are, and undoes that.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { useMemo } from 'react'
import { toast } from 'sonner'
import type { SavedItemResult } from '../../feeds/store/inboxState.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { i18n } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import { topicRelsByBook } from '../../wiki/topics/topicRelations.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import type { WikiIndex } from '../../wiki/wikiIndex.ts'
import { loadedItems } from './itemActions.ts'

const TOPIC_TITLE_LENGTH = 10

/** Saves the items one after the other and skips those that are saved already. */
export async function collectItems(itemIds: readonly string[]): Promise<void> {
  // Holds one result for each item saved in this run, so the notice and its undo leave out items
  // that were skipped or failed.
  const saved = new Map<string, SavedItemResult>()
  let failures = 0
  for (const itemId of itemIds) {
    // The status is looked up anew in each round, because it can change while an earlier save is
    // awaited. An item that is not loaded has no status here and goes on to be saved.
    if (loadedItems([itemId])[0]?.status === 'saved') continue
    try {
      saved.set(itemId, await useInboxStore.getState().saveWithOrigin(itemId))
    } catch (error) {
      console.warn('[feed] failed to save an item:', error)
      failures++
    }
  }
  // If 2 of 3 saves succeed, the books are reloaded, an error counts 1 and the notice covers the
  // 2. If all were skipped, both counts are 0 and the empty map still leads to a plain success
  // message.
  if (saved.size > 0) await useBookStore.getState().loadBooks()
  else if (failures > 0) return void toast.error(i18n.t('feeds:collect.failed'))
  if (failures > 0) toast.error(i18n.t('feeds:collect.partialFailed', { count: failures }))
  announceSaved(i18n.t('feeds:collect.savedToLibrary'), saved)
}

/** Undo removes only the sources that these saves created. */
export function announceSaved(message: string, savedByItemId: ReadonlyMap<string, SavedItemResult>): void {
  const created = [...savedByItemId].filter(([, saved]) => saved.created)
  async function undo(): Promise<void> {
    // The index does not know an excerpt yet that was made just before.
    await useWikiIndexStore.getState().refresh()
    // `undoCollect` reports a refused or failed removal itself and does not throw for it, so the
    // remaining sources still get their turn.
    for (const [itemId, saved] of created) await undoCollect(itemId, saved)
  }
  if (created.length > 0) showUndoNotice({ message, undo })
  else toast.success(message)
}

/**
 * Judges by the index as it stands in the store, so refresh that first, as `announceSaved` does.
 */
export async function undoCollect(itemId: string, { bookId, prevStatus }: SavedItemResult): Promise<void> {
  const { index } = useWikiIndexStore.getState()
  const isInTopic = topicRelsByBook(index).has(bookId)
  if (isInTopic || index.bookIdToExcerpts.has(bookId)) {
    toast.error(i18n.t(isInTopic ? 'feeds:collect.undoBlocked' : 'feeds:collect.undoBlockedByExcerpts'))
    return
  }
  try {
    // The source goes first: if its removal fails, the item is not unsaved and keeps pointing to a
    // source that exists.
    await useBookStore.getState().removeBook(bookId)
    await useInboxStore.getState().unsave(itemId, prevStatus)
  } catch (error) {
    toast.error(errorMessageOr(error, i18n.t('feeds:collect.undoFailed')))
  }
}

export function toastCollectFailure(error: unknown): void {
  toast.error(errorMessageOr(error, i18n.t('feeds:collect.failed')))
}

/** Names the place of a source that these topics list: the first topic, or "Unsorted". */
export function collectTargetLabel(topicRels: readonly string[], index: WikiIndex): string {
  // A topic that the index does not know adds nothing to the list. Two topics of which one is
  // unknown therefore read as a single topic.
  const [title, ...others] = topicRels.flatMap((rel) => index.byRel.get(rel)?.title ?? [])
  if (title === undefined) return i18n.t('feeds:collect.unsorted')
  const first = i18n.t('feeds:collect.topicQuoted', { title: shortened(title, TOPIC_TITLE_LENGTH) })
  return others.length > 0 ? i18n.t('feeds:collect.multipleTopics', { first }) : first
}

/** Returns the function that gives a source's `collectTargetLabel` by its id. */
export function collectTargetLabels(index: WikiIndex): (bookId: string | null) => string {
  // Worked out once and shared by all calls of the returned function, which goes on answering from
  // this index even after the store has a newer one.
  const topicRels = topicRelsByBook(index)
  return (bookId) => collectTargetLabel(topicRels.get(bookId ?? '') ?? [], index)
}

export function useCollectTargetLabel(): (bookId: string | null) => string {
  const index = useWikiIndexStore((state) => state.index)
  return useMemo(() => collectTargetLabels(index), [index])
}

export function savedToText(label: string): string {
  // Recognises the case by its translated text, so the label must have been made in the current
  // language.
  const isUnsorted = label === i18n.t('feeds:collect.unsorted')
  return isUnsorted ? i18n.t('feeds:collect.savedToUnsorted') : i18n.t('feeds:collect.savedTo', { label })
}
