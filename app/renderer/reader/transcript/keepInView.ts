// Scrolls a block into view, and does nothing when all of it is visible already.

const TOP_MARGIN = 56
const BOTTOM_MARGIN = 36

export function keepInView(scroller: HTMLElement, block: Element, behavior: ScrollBehavior): void {
  const view = scroller.getBoundingClientRect()
  const { top, bottom, height } = block.getBoundingClientRect()
  if (top >= view.top + TOP_MARGIN && bottom <= view.bottom - BOTTOM_MARGIN) return
  // A paragraph that does not fit is read from its beginning.
  const fits = height <= view.height - TOP_MARGIN - BOTTOM_MARGIN
  const distance = top - view.top - (fits ? (view.height - height) / 2 : TOP_MARGIN)
  const isFar = Math.abs(distance) > 2 * view.height
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
  scroller.scrollBy({ top: distance, behavior: isFar || isCalm ? 'instant' : behavior })
}
