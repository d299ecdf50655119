// Finds the paragraph at the upper edge of the view, and the percentage of the article that is read.

/** The upper and lower edge of an element, in the same pixels as the view. */
export interface Extent {
  top: number
  bottom: number
}

/** The most empty space between two paragraphs. More of it is a picture. */
const MAX_SPACE_PX = 48

/** Returns the topmost visible paragraph. When it is scrolled to the upper edge, it is the topmost one again. */
export function topmostParagraph(count: number, extentOf: (paragraph: number) => Extent, edge: number): number {
  let topmost = 0
  for (let last = count - 1; topmost < last; ) {
    const middle = Math.ceil((topmost + last) / 2)
    // The browser rounds where it scrolls to.
    if (extentOf(middle).top <= edge + 1) topmost = middle
    else last = middle - 1
  }
  // When a picture is at the edge, the paragraph before it is returned, which keeps the picture in view.
  const isGone = topmost < count - 1 && extentOf(topmost).bottom <= edge + 1
  return isGone && extentOf(topmost + 1).top <= edge + MAX_SPACE_PX ? topmost + 1 : topmost
}

/**
 * Returns the percentage of the article that is read. `isAtEnd` is needed because the last paragraphs never reach the
 * upper edge.
 */
export function percentRead(paragraph: number, count: number, isAtEnd: boolean): number {
  return isAtEnd ? 100 : Math.round((paragraph / Math.max(1, count)) * 100)
}
