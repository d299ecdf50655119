// What a pane shows of a source whose reader cannot sit inside it, and the sources in which a page occurs.

import { ArrowRight } from 'lucide-react'
import { type ReactNode, useMemo, useRef } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useTranslation } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import { type Book, booksById } from '../../library/book.ts'
import { bookInfoLine } from '../../library/bookInfoLine.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { Button, Chip, Hint, Truncate, TypeTile } from '../../ui/index.ts'

const CHIP_TITLE_LENGTH = 26

/**
 * A summary of nothing but spaces counts as none, and the hint about the full-screen reader takes
 * its place. The trim serves that check alone: the summary is shown with its own line breaks,
 * which `whitespace-pre-line` keeps.
 */
export function BookSourceCard({ book, onRead }: { book: Book; onRead(): void }) {
  const { t } = useTranslation('page')
  const read = (
    <Button variant="outline" size="sm" onClick={onRead}>
      {t('docCard.readFullScreen')}
      <ArrowRight />
    </Button>
  )
  return (
    <div className="flex flex-col gap-5.5">
      <BookInfo book={book} action={read} />
      {book.aiSummary?.trim() ? (
        <p className="whitespace-pre-line font-serif text-read">{book.aiSummary}</p>
      ) : (
        <p className="text-ink-3">{t('docCard.readFullScreenHint')}</p>
      )}
    </div>
  )
}

export function BookInfo({ book, action }: { book: Book; action?: ReactNode }) {
  return (
    <div className="flex items-center gap-3 rounded-menu bg-wash p-3">
      <TypeTile kind={book.format} />
      <div className="min-w-0 flex-1">
        <Truncate text={book.title} className="font-semibold font-serif text-title" />
        <Truncate text={bookInfoLine(book)} className="text-ink-3 text-small" />
      </div>
      {action}
    </div>
  )
}

/** Sources that have left the library are left out. */
export function BookBacklinksRow({ bookIds, onOpen }: { bookIds: readonly string[]; onOpen(bookId: string): void }) {
  const { t } = useTranslation('page')
  // `flatMap` builds a new array at every call, so the selector needs `useShallow`: as long as the
  // same book objects come out in the same order, the earlier array is returned. That spares a
  // redraw for unrelated changes in the store, and keeps `books` steady as the dependency of the
  // memo below.
  const books = useBookStore(
    useShallow((state) => bookIds.flatMap((bookId) => booksById(state.books).get(bookId) ?? [])),
  )
  // The chips call whatever handler is current when they are clicked. With `onOpen` read through
  // the ref, it need not be a dependency of the memo, and a caller that passes a new function at
  // each draw does not cause the chips to be rebuilt.
  const open = useRef(onOpen)
  open.current = onOpen
  // The row is drawn again whenever the index changes, so at every pause in typing, and may hold hundreds of chips.
  const chips = useMemo(
    () =>
      books.map(({ id, title, format }) => (
        <Hint key={id} text={title}>
          <Chip onClick={() => open.current(id)}>
            <TypeTile kind={format} size="sm" className="size-3.5 bg-transparent" />
            <span className="truncate">{shortened(title, CHIP_TITLE_LENGTH)}</span>
          </Chip>
        </Hint>
      )),
    [books],
  )
  // This return has to stay below the hooks, which must run in the same order at every draw, with
  // or without books.
  if (books.length === 0) return null
  return (
    <fieldset aria-label={t('backlinks.title')} className="mt-6.5 min-w-0 border-line border-t pt-4">
      <p className="mb-2 text-ink-3 text-small">{t('backlinks.title')}</p>
      <div className="flex flex-wrap gap-1.5">{chips}</div>
    </fieldset>
  )
}
