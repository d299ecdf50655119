// Tells a page about a source that it cites: its title, and whether it can be opened.

import { booksById } from '../../library/book.ts'
import { isBookMissing, notifyBookMissing } from '../../library/missingBooks.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import type { WikiNodeContext } from './nodeContext.ts'

export interface CitedBook {
  title: string | undefined
  /** True if the source is gone, and the link looks unavailable. */
  isGone: boolean
  /** Opens the source, or says that it is gone. Absent where no source can be opened. */
  open?(): void
}

type OpenBook = WikiNodeContext['onOpenBook']

export function citedBook(onOpenBook: OpenBook, bookId: string, position?: string | null): CitedBook {
  const isGone = isBookMissing(bookId)
  const open = onOpenBook && (() => onOpenBook(bookId, position ? { position } : undefined))
  return {
    title: booksById(useBookStore.getState().books).get(bookId)?.title,
    isGone,
    open: isGone ? notifyBookMissing : open,
  }
}

export function useCitedBook(onOpenBook: OpenBook, bookId: string, position?: string | null): CitedBook {
  // The view follows only what it shows of the library, whose list is new at every page that is turned in an open
  // source.
  useBookStore((library) => isBookMissing(bookId, library) || booksById(library.books).get(bookId)?.title)
  return citedBook(onOpenBook, bookId, position)
}
