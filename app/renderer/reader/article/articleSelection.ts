// Reads the selection in an article, for the actions beside it and for the clipboard.

import { isCodeLines } from '../../editor/codeOrProse.ts'
import { paraPosition, type ReaderPosition } from '../../library/position.ts'
import { writeRefToClipboard } from '../reference/copyWithSource.ts'
import { selectionAnchor } from '../selection/placement.ts'
import type { ReaderSelection } from '../types.ts'
import { aroundFormulas, readableContents } from './formulas.ts'
import { paragraphAround, positionIn, selectionParagraphBlocks } from './paragraphs.ts'

/**
 * Returns null when nothing is selected in the article. A passage outside every paragraph gets the position `current`.
 */
export function selectedPassage(scroller: HTMLElement, current: number): ReaderSelection | null {
  const selected = selectedIn(scroller)
  if (!selected) return null
  const { range, text } = selected
  return {
    cfiRange: positionOf(range, scroller, current),
    selectedText: text.trim(),
    contextSentence: text.trim(),
    ...selectionAnchor(range.getBoundingClientRect(), scroller.getBoundingClientRect()),
  }
}

function positionOf(range: Range, scroller: HTMLElement, current: number): ReaderPosition {
  const paragraph = paragraphAround(range.startContainer)
  return paragraph ? positionIn(paragraph, range, scroller) : paraPosition(current)
}

/**
 * Copies the selected paragraphs with their places. Returns whether it has filled the clipboard: the copy event's
 * default must then be prevented.
 */
export function copyParagraphs(clipboard: DataTransfer, scroller: HTMLElement, bookId: string, current: number) {
  const selected = selectedIn(scroller)
  if (!selected) return false
  const { range, text } = selected
  const blocks = selectionParagraphBlocks(range, scroller)
  if (blocks.length === 0) blocks.push({ position: positionOf(range, scroller, current), text })
  writeRefToClipboard(clipboard, { v: 1, kind: 'book', bookId, blocks }, htmlOf(range, text), text)
  return true
}

/** Returns the range as HTML, with the table or the code whose rows or lines it holds: a range leaves these out. */
function htmlOf(range: Range, text: string): string {
  const holder = holderOf(range)
  const { commonAncestorContainer: common } = range
  const element = common instanceof Element ? common : common.parentElement
  const around = element?.closest(isCodeLines(text) ? 'td, th, caption, table, pre' : 'td, th, caption, table')
  if (!around?.matches('table, pre')) return holder.innerHTML
  const whole = around.cloneNode() as Element
  whole.append(...holder.childNodes)
  return whole.outerHTML
}

function selectedIn(element: HTMLElement): { range: Range; text: string } | null {
  const selection = getSelection()
  if (!selection || selection.isCollapsed) return null
  const range = aroundFormulas(selection.getRangeAt(0))
  const text = textOf(selection, range)
  return text.trim() && element.contains(range.startContainer) ? { range, text } : null
}

/** Returns the text as it is laid out, with its line breaks. */
function textOf(selection: Selection, range: Range): string {
  if (!range.cloneContents().querySelector('.katex')) return selection.toString()
  const holder = holderOf(range)
  document.body.append(holder)
  // biome-ignore lint/performance/useDomNodeTextContent: only the laid out text has line breaks
  const text = holder.innerText
  holder.remove()
  return text
}

function holderOf(range: Range): HTMLElement {
  const holder = document.createElement('div')
  holder.append(readableContents(range))
  return holder
}
