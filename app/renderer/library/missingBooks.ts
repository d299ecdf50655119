// Sources that something refers to although the library does not hold them: they were deleted, or the page that cites
// them comes from another computer.

import { toast } from 'sonner'
import { i18n } from '../i18n/index.ts'
import { booksById } from './book.ts'
import { useBookStore } from './useBookStore.ts'

/** Returns false while the library is being read for the first time. */
export function isBookMissing(bookId: string, { books, loaded } = useBookStore.getState()): boolean {
  return loaded && !booksById(books).has(bookId)
}

/** Returns the id, or null when there is nothing to link to. */
export function useLinkableBook(bookId: string | null): string | null {
  return useBookStore((library) => (bookId !== null && isBookMissing(bookId, library) ? null : bookId))
}

export function notifyBookMissing(): void {
  toast(i18n.t('app:sourceMissing'), { id: 'source-missing' }) // one notice, however often the link is clicked
}
