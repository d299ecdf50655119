// Tells what is selected in a table, and selects a cell, rows, columns or all of it.

import type { Command } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, NodeSelection, Selection } from '@tiptap/pm/state'
import { CellSelection, cellAround, TableMap } from '@tiptap/pm/tables'

export type TableSelectionMode = 'cursor' | 'cells' | 'rows' | 'cols' | 'table'

/** The selected rectangle, counted in cells; `bottom` and `right` lie just outside it. */
export interface TableSelectionInfo {
  pos: number
  node: Node
  mode: TableSelectionMode
  top: number
  bottom: number
  left: number
  right: number
}

/** Returns null outside a table. */
export function tableSelectionInfo({ selection }: EditorState): TableSelectionInfo | null {
  if (selection instanceof NodeSelection && isTable(selection.node)) {
    const { height, width } = TableMap.get(selection.node)
    return { pos: selection.from, node: selection.node, mode: 'table', top: 0, bottom: height, left: 0, right: width }
  }
  const cells = selection instanceof CellSelection ? selection : null
  const $head = cells?.$headCell ?? cellAround(selection.$head)
  if (!$head) return null
  const node = $head.node(-1)
  const start = $head.start(-1)
  const rectangle = TableMap.get(node).rectBetween((cells?.$anchorCell ?? $head).pos - start, $head.pos - start)
  return { pos: start - 1, node, mode: cells ? modeOf(cells) : 'cursor', ...rectangle }
}

export function isTable(node: Node | null | undefined): node is Node {
  return node?.type.spec.tableRole === 'table'
}

function modeOf(cells: CellSelection): TableSelectionMode {
  if (cells.isRowSelection()) return cells.isColSelection() ? 'table' : 'rows'
  return cells.isColSelection() ? 'cols' : 'cells'
}

/** Puts the caret into a cell. A row or column beyond the grid means the last one. */
export function placeCursorInCell(tablePos: number, row: number, column: number): Command {
  return ({ tr }) => {
    const cell = cellPos(tr.doc, tablePos, row, column)
    if (cell !== null) tr.setSelection(Selection.near(tr.doc.resolve(cell + 1)))
    return cell !== null
  }
}

/**
 * Selects a row or a column. With `extend`, also selects the lines between this one and where the selection in this
 * table began.
 */
export function selectLine(tablePos: number, axis: 'row' | 'column', index: number, extend: boolean): Command {
  return ({ state, tr }) => {
    const corner = extend ? anchorCorner(state, tablePos) : null
    const from = (axis === 'row' ? corner?.top : corner?.left) ?? index
    const cellOf = (line: number) =>
      axis === 'row' ? cellPos(tr.doc, tablePos, line, 0) : cellPos(tr.doc, tablePos, 0, line)
    const [anchor, head] = [cellOf(from), cellOf(index)]
    if (anchor === null || head === null) return false
    const select = axis === 'row' ? CellSelection.rowSelection : CellSelection.colSelection
    tr.setSelection(select(tr.doc.resolve(anchor), tr.doc.resolve(head)))
    return true
  }
}

function anchorCorner(state: EditorState, tablePos: number): { top: number; left: number } | null {
  const info = tableSelectionInfo(state)
  if (info?.pos !== tablePos) return null
  if (!(state.selection instanceof CellSelection)) return info
  return TableMap.get(info.node).findCell(state.selection.$anchorCell.pos - tablePos - 1)
}

function cellPos(doc: Node, tablePos: number, row: number, column: number): number | null {
  const table = doc.nodeAt(tablePos)
  if (!isTable(table)) return null
  const { map, width, height } = TableMap.get(table)
  const offset = map[Math.min(row, height - 1) * width + Math.min(column, width - 1)]
  return offset === undefined ? null : tablePos + 1 + offset
}
