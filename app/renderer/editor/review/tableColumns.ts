// Gives the three versions of a table that are being merged the same columns, so that their rows can be compared.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { blockPartners, haveCommonWords, wordsOfNode } from '../../wiki/review/blockPartners.ts'
import type { Versions } from '../../wiki/review/mergeLists.ts'
import { textOf } from './blockTexts.ts'

type Rows = readonly EditorNode[]

/** The column's index in each version; undefined if the version lacks it. */
type Column = Partial<Versions<number>>

/**
 * A column that one side added is empty in the other versions. A column that one side removed goes, unless the other
 * side wrote in it: then both sides have it again.
 */
export function withSameColumns(tables: Versions<Rows>): Versions<Rows> {
  const columns = mergedColumns(tables)
  function arranged(side: keyof Versions<Rows>): Rows {
    const inBase = blockPartners(tables[side], tables.base, { textOf, wordsOf: wordsOfNode })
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

function mergedColumns(tables: Versions<Rows>): Column[] {
  // A cell's text leaves out the alignment, which belongs to the column.
  const cellText = ({ content = [] }: EditorNode) => content.map(textOf).join('\n')
  const columnsOf = (rows: Rows): EditorNode[] =>
    (rows[0]?.content ?? []).map((_header, index) => ({
      type: 'tableColumn',
      content: rows.flatMap(({ content }) => content?.[index] ?? []),
    }))
  const filledTexts = ({ content = [] }: EditorNode) => content.filter((cell) => wordsOfNode(cell)).map(cellText)

  const baseColumns = columnsOf(tables.base)
  /** Looks up each column of the base in `rows`. A column in its place that has none of its words is a new one. */
  function columnsIn(rows: Rows): Array<{ place: number | undefined; isWritten: boolean }> {
    const columns = columnsOf(rows)
    const places = blockPartners(baseColumns, columns, {
      textOf: ({ content = [] }) => content.slice(0, 1).map(cellText).join(''),
      wordsOf: wordsOfNode,
      canBecome: haveCommonWords,
    })
    return baseColumns.map((old, index) => {
      const column = columns[places[index] ?? -1]
      const known = new Set(filledTexts(old))
      return { place: places[index], isWritten: column ? filledTexts(column).some((text) => !known.has(text)) : false }
    })
  }

  const [inOurs, inTheirs] = [columnsIn(tables.ours), columnsIn(tables.theirs)]
  const columns: Column[] = []
  const next = { ours: 0, theirs: 0 }
  function addNewUpTo(side: 'ours' | 'theirs', end: number): void {
    while (next[side] < end) columns.push({ [side]: next[side]++ })
  }

  for (const base of baseColumns.keys()) {
    const [our, their] = [inOurs[base], inTheirs[base]]
    const [ours, theirs] = [our?.place, their?.place]
    addNewUpTo('ours', ours ?? 0)
    addNewUpTo('theirs', theirs ?? 0)
    if (ours !== undefined) next.ours = ours + 1
    if (theirs !== undefined) next.theirs = theirs + 1
    const isInBoth = ours !== undefined && theirs !== undefined
    if (isInBoth || our?.isWritten || their?.isWritten) columns.push({ base, ours, theirs })
  }
  addNewUpTo('ours', tables.ours[0]?.content?.length ?? 0)
  addNewUpTo('theirs', tables.theirs[0]?.content?.length ?? 0)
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
