// Selecting words in a transcript brings up what can be done with them. A press elsewhere puts that away, and only the
// next one plays.

import { type RefObject, useRef } from 'react'
import { useTranslationStore } from '../../library/useTranslationStore.ts'
import { selectionAnchor } from '../selection/placement.ts'

export function useTextSelection(bookId: string, scroller: RefObject<HTMLElement | null>) {
  const { setBubble, closeBubble } = useTranslationStore.getState()
  const hasClosed = useRef(false)

  function close(): void {
    hasClosed.current = isBubbleOpen()
    if (hasClosed.current) closeBubble()
  }
  function startSelecting(): void {
    close()
    // Only after the event is the selection what the reader sees.
    window.addEventListener('mouseup', () => setTimeout(offerActions), { once: true })
  }

  function offerActions(): void {
    const selection = getSelection()
    const selectedText = selection?.toString().trim()
    if (!scroller.current || !selection || selection.isCollapsed || !selectedText) return
    const box = selection.getRangeAt(0).getBoundingClientRect()
    setBubble({
      ...selectionAnchor(box, scroller.current.getBoundingClientRect()),
      bookId,
      selectedText,
      contextSentence: selectedText,
      cfiRange: '',
      showActionBar: true,
      visible: false,
      result: null,
      loading: false,
      error: null,
      savedId: null,
    })
  }

  return {
    close,
    startSelecting,
    /** Whether a click belongs to a selection, the one it has made or the one it has put away. */
    isTaken: () => hasClosed.current || getSelection()?.isCollapsed === false,
  }
}

export function isBubbleOpen(): boolean {
  const { visible, showActionBar } = useTranslationStore.getState().bubble
  return visible || showActionBar
}
