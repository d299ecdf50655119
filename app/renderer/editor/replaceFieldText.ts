// Shows a text that was changed elsewhere in a plain text field that is in use. The caret and the selection stay with
// the words around them, and the caret's line stays where it is on the screen.

import { blockPartners } from '../wiki/review/blockPartners.ts'
import { changedWords, restOfWord, wordsOfText } from './changedWords.ts'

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

/** Returns where a place in the old text lies in the new one. If its line was removed, that is the end of the one above. */
export function placeIn(text: string, old: string, place: number): number {
  const [lines, newLines] = [linesOf(old), linesOf(text)]
  const line = lines.findLastIndex(({ start }) => start <= place)
  const partners = blockPartners(lines, newLines, { textOf: ({ words }) => words, wordsOf: ({ words }) => words })
  const above = partners.findLastIndex((partner, index) => partner !== undefined && index <= line)
  const [was, now] = [lines[above], newLines[partners[above] ?? -1]]
  if (!was || !now) return 0
  const [end, behind] = [now.start + now.words.length, place - was.start - was.words.length]
  if (above !== line) return end
  if (behind <= 0) return now.start + placeInLine(now.words, was.words, place - was.start)
  // The place is in an empty line, or behind an indent.
  return end + Math.min(behind, text.slice(end).search(/\S|$/))
}

/** Leaves out empty lines, since all of them are alike. */
function linesOf(text: string): Array<{ words: string; start: number }> {
  return [...text.matchAll(/.*\S.*/g)].map(({ 0: words, index: start }) => ({ words, start }))
}

/** A place between two words never comes to lie inside a new one: the next letters would tear it. */
function placeInLine(text: string, old: string, place: number): number {
  const now = placeBesideWords(text, old, place)
  const wasInWord = restOfWord(old.slice(0, place), old.slice(place)) > 0
  return wasInWord ? now : now + restOfWord(text.slice(0, now), text.slice(now))
}

function placeBesideWords(text: string, old: string, place: number): number {
  const run = changedWords(wordsOfText(old), wordsOfText(text)).findLast(({ from }) => from < place)
  if (!run) return place
  const { from, to, bFrom, bTo } = run
  if (place > to) return bTo + place - to
  return bFrom + placeInWords(text.slice(bFrom, bTo), old.slice(from, to), place - from)
}

/** For a place in letters that were replaced, returns the one behind the new letters. */
function placeInWords(text: string, old: string, place: number): number {
  const shorter = Math.min(old.length, text.length)
  let start = 0
  while (start < shorter && old[start] === text[start]) start++
  if (place <= start) return place
  let end = 0
  while (end < shorter - start && old.at(-1 - end) === text.at(-1 - end)) end++
  return text.length - Math.min(end, old.length - place)
}
