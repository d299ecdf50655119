// Shows the action bar when the user selects words in a transcript. A press elsewhere closes the bar, and only the next
// press plays the recording.

import { type KeyboardEvent, type RefObject, useRef } from 'react'
import { useTranslationStore } from '../../library/useTranslationStore.ts'
import { selectionAnchor } from '../selection/placement.ts'
import { afterSelectingKey } from '../selection/selectingKeys.ts'

export function useTextSelection(bookId: string, scroller: RefObject<HTMLElement | null>) {
  const { offerActions, closeBubble } = useTranslationStore.getState()
  const hasClosed = useRef(false)

  function close(): void {
    hasClosed.current = isBubbleOpen()
    if (hasClosed.current) closeBubble()
  }
  function startSelecting(): void {
    close()
    window.addEventListener('mouseup', finishSelection, { once: true })
  }
  // The browser updates the selection after the event, and a drag that has left the text ends at its edge.
  const finishSelection = () => requestAnimationFrame(readSelection)

  function readSelection(): void {
    const selection = getSelection()
    const selectedText = selection?.toString().trim()
    if (!scroller.current || !selection || selection.isCollapsed || !selectedText) return
    const box = selection.getRangeAt(0).getBoundingClientRect()
    offerActions({
      ...selectionAnchor(box, scroller.current.getBoundingClientRect()),
      bookId,
      selectedText,
      contextSentence: selectedText,
      cfiRange: '',
    })
  }

  return {
    close,
    startSelecting,
    selectByKey: ({ nativeEvent }: KeyboardEvent) => afterSelectingKey(nativeEvent, finishSelection),
    /** Returns whether a click has made a selection or closed its action bar, and so must not play the recording. */
    isTaken: () => hasClosed.current || getSelection()?.isCollapsed === false,
  }
}

export function isBubbleOpen(): boolean {
  const { visible, showActionBar } = useTranslationStore.getState().bubble
  return visible || showActionBar
}
