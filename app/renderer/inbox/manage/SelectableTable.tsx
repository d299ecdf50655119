// The frame that the table of feeds and the directory share: a head that stays, a checkbox before each row, and only
// the rows in sight drawn. The arrow keys lead from checkbox to checkbox.

import { type KeyboardEvent, memo, type ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from '../../i18n/index.ts'
import { Checkbox, RowReveal, TableRow } from '../../ui/index.ts'
import { useRowWindow } from '../../widgets/useRowWindow.ts'
import type { RowSelection } from '../useRowSelection.ts'

const ROW_PX = 44
/** The number of the first row: screen readers count the head as row 1. */
const FIRST_ROW = 2
const SELECT_COLUMN = 'flex w-7 shrink-0'

export interface SelectableTableProps<Row> {
  label: string
  rows: readonly Row[]
  /** When it changes, the table is shown from its top. */
  listKey: unknown
  idOf(row: Row): string
  titleOf(row: Row): string
  selection: RowSelection
  /** The cells after the checkbox: of the head, and of a row. */
  head: ReactNode
  children(row: Row): ReactNode
  empty: ReactNode
}

export function SelectableTable<Row>(props: SelectableTableProps<Row>) {
  const { label, rows, listKey, idOf, titleOf, selection, head, children, empty } = props
  const { t } = useTranslation('feeds')
  const { scroller, onScroll, drawn, setCurrent, rowForKey } = useRowWindow(rows.length, listKey, ROW_PX)
  const ids = rows.map(idOf)
  const selectedCount = ids.filter((id) => selection.selected.has(id)).length
  const isAllSelected = selectedCount > 0 && selectedCount === rows.length

  function goToRow(event: KeyboardEvent): void {
    const next = rowForKey(event.key)
    if (next === undefined) return
    event.preventDefault()
    flushSync(() => setCurrent(next))
    scroller.current?.querySelector<HTMLElement>(`[aria-rowindex="${next + FIRST_ROW}"] input`)?.focus()
  }

  function drawRow(index: number): ReactNode {
    const row = rows[index]
    if (row === undefined) return null
    const id = idOf(row)
    const isSelected = selection.selected.has(id)
    return (
      <TableRow
        key={id}
        render={<tr />}
        selected={isSelected}
        aria-selected={isSelected}
        aria-rowindex={index + FIRST_ROW}
        onFocus={() => setCurrent(index)}
        style={{ top: index * ROW_PX }}
        className="absolute inset-x-0 pr-disc-lane pl-gutter"
      >
        <td className={SELECT_COLUMN}>
          <RowReveal always={selectedCount > 0}>
            <Checkbox
              aria-label={t('selectItem', { title: titleOf(row) })}
              checked={isSelected}
              onKeyDown={goToRow}
              onChange={({ nativeEvent }) => selection.toggleIn(ids)(id, (nativeEvent as MouseEvent).shiftKey)}
            />
          </RowReveal>
        </td>
        <Cells row={row} draw={children} />
      </TableRow>
    )
  }

  return (
    <div
      ref={scroller}
      onScroll={onScroll}
      className="flex min-h-0 flex-1 scroll-pt-9 scroll-pb-24 flex-col overflow-auto"
    >
      <table
        aria-label={label}
        aria-rowcount={rows.length + 1}
        className="@container block min-w-130 shrink-0 select-none"
      >
        <thead className="sticky top-0 z-sticky block bg-paper">
          <tr className="flex h-9 items-center border-line border-b pr-disc-lane pl-gutter text-left text-ink-3 text-small *:font-normal">
            <th scope="col" className={SELECT_COLUMN}>
              <Checkbox
                aria-label={t('selectAll')}
                checked={isAllSelected}
                indeterminate={selectedCount > 0 && !isAllSelected}
                disabled={rows.length === 0}
                onChange={selection.toggleAllIn(ids)}
              />
            </th>
            {head}
          </tr>
        </thead>
        {rows.length > 0 && (
          // The assistant and the bulk bar float over the free space at the end, not over a row.
          <tbody className="relative mb-24 block" style={{ height: rows.length * ROW_PX }}>
            {drawn.map(drawRow)}
          </tbody>
        )}
      </table>
      {rows.length === 0 && empty}
    </div>
  )
}

function DrawnCells<Row>({ row, draw }: { row: Row; draw(row: Row): ReactNode }) {
  return draw(row)
}

/** Scrolling draws only the rows that come into sight. */
const Cells = memo(DrawnCells) as typeof DrawnCells
