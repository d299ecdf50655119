// Keeps the reader's place while pages scroll, change their width or come back from behind another tab.

import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type Extent, moveWindow, type PageWindow, pagesInView, windowAround } from './pageView.ts'

/**
 * The time without a change after which the width rests. It changes with every frame while the window or a sidebar is
 * being resized, and pictures are drawn only after that.
 */
const RESIZE_REST_MS = 160
const PAGE_GAP_PX = 8
/** A window's frame makes the window a little wider than its content, too. */
const LEAST_ZOOM = 1.05

export interface ScrolledPages extends PageWindow {
  /** The column's width in device pixels, which the pictures have to match. Zero before it is laid out. */
  sharpFor: number
  onScroll: () => void
  /** Returns false when there is no such page, and while the pages have no size yet. */
  scrollToPage: (page: number) => boolean
}

export function useScrolledPages(
  scrollerRef: RefObject<HTMLElement | null>,
  pageCount: number,
  startPage: number,
): ScrolledPages {
  const [pages, setPages] = useState(() => windowAround(startPage, pageCount))
  const [sharpFor, setSharpFor] = useState(0)
  const pixelRatio = usePixelRatio()
  /** The page at the upper edge of the view, and the part of it that lies above. */
  const place = useRef({ page: startPage, passed: 0 })

  const onScroll = useCallback(() => {
    const scroller = scrollerRef.current
    if (!scroller?.clientHeight) return // the pages are behind another tab
    const view = { top: scroller.scrollTop, bottom: scroller.scrollTop + scroller.clientHeight }
    const shown = pagesInView(pageCount, (page) => extentOf(scroller, page), view)
    const { top, bottom } = extentOf(scroller, shown.first)
    place.current = { page: shown.first, passed: (view.top - top) / (bottom - top) }
    setPages((previous) => moveWindow(previous, shown, pageCount))
  }, [scrollerRef, pageCount])

  useLayoutEffect(() => {
    const scroller = scrollerRef.current as HTMLElement
    let timer: number | undefined
    // The zoom is not read again below: while the window is resized, its inner and outer width do not fit each other.
    const zoom = zoomOfWindow()
    const observer = new ResizeObserver(([entry]) => {
      const width = (entry?.contentRect.width ?? 0) * zoom
      if (width === 0) return
      scroller.style.setProperty('--column', `${width}`)
      scroller.style.setProperty('--device-pixel', `${1 / pixelRatio}px`)
      const { top, bottom } = extentOf(scroller, place.current.page)
      scroller.scrollTop = top + place.current.passed * (bottom - top)
      // A page that is wider than its column shows its text rather than its left margin.
      scroller.scrollLeft = (scroller.scrollWidth - scroller.clientWidth) / 2
      onScroll()

      const draw = () => setSharpFor(width * pixelRatio)
      if (timer === undefined) draw()
      clearTimeout(timer)
      timer = window.setTimeout(draw, RESIZE_REST_MS)
    })
    observer.observe(scroller)
    return () => {
      clearTimeout(timer)
      observer.disconnect()
    }
  }, [scrollerRef, onScroll, pixelRatio])

  const scrollToPage = useCallback(
    (page: number) => {
      const scroller = scrollerRef.current
      if (!scroller?.clientHeight || !pdfPageElement(scroller, page)) return false
      if (!scroller.style.getPropertyValue('--column')) return false
      // The scrolling is not smooth: pages drawn on the way would change their sizes and move the target.
      scroller.scrollTop = extentOf(scroller, page).top
      onScroll()
      return true
    },
    [scrollerRef, onScroll],
  )
  return { ...pages, sharpFor, onScroll, scrollToPage }
}

/** Returns the pixel ratio, which changes on another screen and when the window is zoomed. */
function usePixelRatio(): number {
  const [ratio, setRatio] = useState(devicePixelRatio)
  useEffect(() => {
    const query = matchMedia(`(resolution: ${ratio}dppx)`)
    const update = () => setRatio(devicePixelRatio)
    query.addEventListener('change', update)
    return () => query.removeEventListener('change', update)
  }, [ratio])
  return ratio
}

/** Returns how much the user has enlarged the window's content. The pages grow with it, although their column shrinks. */
function zoomOfWindow(): number {
  const factor = outerWidth / innerWidth
  return factor > LEAST_ZOOM ? factor : 1
}

function pdfPageElement(scroller: HTMLElement, page: number): HTMLElement | null {
  return scroller.querySelector(`#pdf-page-${page}`)
}

/** Returns the page's extent with the space above it. That of the first page includes the notices before it. */
function extentOf(scroller: HTMLElement, page: number): Extent {
  const { offsetTop, offsetHeight } = pdfPageElement(scroller, page) as HTMLElement
  return { top: page === 1 ? 0 : offsetTop - PAGE_GAP_PX, bottom: offsetTop + offsetHeight }
}
