// The lines of a pipe table as text.

import { INLINE_MATH } from '@quillmere/core/wiki/math.ts'
import { wikiLinkRegExp } from '@quillmere/core/wikiMarkup.ts'

/** A "|" that divides cells: it stands after an even number of backslashes. */
const BARE_PIPE = /(?<=(?:^|[^\\])(?:\\\\)*)\|/g
const LINK_CODE_OR_FORMULA = new RegExp(`${wikiLinkRegExp().source}|\`[^\`]+\`|${INLINE_MATH.source}`, 'g')

export function escapePipes(text: string): string {
  return text.replace(BARE_PIPE, '\\|')
}

export function rowLine(cells: readonly string[]): string {
  return `| ${cells.join(' | ')} |`
}

/** Returns the table as the writer would spell the same cells. */
export function normalizedTable(source: string): string {
  return source
    .split('\n')
    .filter((line) => line.trim() !== '')
    .map(cellsOf)
    .map((cells, row) => rowLine(row === 1 ? cells.map((cell) => cell.replace(/-+/, '---')) : cells))
    .join('\n')
}

/**
 * Escapes the pipes inside links, code and formulas in rows with too many cells: whoever wrote "[[Page|alias]]" there
 * meant one cell. Null when a row still has text beyond the last column.
 */
export function guardCellPipes(source: string): string | null {
  const lines = source.split('\n')
  const columnCount = cellsOf(lines[1] ?? '').length
  const fits = (line: string) => cellsOf(line).every((cell, column) => column < columnCount || cell === '')
  const guarded = lines.map((line) =>
    cellsOf(line).length > columnCount ? line.replace(LINK_CODE_OR_FORMULA, escapePipes) : line,
  )
  return guarded.every(fits) ? guarded.join('\n') : null
}

function cellsOf(line: string): string[] {
  const cells = line.trim().split(BARE_PIPE)
  if (cells[0] === '') cells.shift()
  if (cells.at(-1) === '') cells.pop()
  return cells.map((cell) => cell.trim())
}
