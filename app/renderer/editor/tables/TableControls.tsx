// The handles, the toolbar and the "Add row" bar around the table that holds the caret or lies under the pointer.

import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import {
  BetweenHorizontalEnd,
  BetweenHorizontalStart,
  BetweenVerticalEnd,
  BetweenVerticalStart,
  Columns3,
  Eraser,
  Grid2x2,
  GripHorizontal,
  GripVertical,
  type LucideIcon,
  Plus,
  Rows3,
  Trash2,
} from 'lucide-react'
import { type ComponentProps, Fragment, type MouseEvent, memo, useState } from 'react'
import { i18n } from '../../i18n/index.ts'
import { cn } from '../../ui/index.ts'
import { keepFocus } from '../../widgets/keepFocus.ts'
import { CaretPopup } from '../menus/CaretPopup.tsx'
import { Toolbar, ToolbarButton, ToolbarRule } from '../menus/Toolbar.tsx'
import { appendRow, DELETION_OF_MODE, TABLE_ACTIONS, type TableActionId, tableToolbarGroups } from './tableActions.ts'
import { type GridLine, type TableGrid, useHoveredTable, useTableGrid } from './tableGrid.ts'
import { selectLine, type TableSelectionInfo, tableSelectionInfo } from './tableSelection.ts'

/**
 * Column handles are 16 pixels high at Tailwind's default scale, so a gap of 20 leaves 4 between
 * them and the table. The toolbar's anchor reaches up by the same gap.
 */
const TABLE_HANDLE_GAP = 20
const TABLE_ROW_HANDLE_GAP = 22

/**
 * The type demands an icon for each action, so a new `TableActionId` does not compile until it has
 * one here.
 */
const ICONS: Record<TableActionId, LucideIcon> = {
  addRowBefore: BetweenHorizontalStart,
  addRowAfter: BetweenHorizontalEnd,
  addColumnBefore: BetweenVerticalStart,
  addColumnAfter: BetweenVerticalEnd,
  clearCells: Eraser,
  deleteRow: Rows3,
  deleteColumn: Columns3,
  deleteTable: Trash2,
}

type Selected = Omit<TableSelectionInfo, 'node'>

/**
 * `selected` is null while the grid belongs to a table that is merely under the pointer.
 */
interface GridProps {
  editor: Editor
  grid: TableGrid
  selected: Selected | null
}

export const TableControls = memo(function TableControls({
  editor,
  container,
}: {
  editor: Editor
  container: HTMLElement
}) {
  const selected = useEditorState({ editor, selector: () => focusedSelection(editor) })
  const hovered = useHoveredTable(editor, container)
  // The table with the selection wins over the one under the pointer. It has to be `??`, since a
  // table that begins the page has the position 0, which `||` would pass over.
  const grid = useTableGrid(editor, container, selected?.pos ?? hovered)
  if (!grid) return null

  // A table under the pointer gets the handles and the bar too, but the toolbar needs selected
  // rows, columns or a whole table. If a press took the focus out of the text, `focusedSelection`
  // would return null and the toolbar would go.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the focus in the text
    <div data-table-controls className="select-none" onMouseDown={keepFocus}>
      <Handles editor={editor} grid={grid} selected={selected} />
      {selected && selected.mode !== 'cursor' && <TableToolbar editor={editor} grid={grid} selected={selected} />}
      <Control
        className="h-6 gap-1 text-small"
        style={{ left: grid.left, top: grid.top + grid.height + 4, width: grid.width }}
        onClick={() => appendRow(editor, grid.pos)}
      >
        <Plus size={14} />
        {i18n.t('editor:table.appendRow')}
      </Control>
    </div>
  )
})

/** Returns the selection without the table's node, which is another object after every key. */
function focusedSelection(editor: Editor): Selected | null {
  const info = editor.isFocused ? tableSelectionInfo(editor.state) : null
  if (!info) return null
  const { node: _node, ...selected } = info
  return selected
}

function Handles({ editor, grid, selected }: GridProps) {
  // `bottom` and `right` are exclusive: with a top of 1 and a bottom of 3, the handles of the rows
  // at index 1 and 2 are pressed. Without a selection `mode` is undefined, which leaves all
  // handles unpressed whatever the zeros say.
  const { mode, top: firstRow = 0, bottom = 0, left: firstColumn = 0, right = 0 } = selected ?? {}
  const left = grid.left - TABLE_ROW_HANDLE_GAP
  const top = grid.top - TABLE_HANDLE_GAP
  const middle = ({ start, size }: GridLine) => start + size / 2
  // A wide table can be scrolled sideways, and the handle of a column whose middle lies outside
  // the grid's box would float beside the table. With a left of 40 and a width of 600, a middle at
  // 640 is already out.
  const isInSight = (column: GridLine) => middle(column) > grid.left && middle(column) < grid.left + grid.width
  // Returns the click handler for one line, so that Shift is read from the click itself.
  // `focus(null)` leaves the selection as it is, and without `scrollIntoView: false` the page
  // could jump to the old caret before the line is selected.
  const select = (axis: 'row' | 'column', index: number) => (event: MouseEvent) =>
    editor
      .chain()
      .focus(null, { scrollIntoView: false })
      .command(selectLine(grid.pos, axis, index, event.shiftKey))
      .run()

  // The check of `mode` keeps a caret or a selection of rows from pressing column handles through
  // its own `left` and `right`. Labels count from 1, indices from 0.
  const columnHandle = (column: GridLine, index: number) => (
    <Control
      key={index}
      aria-label={i18n.t('editor:table.selectColumn', { n: index + 1 })}
      title={i18n.t('editor:table.selectColumnTitle')}
      aria-pressed={(mode === 'cols' || mode === 'table') && index >= firstColumn && index < right}
      hidden={!isInSight(column)}
      className="h-4 w-8 -translate-x-1/2"
      style={{ left: middle(column), top }}
      onClick={select('column', index)}
    >
      <GripHorizontal size={12} />
    </Control>
  )
  const rowHandle = (row: GridLine, index: number) => (
    <Control
      key={index}
      aria-label={
        index === 0 ? i18n.t('editor:table.selectFirstRow') : i18n.t('editor:table.selectRow', { n: index + 1 })
      }
      title={i18n.t('editor:table.selectRowTitle')}
      aria-pressed={(mode === 'rows' || mode === 'table') && index >= firstRow && index < bottom}
      className="h-7 w-4 -translate-y-1/2"
      style={{ left, top: middle(row) }}
      onClick={select('row', index)}
    >
      <GripVertical size={12} />
    </Control>
  )

  return (
    <>
      <Control
        aria-label={i18n.t('editor:table.selectTable')}
        title={i18n.t('editor:table.selectTableTitle')}
        aria-pressed={mode === 'table'}
        className="size-4"
        style={{ left, top }}
        onClick={() => editor.chain().focus(null, { scrollIntoView: false }).setNodeSelection(grid.pos).run()}
      >
        <Grid2x2 size={12} />
      </Control>
      {grid.cols.map(columnHandle)}
      {grid.rows.map(rowHandle)}
    </>
  )
}

function TableToolbar({ editor, grid, selected }: GridProps & { selected: Selected }) {
  // The anchor is state and not a ref because its arrival must cause a second render: the first
  // one draws just the box, and the popup follows once there is an element to hold on to.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  function button(id: TableActionId) {
    const Icon = ICONS[id]
    // Deleting the table is always marked as destructive, any other deletion just where it fits
    // what is selected. The id is also the key of the label's translation, so a new action needs a
    // text under the same name.
    const isDangerous = id === 'deleteTable' || id === DELETION_OF_MODE[selected.mode]
    return (
      <ToolbarButton
        key={id}
        icon={<Icon />}
        label={i18n.t(`editor:table.${id}`)}
        variant={isDangerous ? 'destructive-ghost' : 'ghost'}
        // Markdown has no row above the header.
        disabled={id === 'addRowBefore' && selected.top === 0}
        onClick={() => TABLE_ACTIONS[id](editor)}
      />
    )
  }
  // The toolbar is a popup, since the scrolling pane would cut it off above a table that begins the page.
  const box = {
    left: grid.left,
    top: grid.top - TABLE_HANDLE_GAP,
    width: grid.width,
    height: grid.height + TABLE_HANDLE_GAP,
  }
  // The box covers the table and the strip of column handles above it: a grid at 100 with a height
  // of 200 gives a box from 80 to 300, and the popup ends 6 pixels higher, at 74, clear of the
  // handles. As it lies over the cells, it must let the pointer through, or they could not be
  // clicked.
  return (
    <>
      <div ref={setAnchor} className="pointer-events-none absolute" style={box} />
      {anchor && (
        <CaretPopup
          anchor={anchor}
          side="top"
          sideOffset={6}
          role="presentation"
          className="w-auto rounded-bar in-data-anchor-hidden:invisible"
          style={{ maxWidth: grid.width }}
        >
          <Toolbar label={i18n.t('editor:table.toolbar')} className="shadow-none">
            {tableToolbarGroups[selected.mode].map((group, index) => (
              <Fragment key={group[0]}>
                {index > 0 && <ToolbarRule />}
                {group.map(button)}
              </Fragment>
            ))}
          </Toolbar>
        </CaretPopup>
      )}
    </>
  )
}

/**
 * Stays out of the Tab order. The props are spread last, so a caller can replace the defaults,
 * while its classes are merged with the shared ones. The pressed colours hang on `aria-pressed`
 * alone, which the "Add row" bar does not set.
 */
function Control({ className, ...props }: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      tabIndex={-1}
      className={cn(
        'absolute flex items-center justify-center rounded-badge bg-wash text-ink-3 transition-colors duration-120 hover:bg-press hover:text-ink aria-pressed:bg-accent aria-pressed:text-paper',
        className,
      )}
      {...props}
    />
  )
}
