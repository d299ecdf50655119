// The titles of the sources that the user has deleted: a tab that still shows one is called by it, also in a page that
// is opened weeks later.

import { readStoredRecord, store } from '../platform/pageStorage.ts'
import type { Book } from './book.ts'

const REMOVED_TITLES_KEY = 'velto.removedSourceTitles'

export function removedBookTitle(bookId: string): string | null {
  const title = readStoredRecord(REMOVED_TITLES_KEY)[bookId]
  return typeof title === 'string' ? title : null
}

export function noteRemovedBook({ id, title }: Pick<Book, 'id' | 'title'>): void {
  store(REMOVED_TITLES_KEY, JSON.stringify({ ...readStoredRecord(REMOVED_TITLES_KEY), [id]: title }))
}
