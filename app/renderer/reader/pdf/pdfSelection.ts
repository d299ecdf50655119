// Text that is selected on the pages of a PDF, and where it stands.

import { pagePosition } from '../progress/readerPosition.ts'
import { selectionAnchor } from '../selection/placement.ts'
import type { ReaderPosition, ReaderSelection } from '../types.ts'

/** Null when nothing is selected there. */
export function selectedPassage(scroller: HTMLElement): ReaderSelection | null {
  const selection = getSelection()
  const position = selectionPosition(scroller, selection)
  const selectedText = selection?.toString().trim()
  if (!selection || !position || !selectedText) return null
  const box = selection.getRangeAt(0).getBoundingClientRect()
  return {
    ...{ cfiRange: position, selectedText, contextSentence: selectedText },
    ...selectionAnchor(box, scroller.getBoundingClientRect()),
  }
}

/** The page on which the selection begins. */
export function selectionPosition(scroller: HTMLElement, selection: Selection | null): ReaderPosition | null {
  if (!selection || selection.isCollapsed) return null
  const { startContainer } = selection.getRangeAt(0)
  const element = startContainer instanceof Element ? startContainer : startContainer.parentElement
  const page = scroller.contains(element) && element?.closest('.pdf-page')
  return page ? pagePosition(Number(page.id.slice('pdf-page-'.length))) : null
}
