// Selects text by dragging over the pages. To the browser the pieces of a page's text are unrelated boxes: as soon as
// the pointer is between two of them, it selects half the page.

interface Caret {
  piece: Element
  node: Node
  offset: number
}

/**
 * The factor by which a vertical distance counts more, so that text on the pointer's own line is nearer than text on
 * another.
 */
const LINE_DISTANCE = 8
/** The boxes of two tight lines overlap, too. Two on one line share more than this part of the smaller one's height. */
const LEAST_SHARED_HEIGHT = 1 / 4
/** Text on its side, such as a stamp in the margin. It is as high as many lines. */
const TURNED_TEXT = '[data-main-rotation="0"] > [style*="90deg"]'
const SCROLL_INTERVAL_MS = 16
/** The share of the pointer's distance beyond the edge that is scrolled at each interval. */
const SCROLL_SHARE = 0.25

/** Follows the pointer from the press until the button is released. */
export function followDrag(scroller: HTMLElement, press: MouseEvent): void {
  const selection = getSelection() as Selection
  let pointer = press
  let caret = caretNear(scroller, press)
  const isLonger = press.shiftKey && scroller.contains(selection.anchorNode)
  if (!isLonger) selection.setPosition(caret?.node ?? null, caret?.offset)

  function extend(): void {
    caret = caretNear(scroller, pointer, caret?.piece) ?? caret
    if (caret) selection.extend(caret.node, caret.offset)
  }
  const follow = (event: MouseEvent) => {
    pointer = event
    extend()
  }
  const scrolling = setInterval(() => {
    const { top, bottom } = scroller.getBoundingClientRect()
    const beyond = pointer.clientY - within(pointer.clientY, top, bottom)
    if (beyond === 0) return
    scroller.scrollTop += beyond * SCROLL_SHARE
    extend()
  }, SCROLL_INTERVAL_MS)

  extend()
  window.addEventListener('mousemove', follow)
  window.addEventListener(
    'mouseup',
    () => {
      clearInterval(scrolling)
      window.removeEventListener('mousemove', follow)
    },
    { once: true },
  )
}

function caretNear(scroller: HTMLElement, pointer: MouseEvent, previous?: Element): Caret | null {
  const view = scroller.getBoundingClientRect()
  const [x, y] = [pointer.clientX, within(pointer.clientY, view.top, view.bottom)]
  const boxes = new Map<Element, DOMRect>()
  /** Measures each piece once, since a page can have thousands. */
  function boxOf(element: Element): DOMRect {
    const box = boxes.get(element) ?? element.getBoundingClientRect()
    boxes.set(element, box)
    return box
  }
  const distance = (element: Element) => {
    const { left, right, top, bottom } = boxOf(element)
    return Math.abs(x - within(x, left, right)) + LINE_DISTANCE * Math.abs(y - within(y, top, bottom))
  }
  const page = nearest(scroller.querySelectorAll('.pdf-text:has(span)'), distance)
  const closest = page && nearest(page.querySelectorAll('span'), distance)
  // The pointer is still on a line when it is past its end. It leaves the line on earlier text to the left of it, which
  // may be another column.
  const line = previous && isAtHeight(y, previous) ? lineOf(previous, boxOf) : []
  const [first] = line
  const isOnEarlier = first && closest && distance(closest) === 0 && x < boxOf(first).left && precedes(closest, first)
  const piece = isOnEarlier ? closest : (nearest(line, distance) ?? closest)
  if (!piece) return null

  const { left, right, top, bottom } = boxOf(piece)
  // Where lines are set very tight, the next one covers the lower part of this one.
  for (const height of [within(y, top + 1, bottom - 1), (top + bottom) / 2]) {
    // A pixel further inside, the caret would be before a last letter that is narrow.
    const at = document.caretPositionFromPoint(within(x, left + 0.1, right - 0.1), height)
    if (at && piece.contains(at.offsetNode)) return { piece, node: at.offsetNode, offset: at.offset }
  }
  // Something covers the piece, or it is just outside the view.
  const isBehind = y > bottom || (y >= top && x > (left + right) / 2)
  return { piece, node: piece, offset: isBehind ? piece.childNodes.length : 0 }
}

function isAtHeight(y: number, piece: Element): boolean {
  const { top, bottom } = piece.getBoundingClientRect()
  return y >= top && y <= bottom && !piece.matches(TURNED_TEXT)
}

function precedes(piece: Element, other: Element): boolean {
  return (piece.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING) > 0
}

/**
 * Returns the pieces on one line with this one. In the file, all text from one to the other reaches into the height of
 * the taller of the two, which may be an initial. A sum sign does not reach far: it hangs out of its line. A number in
 * the margin stands beside its line, too, but follows it and is to the left.
 */
function lineOf(piece: Element, boxOf: (piece: Element) => DOMRect): Element[] {
  const pieces: Element[] = [...(piece.parentElement?.querySelectorAll('span') ?? [])]
  const index = pieces.indexOf(piece)
  const box = boxOf(piece)
  return pieces.filter((other, place) => {
    const otherBox = boxOf(other)
    const [first, last] = place < index ? [otherBox, box] : [box, otherBox]
    const isOneLine = sharedHeight(first, last) > LEAST_SHARED_HEIGHT * Math.min(first.height, last.height)
    if (!isOneLine || last.left < first.left - Math.min(first.height, last.height)) return false
    const taller = first.height > last.height ? first : last
    const between = pieces.slice(Math.min(place, index), Math.max(place, index))
    return between.every((one) => sharedHeight(boxOf(one), taller) > 0)
  })
}

function sharedHeight(a: DOMRect, b: DOMRect): number {
  return Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top)
}

function nearest(elements: Iterable<Element>, distance: (element: Element) => number): Element | null {
  let [found, shortest]: [Element | null, number] = [null, Number.POSITIVE_INFINITY]
  for (const element of elements) {
    const length = distance(element)
    if (length < shortest) [found, shortest] = [element, length]
  }
  return found
}

function within(value: number, low: number, high: number): number {
  return Math.max(low, Math.min(value, high))
}
