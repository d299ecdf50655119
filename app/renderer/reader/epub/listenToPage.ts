// All that the reader does with a page of a book.

import { attachFrameSelection, type SelectionListeners } from './frameSelection.ts'
import { attachPageGestures, type GestureListeners } from './pageGestures.ts'

/** Returns the way to stop. */
export function listenToPage(
  document: Document,
  listeners: SelectionListeners & Omit<GestureListeners, 'isSelecting'>,
): () => void {
  const selection = attachFrameSelection(document, listeners)
  const stopGestures = attachPageGestures(document, {
    ...listeners,
    isSelecting: selection.isBusy,
  })
  return () => {
    selection.detach()
    stopGestures()
  }
}
