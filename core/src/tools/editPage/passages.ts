// Puts a passage into a body so that the lines around it stay as they are. A model rarely copies the white space around
// a passage exactly, and one blank line too many turns the lower rows of a table into text.

import { lineAt } from '../../wiki/headerLines.ts'

/** The beginning of a table's row, also in a quotation. */
const TABLE_ROW = /^[ \t>]*\|/
/** The line below a table's head, without white space at its ends. */
const BELOW_TABLE_HEAD = /^\|?(?:[ \t]*:?-+:?[ \t]*\|)+(?:[ \t]*:?-+:?)?$/
const BREAK_BEFORE = /^[ \t]*\r?\n/
const BREAKS_BEFORE = /^(?:[ \t]*\r?\n)+/
const BREAK_AFTER = /\r?\n[ \t]*$/
const BREAKS_AFTER = /(?:\r?\n[ \t]*)+$/
const LIST_ITEM = /^[ \t]*(?:([-*+])|\d{1,9}([.)]))[ \t]/

/**
 * Replaces the text from `start` to `end`, which is `quoted` without the white space at its ends. Where nothing takes
 * the place of whole lines, their line end is removed too.
 */
export function replaceSpan(
  text: string,
  { start, end }: { start: number; end: number },
  quoted: string,
  written: string,
): string {
  const lineStart = text.lastIndexOf('\n', start - 1) + 1
  const rest = lineAt(text, end)
  const indentation = text.slice(lineStart, start)
  const [beginsLine, endsLine] = [indentation.trim() === '', rest.content.trim() === '']
  const lead = quoted.slice(0, quoted.length - quoted.trimStart().length)
  const trail = quoted.slice(quoted.trimEnd().length)

  // If the model quotes the indentation, it also writes the new one. The other white space around its quotation stays.
  const from = beginsLine && lead.endsWith(indentation) ? lineStart : start
  const outside = lead.slice(0, lead.length - (start - from))
  let passage = written.startsWith(outside) ? written.slice(outside.length) : written
  if (passage.endsWith(trail)) passage = passage.slice(0, passage.length - trail.length)
  // The passage may begin and end with line breaks that the page already has there. These are not written twice, unless
  // line breaks are all that the model adds.
  if (passage.trim() !== quoted.trim()) {
    const lineBefore = text.slice(text.lastIndexOf('\n', lineStart - 2) + 1, lineStart)
    const lineAfter = lineAt(text, end + rest.content.length + rest.end.length).content
    if (beginsLine) passage = passage.replace(needNoBlankLine(lineBefore, passage) ? BREAKS_BEFORE : BREAK_BEFORE, '')
    if (endsLine) passage = passage.replace(needNoBlankLine(lineAfter, passage) ? BREAKS_AFTER : BREAK_AFTER, '')
  }
  if (passage.trim() === '' && beginsLine && endsLine) {
    return text.slice(0, lineStart) + text.slice(end + rest.content.length + rest.end.length)
  }
  if (passage === '') {
    // A deleted sentence takes along the blank that was quoted with it, but only at one end: its neighbours stay apart.
    if (isBlank(trail[0]) && isBlank(text[end])) return text.slice(0, from) + text.slice(end + 1)
    if (isBlank(lead.at(-1)) && isBlank(text[from - 1])) return text.slice(0, from - 1) + text.slice(end)
  }
  return text.slice(0, from) + passage + text.slice(end)
}

const isBlank = (character: string | undefined): boolean => character === ' ' || character === '\t'

/** Returns true if the neighbour is blank, and between the rows of a table. */
function needNoBlankLine(neighbour: string, passage: string): boolean {
  return neighbour.trim() === '' || (TABLE_ROW.test(neighbour) && TABLE_ROW.test(passage.trim()))
}

/**
 * Adds a passage at the end of the body. Rows and items continue the table or the list at the end of the body. Anything
 * else becomes a block of its own.
 */
export function appendPassageTo(body: string, passage: string): string {
  const kept = body.trimEnd()
  if (kept === '') return `\n${passage}\n`
  const lastBlock = kept.split(/\n[ \t]*\r?\n/).at(-1) ?? ''
  return `${kept}${continuesTable(lastBlock, passage) || continuesList(lastBlock, passage) ? '\n' : '\n\n'}${passage}\n`
}

function continuesTable(block: string, passage: string): boolean {
  const lines = block.split(/\r?\n/)
  const [row = '', next = ''] = passage.split(/\r?\n/)
  const isTable =
    lines.some((line, at) => at > 0 && BELOW_TABLE_HEAD.test(line.trim())) && TABLE_ROW.test(lines.at(-1) ?? '')
  return isTable && TABLE_ROW.test(row) && !BELOW_TABLE_HEAD.test(next.trim())
}

function continuesList(block: string, passage: string): boolean {
  const [last, first] = [LIST_ITEM.exec(block), LIST_ITEM.exec(passage)]
  return last !== null && first !== null && last[1] === first[1] && last[2] === first[2]
}
