// The sources as a table. The arrow keys lead from row to row, Enter opens one, the space bar selects it.

import type { KeyboardEvent } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from '../i18n/index.ts'
import { ScrollArea } from '../ui/index.ts'
import { useRowWindow } from '../widgets/useRowWindow.ts'
import { MaterialRow, type RowActions } from './MaterialRow.tsx'
import { NoRows } from './NoRows.tsx'
import { TableHead } from './TableHead.tsx'
import { topicButtonId } from './TopicPopover.tsx'
import type { Materials } from './useMaterials.ts'
import { useMaterialsFilterStore } from './useMaterialsFilterStore.ts'
import type { SelectionActions } from './useSelection.ts'

/** The `aria-rowindex` of the first source: the head is row 1. */
const FIRST_ROW = 2
/** The site or kind of a source is shown beside its title, and in a narrower table under it. */
const WIDE_TABLE_PX = 840
const NARROW_ROW_PX = 56
const heightOfRow = (width: number) => (width < WIDE_TABLE_PX ? NARROW_ROW_PX : 44)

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
  const { scroller, onScroll, rowHeight, drawn, current, setCurrent, rowForKey } = useRowWindow(
    rows.length,
    filters,
    heightOfRow,
  )

  const isAllSelected = rows.length > 0 && rows.every(({ id }) => selected.has(id))

  function moveTo(next: number, extendSelection: boolean): void {
    const [from, to] = [rows[current], rows[next]]
    if (!from || !to) return
    if (extendSelection) {
      if (!selected.has(from.id)) actions.select(from, false)
      actions.select(to, true)
    }
    flushSync(() => setCurrent(next))
    scroller.current?.querySelector<HTMLElement>('tr[tabindex="0"]')?.focus()
  }

  function handleKey(event: KeyboardEvent<HTMLElement>): void {
    // React also passes on key events from menus and popovers that were opened from a row.
    if (!event.currentTarget.contains(event.target as Node)) return
    const row = rowForKey(event.key)
    const inFocus = (event.target as Element).tagName === 'TR' ? rows[current] : undefined
    if (row !== undefined) moveTo(row, event.shiftKey)
    else if (event.key === 'a' && (event.ctrlKey || event.metaKey)) isAllSelected || actions.toggleAll()
    else if (event.key === 'Escape' && selected.size > 0) actions.clearSelection()
    else if (event.key === 'Enter' && inFocus) actions.open(inFocus)
    else if (event.key === ' ' && inFocus) actions.select(inFocus, event.shiftKey)
    else return
    event.preventDefault()
  }

  const isEmpty = materials.isLoading || rows.length === 0
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <ScrollArea
        // The scroller has no focus of its own: the keys that would scroll it move from row to row.
        viewport={{ ref: scroller, onScroll, tabIndex: -1, className: 'scroll-pt-9 scroll-pb-24' }}
        className="min-h-0 flex-1"
      >
        <table
          aria-label={t('page.title')}
          aria-rowcount={rows.length + 1}
          onKeyDown={handleKey}
          onFocus={({ target }) => {
            const row = target.closest('tbody tr')
            if (row) setCurrent(Number(row.ariaRowIndex) - FIRST_ROW)
          }}
          className="@container block select-none"
        >
          <TableHead
            isEmpty={isEmpty}
            isAllSelected={isAllSelected}
            isSomeSelected={selected.size > 0}
            onToggleAll={actions.toggleAll}
          />
          {!isEmpty && (
            // The assistant floats over the free space at the end, not over a row.
            <tbody className="relative mb-24 block" style={{ height: rows.length * rowHeight }}>
              {drawn.map((row) => {
                const book = rows[row]
                return (
                  book && (
                    <MaterialRow
                      // The key is the row's position: another list then reuses the same rows, which is faster.
                      key={row}
                      book={book}
                      topic={topicOf(book.id)}
                      rowIndex={row + FIRST_ROW}
                      top={row * rowHeight}
                      isNarrow={rowHeight === NARROW_ROW_PX}
                      isSelected={selected.has(book.id)}
                      isSelecting={selected.size > 0}
                      isCurrent={row === current}
                      isPicking={topicButtonId(book.id) === expandedButton}
                      actions={actions}
                    />
                  )
                )
              })}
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
