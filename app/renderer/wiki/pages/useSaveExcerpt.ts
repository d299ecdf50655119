// Keeps a passage from a source on that source's excerpt page in the wiki folder.

import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import type { ReaderPosition } from '../../library/position.ts'
import { useWikiStore } from '../useWikiStore.ts'

export interface NewExcerpt {
  bookId: string
  bookTitle: string
  /** Each line becomes a paragraph of its own. */
  text: string
  translation?: string | undefined
  position?: ReaderPosition | undefined
}

export interface SavedExcerpt {
  rel: string
  /** The last of the new blocks. */
  blockId: string
  blockIds: readonly string[]
}

/** The function tells the reader how it went, and answers null when nothing was saved. */
export function useSaveExcerpt(): (excerpt: NewExcerpt) => Promise<SavedExcerpt | null> {
  return saveExcerpt
}

async function saveExcerpt(_: NewExcerpt): Promise<SavedExcerpt | null> {
  if (useWikiStore.getState().root === null) toast.error(i18n.t('reader:excerpt.noWikiRoot'))
  else toast(i18n.t('app:notYet.excerpts'))
  return null
}
