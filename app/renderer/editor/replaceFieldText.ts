// Shows a text that was changed elsewhere in a plain text field that is in use. The caret and the selection stay with
// the words around them, and the caret's line stays where it is on the screen.

import { diffRuns, LINE_DIFF_MAX_CELLS } from '../wiki/review/sequenceDiff.ts'
import { wordTokens } from '../wiki/review/wordTokens.ts'
import { TOKEN_DIFF_MAX_CELLS } from './review/wordDiff.ts'

export function replaceFieldText(field: HTMLInputElement | HTMLTextAreaElement, text: string): void {
  const { value, selectionDirection, scrollTop, scrollHeight } = field
  const [caret, selectionEnd] = [field.selectionStart ?? 0, field.selectionEnd ?? 0]
  const [start, end] = [placeIn(text, value, caret), placeIn(text, value, selectionEnd)]
  // The text above the caret is replaced first, since only that moves the caret's line.
  field.value = text.slice(0, start) + value.slice(caret)
  const moved = field.scrollHeight - scrollHeight
  field.value = text
  field.setSelectionRange(start, end, selectionDirection ?? 'none')
  field.scrollTop = scrollTop + moved
}

/** Returns where a place in the old text lies in the new one. */
export function placeIn(text: string, old: string, place: number): number {
  // Most changes lie on one side of the place, which is quickly seen.
  const shared = sharedEnds(old, text)
  if (place < shared.start) return place
  if (place > old.length - shared.end) return place + text.length - old.length
  const [lines, newLines] = [old.split('\n'), text.split('\n')]
  if (lines.length * newLines.length > LINE_DIFF_MAX_CELLS) return Math.min(place, text.length)
  const line = old.slice(0, place).split('\n').length - 1
  const run = diffRuns(lines, newLines).findLast(({ from }) => from <= line)
  if (!run) return place
  const newStart = startOfLine(newLines, run.bFrom)
  if (line >= run.to) return place + startOfLine(newLines, run.bTo) - startOfLine(lines, run.to)
  // The caret goes to the end of the line above, so that the next words do not run into the line below the removed one.
  if (run.bFrom === run.bTo) return Math.max(newStart - 1, 0)
  const [changed, now] = [lines.slice(run.from, run.to).join('\n'), newLines.slice(run.bFrom, run.bTo).join('\n')]
  return newStart + placeBehindWord(now, changed, place - startOfLine(lines, run.from))
}

function placeBehindWord(text: string, old: string, place: number): number {
  const [words, newWords] = [wordTokens(old), wordTokens(text)]
  if (words.length * newWords.length > TOKEN_DIFF_MAX_CELLS) return Math.min(place, text.length)
  const word = wordTokens(old.slice(0, place)).length - 1
  const run = diffRuns(words, newWords).findLast(({ from }) => from <= word)
  if (!run) return place
  const newEnd = newWords.slice(0, run.bTo).join('').length
  return word < run.to ? newEnd : place + newEnd - words.slice(0, run.to).join('').length
}

function startOfLine(lines: readonly string[], index: number): number {
  return index === 0 ? 0 : lines.slice(0, index).join('\n').length + 1
}

/** Returns how much the texts have in common at their ends. What is equal at both ends counts only for the start. */
function sharedEnds(a: string, b: string): { start: number; end: number } {
  const shorter = Math.min(a.length, b.length)
  let start = 0
  while (start < shorter && a[start] === b[start]) start++
  let end = 0
  while (end < shorter - start && a[a.length - 1 - end] === b[b.length - 1 - end]) end++
  return { start, end }
}
