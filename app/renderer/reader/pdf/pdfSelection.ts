// Text that is selected on the pages of a PDF: where it stands, and what is copied of it.

import type { ClipboardEvent, MouseEvent } from 'react'
import { pagePosition } from '../progress/readerPosition.ts'
import { writeSelectionRef } from '../reference/copyWithSource.ts'
import { selectionAnchor } from '../selection/placement.ts'
import type { ReaderPosition, ReaderSelection } from '../types.ts'
import { followDrag } from './textDrag.ts'

/** Also below a selection that fills the view there is room for what can be done with it, above the page number. */
const ROOM_BELOW_PX = 114

/** For the element in which the pages scroll. */
export function selectionHandlers(bookId: string, onSelect: (selection: ReaderSelection) => void) {
  function onMouseDown(event: MouseEvent<HTMLElement>): void {
    const { currentTarget: scroller, target, nativeEvent } = event
    const isOnScrollBar = target === scroller && nativeEvent.offsetX >= scroller.clientWidth
    if (event.button !== 0 || isOnScrollBar) return
    // Two clicks select a word and three a line, as everywhere.
    if (event.detail === 1) {
      event.preventDefault()
      scroller.focus({ preventScroll: true })
      followDrag(scroller, nativeEvent)
    }
    const finish = () => {
      const passage = selectedPassage(scroller)
      if (passage) onSelect(passage)
    }
    // After the event the browser updates the selection, and tells of scrolling, which closes what stands beside it.
    window.addEventListener('mouseup', () => requestAnimationFrame(finish), { once: true })
  }
  function onCopy(event: ClipboardEvent<HTMLElement>): void {
    const selection = getSelection()
    const position = selectionPosition(event.currentTarget, selection)
    if (position && writeSelectionRef(event.clipboardData, selection, bookId, position)) event.preventDefault()
  }
  return { onMouseDown, onCopy }
}

function selectedPassage(scroller: HTMLElement): ReaderSelection | null {
  const selection = getSelection()
  const position = selectionPosition(scroller, selection)
  const selectedText = selection?.toString().trim()
  if (!selection || !position || !selectedText) return null
  const view = scroller.getBoundingClientRect()
  const { x, y, yBottom } = selectionAnchor(selection.getRangeAt(0).getBoundingClientRect(), view)
  return {
    ...{ cfiRange: position, selectedText, contextSentence: selectedText },
    ...{ x, y, yBottom: Math.min(yBottom, view.height - ROOM_BELOW_PX) },
  }
}

/** The page on which the selection begins. */
function selectionPosition(scroller: HTMLElement, selection: Selection | null): ReaderPosition | null {
  if (!selection || selection.isCollapsed) return null
  const { startContainer } = selection.getRangeAt(0)
  const element = startContainer instanceof Element ? startContainer : startContainer.parentElement
  const page = scroller.contains(element) && element?.closest('.pdf-page')
  return page ? pagePosition(Number(page.id.slice('pdf-page-'.length))) : null
}
