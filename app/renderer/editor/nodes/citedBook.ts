// What a page knows of a source that it cites: its title, and whether it can be opened.

import { type Book, booksById } from '../../library/book.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { useWikiNodeContext, useWikiNodeStore, type WikiNodeContext } from './nodeContext.ts'

export interface CitedBook {
  title: string | undefined
  isGone: boolean
  /** Absent when the source cannot be opened. */
  open?(): void
}

type BookContext = Pick<WikiNodeContext, 'books' | 'onOpenBook'>

/** Without a list from the page view, the library still gives the title, but no source counts as gone. */
export function citedBook({ books, onOpenBook }: BookContext, bookId: string, position?: string | null): CitedBook {
  const book = findBook(books ?? useBookStore.getState().books, bookId)
  const isGone = books !== undefined && !book
  const open = onOpenBook && !isGone ? () => onOpenBook(bookId, position ? { position } : undefined) : undefined
  return { title: book?.title, isGone, open }
}

export function useCitedBook(bookId: string, position?: string | null): CitedBook {
  const store = useWikiNodeStore()
  // The list is new at every page that is turned in an open source: the view follows only what it shows of it.
  useWikiNodeContext(({ books }) => books && (findBook(books, bookId)?.title ?? null))
  useWikiNodeContext(({ onOpenBook }) => onOpenBook !== undefined)
  useBookStore(({ books }) => findBook(books, bookId)?.title)
  return citedBook(store.getState(), bookId, position)
}

function findBook(books: readonly Book[], id: string): Book | undefined {
  return booksById(books).get(id)
}
