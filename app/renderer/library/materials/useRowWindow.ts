// Draws only the rows in sight, and a few around them, whatever the length of the list.

import { type RefObject, useLayoutEffect, useRef, useState } from 'react'

/** So many more are drawn above and below: the browser scrolls before the page can follow. */
const MARGIN = 6
/** Below this the source stands under the title rather than beside it. */
const WIDE_TABLE_PX = 840

export interface RowWindow {
  scroller: RefObject<HTMLDivElement | null>
  onScroll: () => void
  isNarrow: boolean
  rowHeight: number
  /** The first row to draw, and the one after the last. */
  start: number
  end: number
}

/** Another `list` is shown from its beginning. */
export function useRowWindow(count: number, list: unknown): RowWindow {
  const scroller = useRef<HTMLDivElement>(null)
  const [isNarrow, setIsNarrow] = useState(false)
  const [height, setHeight] = useState(window.innerHeight)
  const [top, setTop] = useState(0)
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
    if (scroller.current) scroller.current.scrollTop = 0
    setTop(0)
  }, [list])

  // With rows of another height, the same ones stay in sight.
  const heightBefore = useRef(rowHeight)
  useLayoutEffect(() => {
    if (scroller.current) scroller.current.scrollTop *= rowHeight / heightBefore.current
    heightBefore.current = rowHeight
  }, [rowHeight])

  function onScroll(): void {
    const row = Math.floor((scroller.current?.scrollTop ?? 0) / rowHeight)
    setTop(row - (row % MARGIN))
  }

  const inSight = Math.ceil(height / rowHeight)
  return {
    ...{ scroller, onScroll, isNarrow, rowHeight },
    start: Math.max(0, top - MARGIN),
    end: Math.min(count, top + inSight + 2 * MARGIN),
  }
}
