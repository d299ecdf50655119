// What can be done with a passage of a feed item. An excerpt needs a source, so it first saves the item to the library
// and then goes on reading there.

import { feedItemShortId } from '@quillmere/core/tools/shortIds.ts'
import { useEffect, useRef, useState } from 'react'
import { askAiAbout } from '../../assistant/askAiAbout.ts'
import type { ListedFeedItem } from '../../feeds/feed.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { i18n } from '../../i18n/index.ts'
import { paraPosition, type ReaderPosition } from '../../library/position.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { useTranslationStore } from '../../library/useTranslationStore.ts'
import { isAgentAvailable } from '../../platform/index.ts'
import { translateInBubble } from '../../reader/selection/translateInBubble.ts'
import type { ReaderSelection } from '../../reader/types.ts'
import { useSaveExcerpt } from '../../wiki/pages/useSaveExcerpt.ts'
import { toastCollectFailure } from './collect.ts'

/**
 * Taken once from the initial state, so `CLOSED` is the same object in every render and an item
 * without the selection is not redrawn when the bubble changes.
 */
const { bubble: CLOSED, offerActions, closeBubble, loadApiKey } = useTranslationStore.getInitialState()

/** Two items side by side share the store's bubble. This is the item with the selection. */
let selectedItemId: string | null = null

export type ItemSelection = ReturnType<typeof useItemSelection>

export function useItemSelection(item: ListedFeedItem, onOpenSavedBook: (bookId: string) => void) {
  // `selectedItemId` is no part of the store, so changing it alone redraws nothing. The selector
  // sees the new value when the store next changes or the component renders.
  const bubble = useTranslationStore((state) => (selectedItemId === item.id ? state.bubble : CLOSED))
  const saveExcerpt = useSaveExcerpt()
  const [isSaving, setIsSaving] = useState(false)
  // A ref, since noting a position should not redraw the item. Until one is noted, the source is
  // saved at paragraph 0.
  const lastPosition = useRef(paraPosition(0))
  const isMounted = useRef(false)

  useEffect(() => {
    isMounted.current = true
    // The bubble lives in the store and outlasts this component, so it is closed on arrival as
    // well as on leaving.
    closeBubble()
    if (!useTranslationStore.getState().apiKey) {
      loadApiKey().catch((error) => console.warn('[keychain] Failed to read API key:', error))
    }
    return () => {
      isMounted.current = false
      closeBubble()
    }
  }, [])

  async function collectAndExcerpt(translation?: string): Promise<void> {
    if (isSaving) return
    setIsSaving(true)
    const { saveProgress, loadBooks, markOpened } = useBookStore.getState()
    const excerpt = { text: bubble.selectedText, translation, position: bubble.cfiRange || undefined }
    try {
      // The save comes first because the later steps need its `bookId`. Progress is stored before
      // the source is opened, and the books are reloaded once everything is written.
      const bookId = await useInboxStore.getState().save(item.id)
      await saveProgress(bookId, { cfiPosition: lastPosition.current, progressPercent: 1, lastReadAt: Date.now() })
      await saveExcerpt({ bookId, bookTitle: item.title, ...excerpt })
      await loadBooks()
      // The user may have opened something else meanwhile, and stays there.
      if (!isMounted.current) return
      closeBubble()
      markOpened(bookId)
      onOpenSavedBook(bookId)
    } catch (error) {
      // Reached by a failure of any step above. Steps already done stay done: a source whose
      // excerpt failed remains in the library.
      toastCollectFailure(error)
    } finally {
      // Also runs after the early return for an unmounted item.
      setIsSaving(false)
    }
  }

  function ask(): void {
    const source = { kind: 'feed_item', title: item.title, short_id: feedItemShortId(item.id) } as const
    // The bubble stays open, with its passage, when `askAiAbout` does not accept the question.
    if (askAiAbout(bubble.selectedText, source)) closeBubble()
  }

  return {
    bubble,
    isSaving,
    isShown: bubble.visible || bubble.showActionBar,
    close: closeBubble,
    notePosition(position: ReaderPosition) {
      lastPosition.current = position
    },
    select(selection: ReaderSelection) {
      // Must come before `offerActions`: that changes the store, and the selectors of both items
      // then decide by this id who shows the bubble.
      selectedItemId = item.id
      offerActions(selection)
    },
    translate: () => translateInBubble(i18n.t('feeds:reader.needApiKey')),
    // The wrapper drops any argument, so a click event cannot end up as the translation.
    excerpt: () => collectAndExcerpt(),
    // Does nothing until there is a translation result.
    excerptWithTranslation: () => bubble.result && collectAndExcerpt(bubble.result.translation),
    ask: isAgentAvailable() ? ask : undefined,
  }
}
