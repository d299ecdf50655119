// Draws only the rows in sight and a few around them, whatever the length of the list.

import { type RefObject, useLayoutEffect, useRef, useState } from 'react'

/** So many more are drawn above and below: the browser scrolls before the page can follow. */
const MARGIN = 4
/** Below this the source stands under the title rather than beside it. */
const WIDE_TABLE_PX = 840

export interface RowWindow {
  scroller: RefObject<HTMLDivElement | null>
  onScroll: () => void
  isNarrow: boolean
  rowHeight: number
  /** Which rows to draw. */
  drawn: readonly number[]
  /** The row that the keyboard is at. */
  current: number
  setCurrent: (row: number) => void
}

/** Another `list` is shown from its beginning. */
export function useRowWindow(count: number, list: unknown): RowWindow {
  const scroller = useRef<HTMLDivElement>(null)
  const [isNarrow, setIsNarrow] = useState(false)
  const [height, setHeight] = useState(window.innerHeight)
  const offset = useRef(0)
  const [top, setTop] = useState(0)
  const [reached, setReached] = useState(0)
  const rowHeight = isNarrow ? 56 : 44

  useLayoutEffect(() => {
    const element = scroller.current
    if (!element) return
    const measure = () => {
      setIsNarrow(element.clientWidth < WIDE_TABLE_PX)
      setHeight(element.clientHeight)
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: what counts is that the list is another
  useLayoutEffect(() => {
    // Scrolling makes the browser lay the page out at once.
    if (offset.current > 0) scroller.current?.scrollTo(0, 0)
    setTop(0)
    setReached(0)
  }, [list])

  // With rows of another height, the same ones stay in sight.
  const heightBefore = useRef(rowHeight)
  useLayoutEffect(() => {
    if (scroller.current) scroller.current.scrollTop *= rowHeight / heightBefore.current
    heightBefore.current = rowHeight
  }, [rowHeight])

  function onScroll(): void {
    offset.current = scroller.current?.scrollTop ?? 0
    const row = Math.floor(offset.current / rowHeight)
    setTop(row - (row % MARGIN))
  }

  const start = Math.max(0, top - MARGIN)
  const end = Math.min(count, top + Math.ceil(height / rowHeight) + 2 * MARGIN)
  const drawn = Array.from({ length: Math.max(0, end - start) }, (_, offset) => start + offset)
  // The current row is always there, so that the keyboard does not lose its place when others are scrolled into view.
  const current = Math.min(reached, count - 1)
  if (current >= 0 && current < start) drawn.unshift(current)
  if (current >= end) drawn.push(current)
  return { scroller, onScroll, isNarrow, rowHeight, drawn, current, setCurrent: setReached }
}
