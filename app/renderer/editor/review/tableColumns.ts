// Gives the three versions of a table that are being merged the same columns, so that their rows can be compared.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { counterparts } from '../../wiki/review/sequenceDiff.ts'
import { areAlike, containerPartners } from './blockPartners.ts'

/** `ours` and `theirs` were both made from `base`. */
export interface Versions<T> {
  base: T
  ours: T
  theirs: T
}

type Rows = readonly EditorNode[]
type TextOf = (node: EditorNode) => string

/** Where a column stands in each version; undefined where that lacks it. */
type Column = Partial<Versions<number>>

/**
 * Columns that one side added are empty in the others. One that a side removed goes, unless the other side wrote in
 * it: then it is back on both.
 */
export function withSameColumns(tables: Versions<Rows>, textOf: TextOf): Versions<Rows> {
  const columns = mergedColumns(tables, textOf)
  function arranged(side: keyof Versions<Rows>): Rows {
    const inBase = containerPartners(tables[side], tables.base, textOf)
    return tables[side].map((row, index) => {
      const baseRow = tables.base[inBase[index] ?? -1]
      const content = columns.map((column) => {
        const cell = row.content?.[column[side] ?? -1] ?? baseRow?.content?.[column.base ?? -1]
        return cell ?? emptyCell(tables, column, row)
      })
      return { ...row, content }
    })
  }
  return { base: arranged('base'), ours: arranged('ours'), theirs: arranged('theirs') }
}

/** Only a pasted table has joined cells, until it is saved. */
export function hasJoinedCells({ type, content = [] }: EditorNode): boolean {
  const cells = type === 'table' ? content.flatMap((row) => row.content ?? []) : []
  return cells.some(({ attrs }) => (attrs?.colspan ?? 1) !== 1 || (attrs?.rowspan ?? 1) !== 1)
}

function mergedColumns(tables: Versions<Rows>, textOf: TextOf): Column[] {
  // Without the alignment, which is the column's.
  const cellTexts = ({ content = [] }: EditorNode) => content.map(textOf).join('\n')
  const headers = (rows: Rows) => (rows[0]?.content ?? []).map(cellTexts)
  const isFilled = ({ content }: EditorNode) => content?.some((block) => block.content)
  const textsAt = (rows: Rows, column = -1) =>
    rows
      .flatMap(({ content }) => content?.[column] ?? [])
      .filter(isFilled)
      .map(cellTexts)

  const headerAt = (rows: Rows, column = -1) => rows[0]?.content?.[column]?.content?.[0]
  /** For each column of the base. One with another header is the same if that is alike, or if some cells are equal. */
  function columnsIn(rows: Rows): Array<{ place: number | undefined; isWritten: boolean }> {
    const [old, now] = [headers(tables.base), headers(rows)]
    return counterparts(old, now).map((place, index) => {
      const known = new Set(textsAt(tables.base, index))
      const texts = textsAt(rows, place)
      const isSame =
        old[index] === now[place ?? -1] ||
        areAlike(headerAt(tables.base, index), headerAt(rows, place)) ||
        texts.some((text) => known.has(text))
      return { place: isSame ? place : undefined, isWritten: isSame && texts.some((text) => !known.has(text)) }
    })
  }

  const [inOurs, inTheirs] = [columnsIn(tables.ours), columnsIn(tables.theirs)]
  const columns: Column[] = []
  const next = { ours: 0, theirs: 0 }
  function addNewUpTo(side: 'ours' | 'theirs', end: number): void {
    while (next[side] < end) columns.push({ [side]: next[side]++ })
  }

  for (const base of headers(tables.base).keys()) {
    const [our, their] = [inOurs[base], inTheirs[base]]
    const [ours, theirs] = [our?.place, their?.place]
    addNewUpTo('ours', ours ?? 0)
    addNewUpTo('theirs', theirs ?? 0)
    if (ours !== undefined) next.ours = ours + 1
    if (theirs !== undefined) next.theirs = theirs + 1
    const isInBoth = ours !== undefined && theirs !== undefined
    if (isInBoth || our?.isWritten || their?.isWritten) columns.push({ base, ours, theirs })
  }
  addNewUpTo('ours', headers(tables.ours).length)
  addNewUpTo('theirs', headers(tables.theirs).length)
  return columns
}

/** Returns an empty cell with the alignment that its column has where it stands; in the first row, a header cell. */
function emptyCell({ base, ours, theirs }: Versions<Rows>, column: Column, row: EditorNode): EditorNode {
  const model = [
    [base, column.base],
    [ours, column.ours],
    [theirs, column.theirs],
  ] as const
  const filled = model.flatMap(([rows, at]) => rows[0]?.content?.[at ?? -1] ?? [])[0]
  return {
    type: row.content?.[0]?.type ?? 'tableCell',
    attrs: { colspan: 1, rowspan: 1, colwidth: null, align: null, ...filled?.attrs },
    content: [{ type: 'paragraph', attrs: { blockId: null } }],
  }
}
