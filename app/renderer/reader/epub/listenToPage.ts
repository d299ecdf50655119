// All that the reader does with a page of a book.

import { isTextField } from '../../widgets/keyEvents.ts'
import { attachFrameSelection, type SelectionListeners } from './frameSelection.ts'
import { keepDragOnPage } from './keepDragOnPage.ts'
import { attachPageGestures, type GestureListeners } from './pageGestures.ts'

/** Returns the way to stop. */
export function listenToPage(
  frame: HTMLIFrameElement,
  listeners: SelectionListeners & Omit<GestureListeners, 'isSelecting'>,
): () => void {
  const document = frame.contentDocument as Document
  const selection = attachFrameSelection(document, listeners)
  const stopKeepingDrag = keepDragOnPage(document)
  const stopGestures = attachPageGestures(document, { ...listeners, isSelecting: selection.isBusy })
  const passOn = (event: KeyboardEvent) => passOnKey(frame, event)
  // The last to hear of a key, so that it passes on only what nobody in the frame has used.
  frame.contentWindow?.addEventListener('keydown', passOn)
  return () => {
    selection.detach()
    stopKeepingDrag()
    stopGestures()
    frame.contentWindow?.removeEventListener('keydown', passOn)
  }
}

/** The application's keys work in the book too, where its window cannot hear them. */
function passOnKey(frame: HTMLIFrameElement, event: KeyboardEvent): void {
  if (event.defaultPrevented || isTextField(event.target)) return
  const isFree = frame.dispatchEvent(new KeyboardEvent(event.type, event))
  if (!isFree) event.preventDefault()
}
