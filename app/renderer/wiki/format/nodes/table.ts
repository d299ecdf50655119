// Pipe tables. A table remembers its source and is written as that for as long as no cell has changed.

import type { JSONContent, MarkdownParseHelpers, MarkdownRendererHelpers, MarkdownToken } from '@tiptap/core'
import { Table } from '@tiptap/extension-table'
import { codeSpan } from '../syntax/inlineWriter.ts'
import { escapePipes, normalizedTable, rowLine } from '../syntax/tableRows.ts'
import { oneLine, plainTextOf, withLineBreaks } from './starterSet.ts'

const ALIGNMENT_CELLS: Record<string, string> = { left: ':---', right: '---:', center: ':---:' }

type Row = Array<JSONContent | undefined>

export const WikiTable = Table.extend({
  addAttributes() {
    return { ...this.parent?.(), wikiRaw: { default: null, rendered: false, parseHTML: () => null } }
  },
  // The framework's tokenizer splits the whole rest of the page into lines at every paragraph.
  markdownTokenizer: null as never,
  parseMarkdown: (token, helpers) => ({
    type: 'table',
    attrs: { wikiRaw: token.raw?.replace(/\n+$/, '') },
    content: [
      parseRow('tableHeader', token.header, helpers),
      ...token.rows.map((cells: MarkdownToken[]) => parseRow('tableCell', cells, helpers)),
    ],
  }),
  renderMarkdown(node, helpers) {
    const text = tableToMarkdown(node, (cell) => cellMarkdown(cell, helpers))
    const source = node.attrs?.wikiRaw
    return typeof source === 'string' && normalizedTable(source) === text ? source : text
  },
})

export function tableToMarkdown(table: JSONContent, writeCell: (cell: JSONContent) => string): string {
  const rows = cellsByColumn(table)
  const [firstRow] = rows
  if (!firstRow) return ''
  const columns = Array.from({ length: rows.reduce((most, row) => Math.max(most, row.length), 0) }, (_, index) => index)
  const line = (row: Row) =>
    rowLine(columns.map((column) => (row[column] ? escapePipes(oneLine(writeCell(row[column]))) : '')))
  const alignments = columns.map((column) => {
    const align = rows.find((row) => row[column]?.attrs?.align)?.[column]?.attrs?.align
    return ALIGNMENT_CELLS[align] ?? '---'
  })
  const hasHeader = firstRow.some((cell) => cell?.type === 'tableHeader')
  return [line(hasHeader ? firstRow : []), rowLine(alignments), ...rows.slice(hasHeader ? 1 : 0).map(line)].join('\n')
}

/**
 * Returns the cells by row and column. A pasted table may have merged cells, which markdown lacks. The places that they
 * cover stay empty, so no cell changes its column.
 */
function cellsByColumn({ content = [] }: JSONContent): Row[] {
  const rows = content.map((): Row => [])
  for (const [top, { content: cells = [] }] of content.entries()) {
    let left = 0
    for (const cell of cells) {
      while (left in (rows[top] ?? [])) left++
      const { colspan = 1, rowspan = 1 } = cell.attrs ?? {}
      for (const row of rows.slice(top, top + Math.max(rowspan, 1))) {
        for (let column = left; column < left + colspan; column++) row[column] = undefined
      }
      ;(rows[top] as Row)[left] = cell
    }
  }
  return rows
}

/** Writes a cell, which holds only lines of text: a heading gets no hashes, and a line of code becomes a code span. */
function cellMarkdown({ content = [] }: JSONContent, helpers: MarkdownRendererHelpers): string {
  const codeLines = (code: JSONContent) => plainTextOf(code).split('\n').filter(Boolean).map(codeSpan).join('\n')
  // A backslash alone, with another line below, is how a paragraph spells an empty line.
  const textLines = (text = '') => text.replaceAll('\n\n', '\n').replace(/^\\\n/gm, '\n')
  return content
    .map((child) => (child.type === 'heading' ? { ...child, type: 'paragraph' } : child))
    .map((child, index) =>
      child.type === 'codeBlock' ? codeLines(child) : textLines(helpers.renderChild?.(child, index)),
    )
    .filter(Boolean)
    .join('\n')
}

function parseRow(type: string, cells: MarkdownToken[], helpers: MarkdownParseHelpers): JSONContent {
  const content = cells.map(({ align, tokens = [] }) => ({
    type,
    attrs: { align },
    content: [{ type: 'paragraph', content: withLineBreaks(helpers.parseInline(tokens)) }],
  }))
  return { type: 'tableRow', content }
}
