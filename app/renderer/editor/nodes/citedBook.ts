// What a page knows of a source that it cites: its title, and whether it can be opened.

import { booksById } from '../../library/book.ts'
import { isBookMissing, notifyBookMissing } from '../../library/missingBooks.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import type { WikiNodeContext } from './nodeContext.ts'

export interface CitedBook {
  title: string | undefined
  /** The link looks unavailable. */
  isGone: boolean
  /** Says so when the source is gone. Absent where no source can be opened. */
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
  // The list is new at every page that is turned in an open source: the view follows only what it shows of it.
  useBookStore((library) => isBookMissing(bookId, library) || booksById(library.books).get(bookId)?.title)
  return citedBook(onOpenBook, bookId, position)
}
