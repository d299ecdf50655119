// Puts a passage into a body so that the lines around it stay as they are. One blank line too many would turn the lower
// rows of a table into text.

import { lineAt } from '../../wiki/headerLines.ts'
import { BLOCK_ID_TAIL, LIST_MARKER } from '../../wikiMarkup.ts'

/** The line breaks at both ends of a passage. The model copies them or leaves them out, whatever it means. */
const OUTER_BREAKS = /^(?:[ \t]*\r?\n)+|(?:\r?\n[ \t]*)+$/g
const TABLE_ROW = /^[ \t]*\|/
const TABLE_HEAD = /^.*\r?\n[ \t|:-]+(?:\r?\n|$)/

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
  const old = quoted.replace(OUTER_BREAKS, '')
  const oldStart = start - (old.length - old.trimStart().length)
  const isExact = text.startsWith(old, oldStart)
  const [from, to] = isExact ? [oldStart, oldStart + old.length] : [start, end]
  const passage = isExact ? written : written.trim()

  const lineStart = text.lastIndexOf('\n', start - 1) + 1
  const rest = lineAt(text, end)
  const areWholeLines = text.slice(lineStart, start).trim() === '' && rest.content.trim() === ''
  if (!areWholeLines) {
    // The blanks around the passage stay where the new text has none, but none is left in front of a comma or the like. A
    // deletion takes one along if it was quoted.
    const keepsBlankBefore = passage === '' ? to > end : /^[^\s,.;:!?%)]/.test(passage)
    const keepsBlankAfter = /\S$/.test(passage)
    return text.slice(0, keepsBlankBefore ? start : from) + passage + text.slice(keepsBlankAfter ? end : to)
  }
  if (passage.trim() === '') return text.slice(0, lineStart) + text.slice(end + rest.content.length + rest.end.length)
  return text.slice(0, from) + passage.replace(OUTER_BREAKS, '') + text.slice(to)
}

/** Returns false in the middle of a line, and for a line that continues the paragraph above it. */
export function beginsParagraph(text: string, start: number): boolean {
  const [above = '', before = ''] = `\n${text.slice(0, start)}`.split('\n').slice(-2)
  return before.trim() === '' && (/^\s*(?:#|$)/.test(above) || LIST_MARKER.test(text.slice(start)))
}

/**
 * Adds the block ids that the model did not quote to the new text: a line that it repeats keeps its id, and the last id
 * stays at the end.
 */
export function withHiddenIds(written: string, quoted: string, passage: string): string {
  const shown = quoted.split(/\r?\n/)
  const stored = passage.split(/\r?\n/)
  const lines = new Map(shown.map((line, index) => [line, stored[index]]))
  const kept = written.replace(/^.+$/gm, (line) => lines.get(line) ?? line)
  const lastId = stored.at(-1)?.slice(shown.at(-1)?.length) ?? ''
  return kept.includes(lastId) || BLOCK_ID_TAIL.test(kept.trimEnd()) ? kept : kept.trimEnd() + lastId
}

/** Adds a passage at the end of the body: rows to the table that ends there, anything else as a block of its own. */
export function appendPassageTo(body: string, passage: string): string {
  const kept = body.trimEnd()
  if (kept === '') return `\n${passage}\n`
  const lastLine = kept.slice(kept.lastIndexOf('\n') + 1)
  const continuesTable = TABLE_ROW.test(lastLine) && TABLE_ROW.test(passage) && !TABLE_HEAD.test(passage)
  return `${kept}${continuesTable ? '\n' : '\n\n'}${passage}\n`
}
