// Keeps a passage from a source on that source's excerpt page in the wiki folder.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { awaitedByEnding } from '../../platform/ending.ts'
import { freshWikiIndex, refreshWikiTreeAndIndex } from '../refreshWiki.ts'
import { useWikiIndexStore } from '../useWikiIndexStore.ts'
import { useWikiStore } from '../useWikiStore.ts'
import { appendExcerpt, type Excerpt, type SavedExcerpt } from './excerpts.ts'
import { treeFileTitles } from './pageNames.ts'

export interface NewExcerpt extends Excerpt {
  bookId: string
  bookTitle: string
}

/** Excerpts take turns until the index knows the source's page: two quick ones would otherwise make two pages. */
const inTurn = serialQueue()

/**
 * Returns the function that saves an excerpt. It tells the user how it went, and returns null when nothing was saved.
 */
export function useSaveExcerpt(): (excerpt: NewExcerpt) => Promise<SavedExcerpt | null> {
  return saveExcerpt
}

async function saveExcerpt(excerpt: NewExcerpt): Promise<SavedExcerpt | null> {
  const { root } = useWikiStore.getState()
  if (root === null) {
    toast.error(i18n.t('reader:excerpt.noWikiRoot'))
    return null
  }
  if (excerpt.text.trim() === '') return null

  const saving = inTurn(() => appendToItsPage(root, excerpt))
  // The index is read again after a failure too: it may have left a new page, or have come from an index that was out
  // of date.
  inTurn(refreshWikiTreeAndIndex)
  try {
    const saved = await awaitedByEnding(saving)
    toast.success(i18n.t('reader:excerpt.saved'))
    return saved
  } catch (error) {
    toast.error(errorMessageOr(error, i18n.t('reader:excerpt.failed')))
    return null
  }
}

async function appendToItsPage(root: string, { bookId, bookTitle, ...excerpt }: NewExcerpt): Promise<SavedExcerpt> {
  const known = useWikiIndexStore.getState()
  const index = known.indexedRoot === root ? known.index : await freshWikiIndex(root)
  const indexedTitles = [...index.byRel.values()].map(({ title }) => title)
  const takenTitles = [...indexedTitles, ...treeFileTitles(useWikiStore.getState().tree)]
  const saved = await appendExcerpt(root, index, { excerpt, bookId, bookTitle, takenTitles })
  useWikiStore.getState().noteExternalWrite(saved.rel)
  return saved
}
