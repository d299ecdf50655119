// The selection on the pages of a PDF: its position, its text, and what is copied.

import { type ClipboardEvent, type KeyboardEvent, type MouseEvent, type RefObject, useSyncExternalStore } from 'react'
import { pagePosition } from '../../library/position.ts'
import { writeSelectionRef } from '../reference/copyWithSource.ts'
import { selectionAnchor } from '../selection/placement.ts'
import { afterSelectingKey } from '../selection/selectingKeys.ts'
import type { ReaderPosition, ReaderSelection } from '../types.ts'
import type { HasWord } from './documentWords.ts'
import { printedLines } from './printedLines.ts'
import { printedParagraphs } from './printedParagraphs.ts'
import { followDrag } from './textDrag.ts'

/** The room below a selection that fills the view, for the action bar and the page number. */
const ROOM_BELOW_PX = 114

/** The pending animation frame. The window has one selection, so only one passage can be waiting for its text. */
let waiting = 0

/** Returns a function that tells whether the selection reaches a page. */
export function useSelectedPages(scroller: RefObject<HTMLElement | null>): (page: number) => boolean {
  const endOf = (end: 'startContainer' | 'endContainer') => () => {
    const selection = getSelection()
    return selection?.rangeCount ? pageOf(scroller.current, selection.getRangeAt(0)[end]) : null
  }
  const first = useSyncExternalStore(followSelection, endOf('startContainer'))
  const last = useSyncExternalStore(followSelection, endOf('endContainer')) ?? first
  return (page) => first !== null && last !== null && first <= page && page <= last
}

function followSelection(onChange: () => void): () => void {
  document.addEventListener('selectionchange', onChange)
  return () => document.removeEventListener('selectionchange', onChange)
}

/** Returns the event handlers for the element in which the pages scroll. */
export function selectionHandlers(bookId: string, hasWord: HasWord, onSelect: (selection: ReaderSelection) => void) {
  function onMouseDown(event: MouseEvent<HTMLElement>): void {
    const { currentTarget: scroller, target, nativeEvent } = event
    const { offsetX, offsetY } = nativeEvent
    const isOnScrollBar = target === scroller && (offsetX >= scroller.clientWidth || offsetY >= scroller.clientHeight)
    if (event.button !== 0 || isOnScrollBar) return
    cancelAnimationFrame(waiting)
    // The browser handles further clicks: two select a word and three a line, as everywhere.
    if (event.detail === 1) {
      event.preventDefault()
      scroller.focus({ preventScroll: true })
      followDrag(scroller, nativeEvent)
    }
    window.addEventListener('mouseup', () => finish(scroller), { once: true })
  }
  function onKeyDown({ currentTarget, nativeEvent }: KeyboardEvent<HTMLElement>): void {
    afterSelectingKey(nativeEvent, () => finish(currentTarget))
  }
  /** After the event the browser updates the selection and sends scroll events, which would close the action bar. */
  function finish(scroller: HTMLElement): void {
    cancelAnimationFrame(waiting)
    waiting = requestAnimationFrame(() => {
      if (isTextMissing(scroller)) return finish(scroller)
      const passage = selectedPassage(scroller, hasWord)
      if (passage) onSelect(passage)
    })
  }
  function onCopy(event: ClipboardEvent<HTMLElement>): void {
    const selection = getSelection()
    const position = selectionPosition(event.currentTarget, selection)
    const text = position && selection ? selectedParagraphs(event.currentTarget, selection, hasWord) : undefined
    if (position && writeSelectionRef(event.clipboardData, selection, bookId, position, text)) event.preventDefault()
  }
  return { onMouseDown, onKeyDown, onCopy }
}

function selectedPassage(scroller: HTMLElement, hasWord: HasWord): ReaderSelection | null {
  const selection = getSelection()
  const position = selectionPosition(scroller, selection)
  const selectedText = selection?.toString().trim()
  if (!selection || !position || !selectedText) return null
  const view = scroller.getBoundingClientRect()
  const paragraphs = selectedParagraphs(scroller, selection, hasWord)
  const { x, y, yBottom } = selectionAnchor(selection.getRangeAt(0).getBoundingClientRect(), view)
  return {
    cfiRange: position,
    selectedText,
    contextSentence: paragraphs || selectedText,
    paragraphs,
    x,
    y,
    yBottom: Math.min(yBottom, view.height - ROOM_BELOW_PX),
  }
}

function selectedParagraphs(scroller: HTMLElement, selection: Selection, hasWord: HasWord): string {
  return printedParagraphs(printedLines(scroller, selection.getRangeAt(0)), hasWord).join('\n')
}

/** Returns whether the selection holds pages that were scrolled past before their text was there. */
function isTextMissing(scroller: HTMLElement): boolean {
  const selection = getSelection()
  return [...scroller.querySelectorAll('.pdf-text[aria-busy]')].some((text) => selection?.containsNode(text, true))
}

/** Returns the page on which the selection begins. */
function selectionPosition(scroller: HTMLElement, selection: Selection | null): ReaderPosition | null {
  if (!selection || selection.isCollapsed) return null
  const page = pageOf(scroller, selection.getRangeAt(0).startContainer)
  return page === null ? null : pagePosition(page)
}

function pageOf(scroller: HTMLElement | null, node: Node): number | null {
  const element = node instanceof Element ? node : node.parentElement
  const page = scroller?.contains(element) && element?.closest('.pdf-page')
  return page ? Number(page.id.slice('pdf-page-'.length)) : null
}
