// The paragraphs of an article: numbers them for positions, and divides a selection among them.

import type { BookRefBlock } from '../../editor/cite/clipboardRef.ts'
import { paraPosition } from '../../library/position.ts'
import { readableContents } from './formulas.ts'

const PARAGRAPHS = 'p, h1, h2, h3, h4, h5, h6, li, blockquote'

/** Returns the paragraphs in their order. A paragraph inside another has a number of its own. */
export function numberParagraphs(text: HTMLElement): HTMLElement[] {
  const paragraphs = [...text.querySelectorAll<HTMLElement>(PARAGRAPHS)]
  for (const [index, paragraph] of paragraphs.entries()) paragraph.dataset.paraIndex = String(index)
  return paragraphs
}

/** Returns the number of the paragraph around a node, or null for a node outside every paragraph. */
export function paragraphIndexOf(node: Node): number | null {
  const element = node instanceof Element ? node : node.parentElement
  const paragraph = element?.closest<HTMLElement>('[data-para-index]')
  return paragraph ? Number(paragraph.dataset.paraIndex) : null
}

/** Returns a block for each paragraph that the selection touches. */
export function selectionParagraphBlocks(range: Range, article: Element): BookRefBlock[] {
  return [...article.querySelectorAll('[data-para-index]')].flatMap((paragraph) => {
    const text = range.intersectsNode(paragraph) ? rangeTextWithin(range, paragraph) : ''
    return text.trim() ? { position: paraPosition(paragraphIndexOf(paragraph) ?? 0), text } : []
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
