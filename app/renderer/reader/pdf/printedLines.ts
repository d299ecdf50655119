// Reads the printed lines from the text that lies over the pages of a PDF.

import { lineStarts } from './initials.ts'
import { type PlacedText, withoutPageNumber } from './pageNumber.ts'
import type { PrintedLine } from './printedParagraphs.ts'

// The distances below are in multiples of the letters' height.

/** The least gap between two words. Pieces closer to each other may be one word. */
const APART = 0.1
const USUAL_BLANK = 0.3
const WIDEST_BLANK = 3
/** A gap divides two cells if it is at least this wide, and this many times as wide as the line's usual blank. */
const NARROWEST_GAP = 1
const NARROWEST_GAP_IN_BLANKS = 1.6

/** The end of a line's first word, which in Chinese and Japanese is its first character. */
const WORD_END = /(?<=\S)\s|(?<=[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}])./u

interface Piece extends PlacedText {
  element: Element
  top: number
}

/** Returns all lines of the pages that the range touches. */
export function printedLines(scroller: Element, range: Range): PrintedLine[] {
  return [...scroller.querySelectorAll('.pdf-page')].flatMap((page, index) => {
    const text = page.querySelector('.pdf-text')
    if (!text || !range.intersectsNode(text)) return []
    const lines = withoutPageNumber(piecesByLine(text, page.getBoundingClientRect()))
    const starts = lineStarts(lines)
    return lines.flatMap((pieces, line) => lineOf(pieces, starts[line] ?? 0, index, range) ?? [])
  })
}

function piecesByLine(text: Element, corner: DOMRect): Piece[][] {
  const lines: Piece[][] = [[]]
  for (const element of text.querySelectorAll('span, br')) {
    if (element.matches('br')) {
      lines.push([])
      continue
    }
    const { left, right, top, height } = element.getBoundingClientRect()
    lines.at(-1)?.push({
      element,
      text: element.textContent,
      left: left - corner.left,
      right: right - corner.left,
      top: top - corner.top,
      size: height,
    })
  }
  return lines
}

function lineOf(pieces: readonly Piece[], left: number, page: number, range: Range): PrintedLine | null {
  const words = pieces.filter(({ text }) => text.trim())
  const [longest] = words.toSorted((a, b) => b.text.length - a.text.length)
  if (!longest) return null
  const [first, ...cells] = cellsOf(words, longest.size)
  return {
    page,
    cells: first ? [{ ...first, left }, ...cells] : [],
    top: longest.top,
    size: longest.size,
    isMonospaced: words.every(({ element }) => (element as HTMLElement).style.fontFamily.includes('monospace')),
    text: pieces.map(({ text }) => text).join(''),
    firstWordWidth: firstWordWidth(words, longest.size),
    selected: joinPieces(
      pieces.map((piece) => ({ ...piece, text: selectedText(piece.element, range) })),
      longest.size,
    ),
  }
}

/** Puts a blank where a wide gap has none in the file: the number of a line would join a year at its end. */
export function joinPieces(pieces: readonly PlacedText[], size: number): string {
  return pieces.reduce((joined, { text, left, right }, index) => {
    const before = pieces[index - 1]
    const gap = before ? Math.max(left - before.right, before.left - right) : 0
    const needsBlank = gap > NARROWEST_GAP * size && /\S$/.test(joined) && /^\S/.test(text)
    return joined + (needsBlank ? ' ' : '') + text
  }, '')
}

/**
 * Measures the first word of a line, since a word of wide letters is much wider than its share of the line. It may
 * consist of several pieces.
 */
function firstWordWidth(words: readonly Piece[], size: number): number {
  const start = words[0]?.left ?? 0
  let end = start
  for (const { element, text, left, right } of words) {
    const length = text.search(WORD_END)
    const isApart = left - end > APART * size || (left > start && /^\s/.test(text))
    if (isApart) break
    if (length >= 0) return left + widthOfStart(element, length) - start
    end = right
  }
  return end - start
}

function widthOfStart(element: Element, length: number): number {
  const range = document.createRange()
  range.setStart(element.firstChild ?? element, 0)
  range.setEnd(element.firstChild ?? element, length)
  return range.getBoundingClientRect().width
}

/**
 * Divides a line at its wide gaps. In justified text all gaps are wide, so the usual one is measured first; those of a
 * table row are wider still.
 */
function cellsOf(words: readonly Piece[], size: number): PrintedLine['cells'] {
  const gaps = words.slice(1).map(({ left }, index) => left - (words[index]?.right ?? 0))
  const blanks = gaps.filter((gap) => gap > APART * size)
  const hasUsualBlanks = words.some(({ text }) => /\S\s+\S/.test(text))
  const usual = hasUsualBlanks || blanks.length < 2 ? USUAL_BLANK * size : Math.min(WIDEST_BLANK * size, ...blanks)
  const cells: Array<{ left: number; right: number }> = []
  for (const [index, { left, right }] of words.entries()) {
    const last = cells.at(-1)
    const gap = gaps[index - 1] ?? 0
    if (last && gap < Math.max(NARROWEST_GAP * size, NARROWEST_GAP_IN_BLANKS * usual))
      last.right = Math.max(last.right, right)
    else cells.push({ left, right })
  }
  return cells
}

function selectedText(element: Element, range: Range): string {
  const text = element.firstChild
  if (!(text instanceof Text) || !range.intersectsNode(text)) return ''
  const start = text === range.startContainer ? range.startOffset : 0
  return text.data.slice(start, text === range.endContainer ? range.endOffset : undefined)
}
