// The sources as a table. The arrow keys lead from row to row, Enter opens one, the space bar selects it.

import { type KeyboardEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from '../../i18n/index.ts'
import { ScrollArea } from '../../ui/index.ts'
import { MaterialRow, type RowActions } from './MaterialRow.tsx'
import { NoRows } from './NoRows.tsx'
import { TableHead } from './TableHead.tsx'
import { topicButtonId } from './TopicPopover.tsx'
import type { Materials } from './useMaterials.ts'
import { useMaterialsFilterStore } from './useMaterialsFilterStore.ts'
import { useRowWindow } from './useRowWindow.ts'
import type { SelectionActions } from './useSelection.ts'

/**
 * The table itself calls `open`, `select`, `selectAll` and `clearSelection`, and hands the same
 * object on to the rows it draws.
 */
export type TableActions = RowActions & SelectionActions

export interface MaterialsTableProps {
  materials: Materials
  selected: ReadonlySet<string>
  /** The id of the button beside which a topic is being chosen. */
  expandedButton: string | undefined
  actions: TableActions
}

export function MaterialsTable({ materials, selected, expandedButton, actions }: MaterialsTableProps) {
  const { t } = useTranslation('materials')
  const { rows, topicOf } = materials
  const filters = useMaterialsFilterStore()
  // The filters stand for the identity of the list: when they change, the table scrolls back to
  // its beginning.
  const { scroller, onScroll, isNarrow, rowHeight, start, end } = useRowWindow(rows.length, filters)
  // An id rather than an index, so the keyboard's place follows its source when the rows change
  // order. If that source is no longer listed, `findIndex` gives -1 and the first row becomes
  // current.
  const [currentId, setCurrentId] = useState<string | null>(null)
  const currentIndex = Math.max(
    0,
    rows.findIndex(({ id }) => id === currentId),
  )

  // The current row stays, so that the keyboard does not lose its place when others are scrolled into view.
  const drawn = rows.slice(start, end).map((book, offset) => ({ book, index: start + offset }))
  // Undefined only when there are no rows. A current row outside the window keeps its true index:
  // with `start` 12 and row 3 current, row 3 is drawn before row 12, still at 3 × `rowHeight`.
  const current = rows[currentIndex]
  if (current && currentIndex < start) drawn.unshift({ book: current, index: currentIndex })
  if (current && currentIndex >= end) drawn.push({ book: current, index: currentIndex })

  // An index beyond either end is brought back to the nearest row: among 10 rows, a request for 12
  // leads to row 9. In an empty table nothing happens.
  function moveTo(index: number, extendSelection: boolean): void {
    const next = rows[Math.min(Math.max(index, 0), rows.length - 1)]
    if (!current || !next) return
    if (extendSelection) {
      // The row being left belongs to the range too, so it is selected before the range is
      // extended to the next one.
      if (!selected.has(current.id)) actions.select(current, false)
      actions.select(next, true)
    }
    // The next row may lie outside the window and not exist in the page yet. Rendering at once
    // draws it as the current row, so that the query below finds it and not the one before.
    flushSync(() => setCurrentId(next.id))
    scroller.current?.querySelector<HTMLElement>('tr[tabindex="0"]')?.focus()
  }

  function handleKey(event: KeyboardEvent<HTMLElement>): void {
    // What has opened from a row tells its keys to the row, too.
    if (!event.currentTarget.contains(event.target as Node)) return
    // A page is one row less than fits, so one row stays in sight as a landmark: at a height of
    // 600 and rows of 44, 13 fit and the step is 12. It is at least 1, or the keys would stand
    // still in a very low table.
    const page = Math.max(1, Math.floor((scroller.current?.clientHeight ?? 0) / rowHeight) - 1)
    const index = {
      ...{ ArrowDown: currentIndex + 1, ArrowUp: currentIndex - 1 },
      ...{ PageDown: currentIndex + page, PageUp: currentIndex - page },
      ...{ Home: 0, End: rows.length - 1 },
    }[event.key]
    // Enter and the space bar count only when the row itself has the focus, so that a button
    // inside it keeps them for itself.
    const rowInFocus = (event.target as Element).tagName === 'TR' ? current : undefined
    // Compared with undefined because Home gives 0, which is a valid index.
    if (index !== undefined) moveTo(index, event.shiftKey)
    else if (event.key === 'a' && (event.ctrlKey || event.metaKey)) actions.selectAll()
    else if (event.key === 'Escape' && selected.size > 0) actions.clearSelection()
    else if (event.key === 'Enter' && rowInFocus) actions.open(rowInFocus)
    else if (event.key === ' ' && rowInFocus) actions.select(rowInFocus, event.shiftKey)
    else return
    // Reached only by keys that were handled here. The others have returned and keep their usual
    // effect in the browser.
    event.preventDefault()
  }

  const isEmpty = materials.isLoading || rows.length === 0
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <ScrollArea
        // Keys that scroll lead from row to row.
        viewport={{ ref: scroller, onScroll, tabIndex: -1, className: 'scroll-pt-9' }}
        className="min-h-0 flex-1"
      >
        <table
          aria-label={t('page.title')}
          aria-rowcount={rows.length + 1}
          onKeyDown={handleKey}
          onFocus={({ target }) => {
            // Focus that arrives by mouse or Tab moves the keyboard's place as well, even when it
            // lands on something inside a row. Without a `data-id` around the target, the place
            // stays.
            const id = target.closest<HTMLElement>('[data-id]')?.dataset.id
            if (id !== undefined) setCurrentId(id)
          }}
          className="block select-none"
        >
          <TableHead rows={rows} selected={selected} onSelectAll={actions.selectAll} />
          {!isEmpty && (
            // The assistant floats over the free space at the end, not over a row.
            <tbody className="relative mb-24 block" style={{ height: rows.length * rowHeight }}>
              {drawn.map(({ book, index }) => (
                <MaterialRow
                  key={book.id}
                  book={book}
                  topic={topicOf(book.id)}
                  index={index}
                  top={index * rowHeight}
                  isNarrow={isNarrow}
                  isSelected={selected.has(book.id)}
                  isSelecting={selected.size > 0}
                  isCurrent={book === current}
                  isPicking={topicButtonId(book.id) === expandedButton}
                  actions={actions}
                />
              ))}
            </tbody>
          )}
        </table>
      </ScrollArea>
      {isEmpty && (
        <div className="absolute inset-x-0 top-9 bottom-0 flex flex-col overflow-hidden">
          <NoRows materials={materials} rowHeight={rowHeight} />
        </div>
      )}
    </div>
  )
}
