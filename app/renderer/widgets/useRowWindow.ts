// Draws only the rows in sight and a few around them, whatever the length of the list.

import { type RefObject, useLayoutEffect, useRef, useState } from 'react'

/** The rows drawn beyond each edge of the window: the browser scrolls before the page can follow. */
const MARGIN = 4

export interface RowWindow {
  scroller: RefObject<HTMLDivElement | null>
  onScroll: () => void
  rowHeight: number
  /** The indexes of the rows to draw. */
  drawn: readonly number[]
  /** The row that the keyboard is at. */
  current: number
  setCurrent: (row: number) => void
  /** Returns the row to which an arrow key, a page key, Home or End leads from the current one. */
  rowForKey: (key: string) => number | undefined
}

/**
 * All rows have one height, and the caller places each at its offset in the `scroller`. Another `list` is shown from
 * its beginning. A `heightOfRow` that depends on the scroller's width must be the same function in each render.
 */
export function useRowWindow(
  count: number,
  list: unknown,
  heightOfRow: number | ((width: number) => number),
): RowWindow {
  const scroller = useRef<HTMLDivElement>(null)
  const [rowHeight, setRowHeight] = useState(() => heightAt(heightOfRow, window.innerWidth))
  const [height, setHeight] = useState(window.innerHeight)
  const offset = useRef(0)
  const [top, setTop] = useState(0)
  const [reached, setReached] = useState(0)

  useLayoutEffect(() => {
    const element = scroller.current
    if (!element) return
    const measure = () => {
      setRowHeight(heightAt(heightOfRow, element.clientWidth))
      setHeight(element.clientHeight)
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [heightOfRow])

  // biome-ignore lint/correctness/useExhaustiveDependencies: what counts is that the list is another
  useLayoutEffect(() => {
    // Scrolling makes the browser lay the page out at once.
    if (offset.current > 0) scroller.current?.scrollTo(0, 0)
    setTop(0)
    setReached(0)
  }, [list])

  // The same rows stay in sight when the rows get another height.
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
  // The current row and its neighbours are always there: the keyboard keeps its place while others are in sight, and the
  // Tab key finds the next row.
  const current = Math.min(reached, count - 1)
  const around = [current - 1, current, current + 1].filter((row) => row >= 0 && row < count)
  drawn.unshift(...around.filter((row) => row < start))
  drawn.push(...around.filter((row) => row >= end))

  function rowForKey(key: string): number | undefined {
    const page = Math.max(1, Math.floor(height / rowHeight) - 1)
    const step = { ArrowDown: 1, ArrowUp: -1, PageDown: page, PageUp: -page, End: count, Home: -count }[key]
    return step === undefined ? undefined : Math.min(Math.max(current + step, 0), count - 1)
  }
  return { scroller, onScroll, rowHeight, drawn, current, setCurrent: setReached, rowForKey }
}

function heightAt(heightOfRow: number | ((width: number) => number), width: number): number {
  return typeof heightOfRow === 'number' ? heightOfRow : heightOfRow(width)
}
