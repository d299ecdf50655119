// Attaches the reader's listeners to a page of a book: selection, gestures and keys.

import { isTextField } from '../../widgets/keyEvents.ts'
import { keepDragInside } from '../keepDragInside.ts'
import { attachFrameSelection, type SelectionListeners } from './frameSelection.ts'
import { attachPageGestures, type GestureListeners } from './pageGestures.ts'

/** Attaches the listeners. Returns the function that removes them. */
export function listenToPage(
  frame: HTMLIFrameElement,
  listeners: SelectionListeners & Omit<GestureListeners, 'isSelecting'>,
): () => void {
  const document = frame.contentDocument as Document
  const selection = attachFrameSelection(document, listeners)
  const stopKeepingDrag = keepDragInside(document)
  const stopGestures = attachPageGestures(document, { ...listeners, isSelecting: selection.isBusy })
  const passOn = (event: KeyboardEvent) => passOnKey(frame, event)
  // The listener is on the window, which receives a key last, so that only keys unused in the frame are passed on.
  frame.contentWindow?.addEventListener('keydown', passOn)
  return () => {
    selection.detach()
    stopKeepingDrag()
    stopGestures()
    frame.contentWindow?.removeEventListener('keydown', passOn)
  }
}

/** Repeats the key outside the frame, so that the application's keys work while the book has the focus. */
function passOnKey(frame: HTMLIFrameElement, event: KeyboardEvent): void {
  if (event.defaultPrevented || isTextField(event.target)) return
  const isFree = frame.dispatchEvent(new KeyboardEvent(event.type, event))
  if (!isFree) event.preventDefault()
}
