// Reports the text selected inside the frame of a book, and copies it with its source.

import { writeSelectionRef } from '../reference/copyWithSource.ts'
import type { ReaderSelection } from '../types.ts'
import { createSelectionArbiter } from './selectionArbiter.ts'

export interface SelectionListeners {
  bookId: string
  cfiOf: (range: Range) => string
  onSelected: (selection: ReaderSelection) => void
  onSelectionCleared: () => void
}

export interface FrameSelection {
  /** Returns whether the page shows a selection, or one is about to be reported. */
  isBusy(): boolean
  detach(): void
}

export function attachFrameSelection(document: Document, listeners: SelectionListeners): FrameSelection {
  const hasSelection = () => (document.getSelection()?.toString() ?? '').trim() !== ''
  const capture = () => captureSelection(document, listeners.cfiOf)
  const arbiter = createSelectionArbiter({
    capture,
    onFinished: listeners.onSelected,
    onCleared: listeners.onSelectionCleared,
  })

  const listening = new AbortController()
  const { signal } = listening
  // The browser updates the selection after the event.
  const release = () => requestAnimationFrame(arbiter.mouseUp)
  // A press outside the frame may end in it, and has only closed the bubble.
  const press = () => document.addEventListener('mouseup', release, { signal, once: true })
  document.addEventListener('mousedown', press, { signal })
  document.addEventListener(
    'selectionchange',
    () => {
      if (hasSelection()) arbiter.selectionChange()
      else arbiter.cleared()
    },
    { signal },
  )
  document.addEventListener(
    'copy',
    (event) => {
      const position = capture()?.cfiRange
      if (position && writeSelectionRef(event.clipboardData, document.getSelection(), listeners.bookId, position)) {
        event.preventDefault()
      }
    },
    { signal },
  )
  return {
    isBusy: () => arbiter.isPending || (hasSelection() && isSelectionInView(document)),
    detach() {
      listening.abort()
      arbiter.dispose()
    },
  }
}

/** A selection stays where it is when the page is turned. */
function isSelectionInView(document: Document): boolean {
  const { innerWidth, innerHeight } = document.defaultView as Window
  const box = document.getSelection()?.getRangeAt(0).getBoundingClientRect()
  return box !== undefined && box.right > 0 && box.left < innerWidth && box.bottom > 0 && box.top < innerHeight
}

function captureSelection(document: Document, cfiOf: (range: Range) => string): ReaderSelection | null {
  const selection = document.getSelection()
  const selectedText = selection?.toString().trim()
  if (!selection || !selectedText) return null
  const range = selection.getRangeAt(0)
  if (range.getBoundingClientRect().width === 0) return null
  const { commonAncestorContainer: around } = range
  const sentence = around.nodeType === Node.TEXT_NODE ? around.parentElement : around
  return {
    ...placeInReader(range),
    selectedText,
    contextSentence: sentence?.textContent?.trim() ?? '',
    cfiRange: cfiOf(range),
  }
}

/** Returns the place of a text in a book's frame, measured from the edges of the reader's own box. */
function placeInReader(range: Range): Pick<ReaderSelection, 'x' | 'y' | 'yBottom'> {
  const { left, top, bottom, width } = range.getBoundingClientRect()
  const frame = range.startContainer.ownerDocument?.defaultView?.frameElement as HTMLElement
  const reader = (frame.parentElement?.offsetParent ?? frame).getBoundingClientRect()
  const { left: frameLeft, top: frameTop } = frame.getBoundingClientRect()
  const [x, y] = [frameLeft - reader.left, frameTop - reader.top]
  return { x: x + left + width / 2, y: y + top, yBottom: y + bottom }
}
