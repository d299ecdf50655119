// What is selected in an article: for the actions beside it, and for the clipboard.

import { paraPosition } from '../progress/readerPosition.ts'
import { rangeHtml, writeRefToClipboard } from '../reference/copyWithSource.ts'
import { selectionAnchor } from '../selection/placement.ts'
import type { ReaderSelection } from '../types.ts'
import { readableRange } from './formulas.ts'
import { paragraphIndexOf, selectionParagraphBlocks } from './paragraphs.ts'

/** Null when nothing is selected there. `current` stands in for a passage outside every paragraph. */
export function selectedPassage(scroller: HTMLElement, current: number): ReaderSelection | null {
  const selected = selectedIn(scroller)
  if (!selected) return null
  const selectedText = selected.text.trim()
  return {
    cfiRange: paraPosition(paragraphIndexOf(selected.range.startContainer) ?? current),
    ...{ selectedText, contextSentence: selectedText },
    ...selectionAnchor(selected.range.getBoundingClientRect(), scroller.getBoundingClientRect()),
  }
}

/** Answers whether it wrote, and the event's default is to be prevented. */
export function copyParagraphs(
  clipboard: DataTransfer,
  article: HTMLElement,
  bookId: string,
  current: number,
): boolean {
  const selected = selectedIn(article)
  if (!selected) return false
  const { range, text } = selected
  const blocks = selectionParagraphBlocks(range, article)
  if (blocks.length === 0)
    blocks.push({ position: paraPosition(paragraphIndexOf(range.startContainer) ?? current), text })
  writeRefToClipboard(clipboard, { v: 1, kind: 'book', bookId, blocks }, rangeHtml(readableRange(range)), text)
  return true
}

function selectedIn(element: HTMLElement): { range: Range; text: string } | null {
  const selection = getSelection()
  const text = selection?.toString()
  if (!selection || selection.isCollapsed || !text?.trim()) return null
  const range = selection.getRangeAt(0)
  return element.contains(range.startContainer) ? { range, text } : null
}
