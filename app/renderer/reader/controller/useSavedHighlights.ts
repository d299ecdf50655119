// Marks again, in an opened book, the passages that the user has kept from it: the excerpts on its page in the wiki, and
// the translations of earlier releases.

import { bookIdOfTarget, bookPositionOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { useEffect } from 'react'
import { useTranslationStore } from '../../library/useTranslationStore.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import type { WikiIndex } from '../../wiki/wikiIndex.ts'
import type { EpubRendition } from '../epub/useEpubRendition.ts'

/**
 * The effects run again whenever a store changes and then pass every passage once more, so
 * addHighlight must accept repeats, as BookPages.addHighlight does. Nothing here takes a mark
 * away.
 */
export function useSavedHighlights(
  bookId: string,
  { ready, addHighlight }: Pick<EpubRendition, 'ready' | 'addHighlight'>,
): void {
  const { allTranslations, loadBookTranslations } = useTranslationStore()
  const index = useWikiIndexStore((state) => state.index)
  useEffect(() => {
    // A failure is only logged, so the excerpts are still marked.
    if (ready) loadBookTranslations(bookId).catch((error) => console.warn('[reader] no saved translations:', error))
  }, [ready, bookId, loadBookTranslations])
  useEffect(() => {
    if (!ready) return
    for (const translation of allTranslations) {
      // The store may hold translations of other books, and one without a position has no place to
      // mark.
      if (translation.bookId === bookId && translation.cfiPosition) addHighlight(translation.cfiPosition)
    }
  }, [ready, bookId, allTranslations, addHighlight])
  useEffect(() => {
    if (ready) for (const position of excerptedPositions(index, bookId)) addHighlight(position)
  }, [ready, bookId, index, addHighlight])
}

/**
 * Goes from the book's pages to their link targets. A page may also link to other books, so the
 * targets are filtered by book. One without a position becomes an empty list, which flatMap drops.
 */
function excerptedPositions(index: WikiIndex, bookId: string): string[] {
  const pages = index.bookIdToExcerpts.get(bookId) ?? []
  return pages
    .flatMap((rel) => index.byRel.get(rel)?.linkTargets ?? [])
    .filter((target) => bookIdOfTarget(target) === bookId)
    .flatMap((target) => bookPositionOfTarget(target) ?? [])
}
