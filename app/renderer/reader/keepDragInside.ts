// Ends a selection at the edge of its text. A drag that leaves the text would select on into what lies beside it: the
// next pages of a book, which the user cannot see, or another source.

import { type RefObject, useEffect } from 'react'

/** The width of the bar that lies over the right edge of a text. There is no text under a pointer on the bar. */
const SCROLL_BAR = 10

/** Keeps drags inside a text that scrolls. */
export function useDragInside(scroller: RefObject<HTMLElement | null>): void {
  useEffect(() => (scroller.current ? keepDragInside(scroller.current) : undefined), [scroller])
}

/** Keeps drags inside a page of a book, or a text that scrolls. Returns the function that stops this. */
export function keepDragInside(text: Document | HTMLElement): () => void {
  const document = text.ownerDocument ?? (text as Document)
  const listening = new AbortController()
  const { signal } = listening
  /** The last event of the pointer; null while the button is up. */
  let pointer: MouseEvent | null = null
  let nextFrame = 0

  function endAtEdge({ clientX, clientY }: MouseEvent): void {
    const { innerWidth, innerHeight } = document.defaultView as Window
    const isPage = text === document
    const { left, top, right, bottom } = isPage
      ? new DOMRect(0, 0, innerWidth, innerHeight)
      : (text as HTMLElement).getBoundingClientRect()
    const [x, y] = [inside(clientX, left, isPage ? right : right - SCROLL_BAR), inside(clientY, top, bottom)]
    const selection = document.getSelection()
    // A click at the edge selects nothing, and may have turned the page.
    if ((x === clientX && y === clientY) || !selection || selection.isCollapsed) return
    const caret = document.caretPositionFromPoint(x, y)
    if (caret && text.contains(caret.offsetNode)) selection.extend(caret.offsetNode, caret.offset)
  }
  // The browser extends the selection anew before every frame, also while the pointer rests.
  function follow(): void {
    if (!pointer) return
    endAtEdge(pointer)
    if (pointer.buttons & 1) nextFrame = requestAnimationFrame(follow)
    else pointer = null
  }
  function press(event: MouseEvent): void {
    if (event.button !== 0) return
    pointer = event
    cancelAnimationFrame(nextFrame)
    nextFrame = requestAnimationFrame(follow)
  }
  function move(event: MouseEvent): void {
    pointer &&= event
  }

  text.addEventListener('mousedown', press as EventListener, { signal })
  document.addEventListener('mousemove', move, { signal })
  document.addEventListener('mouseup', move, { signal })
  // Dragging a picture or a link selects nothing, and the release of the button then sends no `mouseup`.
  document.addEventListener('dragstart', () => (pointer = null), { signal })
  return () => {
    listening.abort()
    cancelAnimationFrame(nextFrame)
  }
}

const inside = (place: number, start: number, end: number) => Math.max(start + 1, Math.min(place, end - 2))
