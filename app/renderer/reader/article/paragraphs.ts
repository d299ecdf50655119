// The paragraphs of an article: numbers them for positions, and divides a selection among them.

import type { BookRefBlock } from '../../editor/cite/clipboardRef.ts'
import { paraPosition, type ReaderPosition } from '../../library/position.ts'
import { readableContents } from './formulas.ts'

const PARAGRAPHS = 'p, h1, h2, h3, h4, h5, h6, li, blockquote'

/** Returns the paragraphs in their order. A paragraph inside another has a number of its own. */
export function numberParagraphs(text: HTMLElement): HTMLElement[] {
  const paragraphs = [...text.querySelectorAll<HTMLElement>(PARAGRAPHS)]
  for (const [index, paragraph] of paragraphs.entries()) paragraph.dataset.paraIndex = String(index)
  return paragraphs
}

export function paragraphAround(node: Node): HTMLElement | null {
  const element = node instanceof Element ? node : node.parentElement
  return element?.closest<HTMLElement>('[data-para-index]') ?? null
}

/**
 * Returns where the passage begins in the paragraph. If that is longer than the view, the position leads to the passage
 * itself.
 */
export function positionIn(paragraph: HTMLElement, passage: Range, scroller: HTMLElement): ReaderPosition {
  const index = Number(paragraph.dataset.paraIndex)
  if (!paragraph.contains(passage.startContainer)) return paraPosition(index)
  const { top, height } = paragraph.getBoundingClientRect()
  const isLong = height > scroller.clientHeight
  return paraPosition(index, isLong ? (passage.getBoundingClientRect().top - top) / height : 0)
}

/** Returns a block for each paragraph that the selection touches. */
export function selectionParagraphBlocks(range: Range, scroller: HTMLElement): BookRefBlock[] {
  return [...scroller.querySelectorAll<HTMLElement>('[data-para-index]')].flatMap((paragraph) => {
    const text = range.intersectsNode(paragraph) ? rangeTextWithin(range, paragraph) : ''
    return text.trim() ? { position: positionIn(paragraph, range, scroller), text } : []
  })
}

function rangeTextWithin(range: Range, element: Element): string {
  const part = document.createRange()
  part.selectNodeContents(element)
  if (range.compareBoundaryPoints(Range.START_TO_START, part) > 0)
    part.setStart(range.startContainer, range.startOffset)
  if (range.compareBoundaryPoints(Range.END_TO_END, part) < 0) part.setEnd(range.endContainer, range.endOffset)
  return readableContents(part).textContent ?? ''
}
