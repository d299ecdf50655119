// Decides which pages of a document are in view, which one is the current page, and which have to be drawn.

export const PDF_ALWAYS_RENDERED_PAGES = 3
export const PDF_RENDER_RADIUS = 2
/** Pages that are a little further away stay drawn, so that going back and forth draws nothing anew. */
const PRUNE_DISTANCE = 5
const VISIBLE_SHARE = 0.3

export interface Extent {
  top: number
  bottom: number
}

/** The pages in view, counted from 1. */
export interface PagesInView {
  first: number
  last: number
  /** The page that the user reads. When it is scrolled to the top of the view, it is the current one again. */
  current: number
}

export interface PageWindow {
  current: number
  drawn: ReadonlySet<number>
}

/** Finds the pages in view. Calls `extentOf` for a few pages only, however many there are. */
export function pagesInView(pageCount: number, extentOf: (page: number) => Extent, view: Extent): PagesInView {
  let first = 1
  for (let end = pageCount; first < end; ) {
    const middle = Math.floor((first + end) / 2)
    if (extentOf(middle).bottom > view.top) end = middle
    else first = middle + 1
  }
  let last = first
  while (last < pageCount && extentOf(last + 1).top < view.bottom) last++

  // A short last page never reaches the top of the view.
  if (extentOf(pageCount).bottom <= view.bottom) return { first, last, current: last }
  let current = first
  while (current < last && !isVisible(extentOf(current), view)) current++
  return { first, last, current }
}

function isVisible({ top, bottom }: Extent, view: Extent): boolean {
  const shown = Math.min(bottom, view.bottom) - Math.max(top, view.top)
  return shown >= VISIBLE_SHARE * Math.min(bottom - top, view.bottom - view.top)
}

export function windowAround(page: number, pageCount: number): PageWindow {
  return moveWindow({ current: 0, drawn: new Set() }, { first: page, last: page, current: page }, pageCount)
}

/** Returns the pages to draw, as the same object when nothing changes. */
export function moveWindow(window: PageWindow, { first, last, current }: PagesInView, pageCount: number): PageWindow {
  const drawn = new Set<number>()
  const add = (from: number, to: number, condition = (_page: number) => true) => {
    for (let page = Math.max(1, from); page <= Math.min(pageCount, to); page++) if (condition(page)) drawn.add(page)
  }
  add(1, PDF_ALWAYS_RENDERED_PAGES)
  add(current - PDF_RENDER_RADIUS, current + PDF_RENDER_RADIUS + 1)
  add(first, last + 1)
  add(current - PRUNE_DISTANCE, current + PRUNE_DISTANCE, (page) => window.drawn.has(page))
  const isSame = window.current === current && window.drawn.symmetricDifference(drawn).size === 0
  return isSame ? window : { current, drawn }
}
