// Puts a passage into a body so that the lines around it stay as they are. One blank line too many would turn the lower
// rows of a table into text.

import { lineAt } from '../../wiki/headerLines.ts'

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
  if (!areWholeLines) return text.slice(0, from) + passage + text.slice(to)
  if (passage.trim() === '') return text.slice(0, lineStart) + text.slice(end + rest.content.length + rest.end.length)
  return text.slice(0, from) + passage.replace(OUTER_BREAKS, '') + text.slice(to)
}

/** Adds a passage at the end of the body: rows to the table that ends there, anything else as a block of its own. */
export function appendPassageTo(body: string, passage: string): string {
  const kept = body.trimEnd()
  if (kept === '') return `\n${passage}\n`
  const lastLine = kept.slice(kept.lastIndexOf('\n') + 1)
  const continuesTable = TABLE_ROW.test(lastLine) && TABLE_ROW.test(passage) && !TABLE_HEAD.test(passage)
  return `${kept}${continuesTable ? '\n' : '\n\n'}${passage}\n`
}
