/*
 * Checks the two steps from a scroll position to the drawn pages. pagesInView gets page edges
 * summed up from plain heights and has to name the current page; moveWindow gets such a result and
 * has to tell which pages stay drawn.
 */
import { expect, test } from 'vitest'
import { moveWindow, type PageWindow, pagesInView, windowAround } from './pageView.ts'

const extents = (heights: readonly number[]) => {
  let bottom = 0
  return heights.map((height) => {
    const top = bottom
    bottom += height
    return { top, bottom }
  })
}

const LONG = Array(20).fill(1000)
const SLIDES = Array(20).fill(400)

// Unless the end of the document is in sight, the current page is the first to show 0.3 of its
// height or of the view's, whichever is less. A view of 700 asks for 210: at 4900 page 5 shows 100
// and loses to page 6, at 4700 it shows 300.
test.each([
  ['the start', LONG, 0, 700, { first: 1, last: 1, current: 1 }],
  ['a page that has mostly gone past', LONG, 4900, 5600, { first: 5, last: 6, current: 6 }],
  ['a page of which a good part is left', LONG, 4700, 5400, { first: 5, last: 6, current: 5 }],
  ['a page just scrolled to, though the next ones fit too', SLIDES, 2000, 3000, { first: 6, last: 8, current: 6 }],
  ['a window that shows only a strip of the page', LONG, 4400, 4500, { first: 5, last: 5, current: 5 }],
  ['a short last page, which cannot reach the top', SLIDES, 7000, 8000, { first: 18, last: 20, current: 20 }],
  ['pages of all sizes', [1000, 300, 90, 90, 2000, 500], 1290, 1600, { first: 2, last: 5, current: 3 }],
])('the current page is found for %s', (_name, heights, top, bottom, shown) => {
  const pages = extents(heights)
  expect(pagesInView(pages.length, (page) => pages[page - 1] ?? { top: 0, bottom: 0 }, { top, bottom })).toEqual(shown)
})

test('only pages around the view are drawn, and the first three', () => {
  const drawn = ({ drawn }: PageWindow) => [...drawn].sort((a, b) => a - b)
  const move = (window: PageWindow, page: number, last = page) =>
    moveWindow(window, { first: page, last, current: page }, 200)

  const opened = windowAround(50, 200)
  expect(drawn(opened)).toEqual([1, 2, 3, 48, 49, 50, 51, 52, 53])
  expect(move(opened, 50)).toBe(opened)
  // Page 54 needs 52 to 57. Pages 49 to 51 stay because they were drawn and lie within 5 of it,
  // while 48 goes.
  expect(drawn(move(opened, 54))).toEqual([1, 2, 3, 49, 50, 51, 52, 53, 54, 55, 56, 57])
  expect(drawn(move(opened, 200))).toEqual([1, 2, 3, 198, 199, 200])
  // All small pages in sight are drawn.
  expect(drawn(move(opened, 1, 8))).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9])
})
