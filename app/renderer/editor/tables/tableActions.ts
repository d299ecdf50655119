// The actions of a table's buttons and keys. Each action is one step of the history, and returns whether it ran.

import { type Editor, Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { deleteCellSelection, TableMap } from '@tiptap/pm/tables'
import { i18n } from '../../i18n/index.ts'
import { deleteWithUndo } from '../undoableDeletion.ts'
import {
  isTable,
  placeCursorInCell,
  type TableSelectionInfo,
  type TableSelectionMode,
  tableSelectionInfo,
} from './tableSelection.ts'

type TableAction = (editor: Editor) => boolean
type Addition = 'addRowBefore' | 'addRowAfter' | 'addColumnBefore' | 'addColumnAfter'

/**
 * Lies beyond every grid, so `placeCursorInCell` clamps it to the last row or column.
 */
const LAST = Number.POSITIVE_INFINITY

/** The actions by name, which is also the key of the action's label. */
export const TABLE_ACTIONS = {
  addRowBefore: addition('addRowBefore', ({ top, left }) => [top, left]),
  addRowAfter: addition('addRowAfter', ({ bottom, left }) => [bottom, left]),
  addColumnBefore: addition('addColumnBefore', ({ top, left }) => [top, left]),
  addColumnAfter: addition('addColumnAfter', ({ top, right }) => [top, right]),
  // Acts on a cell selection only. With a bare caret, or a table selected as a node,
  // `deleteCellSelection` returns false and nothing is cleared.
  clearCells: (editor) =>
    editor
      .chain()
      .focus()
      .command(({ state, dispatch }) => deleteCellSelection(state, dispatch))
      .run(),
  deleteRow: deletion('deleteRow', 'rowDeleted', ({ top, bottom, node }) => bottom - top === TableMap.get(node).height),
  deleteColumn: deletion(
    'deleteColumn',
    'columnDeleted',
    ({ left, right, node }) => right - left === TableMap.get(node).width,
  ),
  deleteTable,
} satisfies Record<string, TableAction>

export type TableActionId = keyof typeof TABLE_ACTIONS

const ADD_ROW: TableActionId[] = ['addRowBefore', 'addRowAfter']
const ADD_COLUMN: TableActionId[] = ['addColumnBefore', 'addColumnAfter']

/**
 * Each inner array is one group. A table selected as a node is no cell selection, so `clearCells`
 * would do nothing there, and `table` does not list it.
 */
export const tableToolbarGroups: Readonly<Record<TableSelectionMode, TableActionId[][]>> = {
  cursor: [],
  rows: [ADD_ROW, ['clearCells'], ['deleteRow'], ['deleteTable']],
  cols: [ADD_COLUMN, ['clearCells'], ['deleteColumn'], ['deleteTable']],
  cells: [ADD_ROW, ADD_COLUMN, ['clearCells'], ['deleteRow', 'deleteColumn'], ['deleteTable']],
  table: [ADD_ROW, ADD_COLUMN, ['deleteRow', 'deleteColumn'], ['deleteTable']],
}

/** The actions of Backspace and Delete for each kind of selection. */
export const DELETION_OF_MODE: Partial<Record<TableSelectionMode, TableActionId>> = {
  rows: 'deleteRow',
  cols: 'deleteColumn',
  table: 'deleteTable',
}

/**
 * The priority puts these keys ahead of extensions with a lower one. A handler that returns false
 * leaves the key to the next.
 */
export const tableKeys = Extension.create({
  name: 'tableKeys',
  priority: 1000,
  addKeyboardShortcuts: () => ({
    Backspace: ({ editor }) => deleteSelectedLines(editor),
    Delete: ({ editor }) => deleteSelectedLines(editor),
    Escape: ({ editor }) => collapseTableSelection(editor),
  }),
  onBlur() {
    collapseTableSelection(this.editor)
  },
})

/**
 * Makes the first row of every table its header, also after a paste or a deletion. Markdown has no other table: an
 * empty row would be written above it.
 */
export const headerRow = Extension.create({
  name: 'headerRow',
  addProseMirrorPlugins: () => [
    new Plugin({
      // `tr` is read from the new state once, so the changes to all tables gather in one
      // transaction.
      appendTransaction(transactions, _before, { doc, schema, tr }) {
        if (!transactions.some(({ docChanged }) => docChanged)) return null
        doc.descendants((node, pos) => {
          const cells = isTable(node) ? node.firstChild : null
          // `pos` is before the table, + 1 before its first row, and + 2 before that row's first
          // cell. In a table at 0 whose first cell has size 5, the second cell is at 0 + 2 + 5 =
          // 7. `setNodeMarkup` keeps sizes here, so positions from `doc` stay right while `tr`
          // changes.
          cells?.forEach(({ type, attrs }, offset) => {
            if (type.name === 'tableCell') tr.setNodeMarkup(pos + 2 + offset, schema.nodes.tableHeader, attrs)
          })
          // Goes on into containers, which may hold a table, but not into the content of a text
          // block.
          return !node.isTextblock
        })
        return tr.docChanged ? tr : null
      },
    }),
  ],
})

/**
 * Adds a row at the end of a table. It need not hold the selection: the bar also stands under one that is only hovered.
 */
export function appendRow(editor: Editor, tablePos: number): boolean {
  // Runs twice, each time on the document of that moment: with three rows it goes first to row 2,
  // then to row 3, the new one.
  const toLastRow = placeCursorInCell(tablePos, LAST, 0)
  return editor.chain().focus().command(toLastRow).addRowAfter().command(toLastRow).run()
}

/**
 * `newCell` works on the grid before the change. `bottom` lies just outside the selection, so it
 * is the index of a row added after it: with rows 1 and 2 selected, both are 3.
 */
function addition(
  command: Addition,
  newCell: (info: TableSelectionInfo) => [row: number, column: number],
): TableAction {
  return (editor) => {
    const info = tableSelectionInfo(editor.state)
    if (!info) return false
    const chain = editor.chain().focus()
    // A table selected as a node gives the commands no cell to start from. From the last cell,
    // `addColumnAfter` adds behind the last column.
    if (info.mode === 'table') chain.command(placeCursorInCell(info.pos, LAST, LAST))
    return chain[command]()
      .command(placeCursorInCell(info.pos, ...newCell(info)))
      .run()
  }
}

function deletion(
  command: 'deleteRow' | 'deleteColumn',
  notice: 'rowDeleted' | 'columnDeleted',
  leavesNothing: (info: TableSelectionInfo) => boolean,
): TableAction {
  return (editor) => {
    const info = tableSelectionInfo(editor.state)
    if (!info) return false
    // The table commands refuse to delete every row or column, so a selection that spans them all
    // removes the table itself.
    if (leavesNothing(info)) return deleteTable(editor)
    // The caret's cell is clamped: when rows 1 and 2 of three go, `top` is 1 and the caret lands
    // in row 0.
    return deleteWithUndo(editor, i18n.t(`editor:table.${notice}`), (chain) =>
      chain[command]().command(placeCursorInCell(info.pos, info.top, info.left)),
    )
  }
}

function deleteTable(editor: Editor): boolean {
  const info = tableSelectionInfo(editor.state)
  if (!info) return false
  return deleteWithUndo(editor, i18n.t('editor:table.tableDeleted'), (chain) =>
    chain.deleteRange({ from: info.pos, to: info.pos + info.node.nodeSize }),
  )
}

function deleteSelectedLines(editor: Editor): boolean {
  // Outside a table, with a bare caret or with a loose block of cells, no action is found and the
  // key keeps its other meaning.
  const action = DELETION_OF_MODE[tableSelectionInfo(editor.state)?.mode ?? 'cursor']
  return action !== undefined && TABLE_ACTIONS[action](editor)
}

function collapseTableSelection(editor: Editor): boolean {
  const info = tableSelectionInfo(editor.state)
  if (!info || info.mode === 'cursor') return false
  return editor.commands.command(placeCursorInCell(info.pos, info.top, info.left))
}
