// Reads the printed lines from the text that lies over the pages of a PDF.

import type { PrintedLine } from './printedParagraphs.ts'

/** The end of a line's first word, which in Chinese and Japanese is its first character. */
const WORD_END = /(?<=\S)\s|(?<=[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}])./u

interface Piece {
  element: Element
  left: number
  right: number
  top: number
  size: number
}

/** Returns all lines of the pages that the range touches. */
export function printedLines(scroller: Element, range: Range): PrintedLine[] {
  const pages = [...scroller.querySelectorAll('.pdf-page')]
  return pages.flatMap((page, index) => {
    const text = page.querySelector('.pdf-text')
    if (!text || !range.intersectsNode(text)) return []
    const corner = page.getBoundingClientRect()
    return elementsByLine(text).flatMap((elements) => lineOf(elements, corner, index, range) ?? [])
  })
}

function elementsByLine(text: Element): Element[][] {
  const lines: Element[][] = [[]]
  for (const element of text.querySelectorAll('span, br')) {
    if (element.matches('br')) lines.push([])
    else lines.at(-1)?.push(element)
  }
  return lines
}

function lineOf(elements: readonly Element[], corner: DOMRect, page: number, range: Range): PrintedLine | null {
  const pieces = elements.map((element): Piece => {
    const { left, right, top, height } = element.getBoundingClientRect()
    return { element, left: left - corner.left, right: right - corner.left, top: top - corner.top, size: height }
  })
  const words = pieces.filter(({ element }) => element.textContent.trim())
  const [longest] = words.toSorted((a, b) => b.element.textContent.length - a.element.textContent.length)
  if (!longest) return null
  return {
    page,
    cells: cellsOf(words, longest.size),
    top: longest.top,
    size: longest.size,
    isMonospaced: words.every(({ element }) => (element as HTMLElement).style.fontFamily.includes('monospace')),
    text: elements.map(({ textContent }) => textContent).join(''),
    firstWordWidth: firstWordWidth(words, longest.size),
    selected: elements.map((element) => selectedText(element, range)).join(''),
  }
}

/** Measured, since a word of wide letters is much wider than its share of the line. It may consist of several pieces. */
function firstWordWidth(words: readonly Piece[], size: number): number {
  const start = words[0]?.left ?? 0
  let end = start
  for (const { element, left, right } of words) {
    const length = element.textContent.search(WORD_END)
    const isApart = left - end > size / 10 || (left > start && /^\s/.test(element.textContent))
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
  const blanks = gaps.filter((gap) => gap > size / 10)
  const hasUsualBlanks = words.some(({ element }) => /\S\s+\S/.test(element.textContent))
  const usual = hasUsualBlanks || blanks.length < 2 ? size * 0.3 : Math.min(3 * size, ...blanks)
  const cells: Array<{ left: number; right: number }> = []
  for (const [index, { left, right }] of words.entries()) {
    const last = cells.at(-1)
    const gap = gaps[index - 1] ?? 0
    if (last && gap < Math.max(size, 1.6 * usual)) last.right = Math.max(last.right, right)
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
