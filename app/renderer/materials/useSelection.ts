// The selected rows of the table. The actions always stay the same objects, so that no row is rendered again for them.

import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { Book } from '../library/book.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { extendTo, NOTHING_SELECTED, toggleAll, toggleRow } from './selection.ts'

export interface SelectionActions {
  select(book: Book, isRange: boolean): void
  toggleAll(): void
  clearSelection(): void
}

export function useSelection(rows: readonly Book[]): { selected: ReadonlySet<string>; actions: SelectionActions } {
  const books = useBookStore((state) => state.books)
  const [selection, setSelection] = useState(NOTHING_SELECTED)
  const shown = useRef(rows)
  useLayoutEffect(() => {
    shown.current = rows
  }, [rows])

  const [actions] = useState((): SelectionActions => {
    const shownIds = () => shown.current.map(({ id }) => id)
    return {
      select: ({ id }, isRange) =>
        setSelection((before) => (isRange ? extendTo(before, id, shownIds()) : toggleRow(before, id))),
      toggleAll: () => setSelection((before) => toggleAll(before, shownIds())),
      clearSelection: () => setSelection(NOTHING_SELECTED),
    }
  })

  // Sources that have been deleted no longer count.
  const selected = useMemo(() => {
    if (selection.ids.size === 0) return selection.ids
    const existing = new Set(books.map(({ id }) => id))
    return selection.ids.intersection(existing)
  }, [selection, books])
  return { selected, actions }
}
