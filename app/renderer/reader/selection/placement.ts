// Places the action bar and the translation bubble beside the selection and inside the reader. All values are pixels,
// measured from the reader's own box.

import type { ReaderSelection } from '../types.ts'

export type SelectionAnchor = Pick<ReaderSelection, 'x' | 'y' | 'yBottom'>

export interface PopupPlace {
  /** The position of the popup's middle. */
  clampedX: number
  /** The position of the popup's lower edge if it is above the selection, and of its upper edge if it is below. */
  topPx: number
  transform: typeof ABOVE | typeof BELOW
  maxHeight: number
}

export const ABOVE = 'translateX(-50%) translateY(-100%)'
export const BELOW = 'translateX(-50%)'

const POPUP_GAP_ABOVE = 12
const POPUP_GAP_BELOW = 10
const POPUP_TOP_MARGIN = 8
const POPUP_SIDE_MARGIN = 8
/** The room for the controls at the bottom of the page. */
const POPUP_BOTTOM_RESERVE = 68
/** The height of the bubble's head, two lines of translation and its foot. */
const POPUP_MIN_HEIGHT = 136
const ACTION_BAR_HEIGHT = 36

const WORD_MAX_LENGTH = 20
const SENTENCE_MAX_LENGTH = 180

/** Places the popup above the selection, or below it where there is too little room above and no less below. */
export function placePopup(
  { x, y, yBottom }: SelectionAnchor,
  size: { width: number; maxHeight: number },
  container: { width: number; height: number },
): PopupPlace {
  const above = { topPx: Math.round(y - POPUP_GAP_ABOVE), transform: ABOVE } as const
  // The reader is not laid out yet.
  if (container.width <= 0 || container.height <= 0) return { clampedX: x, ...above, maxHeight: POPUP_MIN_HEIGHT }

  const clampedX = keptInside(x, size.width, container.width)
  const roomAbove = y - POPUP_GAP_ABOVE - POPUP_TOP_MARGIN
  const roomBelow = container.height - yBottom - POPUP_GAP_BELOW - POPUP_BOTTOM_RESERVE
  const lowestEdge = container.height - POPUP_BOTTOM_RESERVE - 4

  if (Math.max(roomAbove, roomBelow) < POPUP_MIN_HEIGHT) {
    // The selection fills the view. Its end is covered, so that it can still be read from its beginning.
    const maxHeight = Math.max(POPUP_MIN_HEIGHT, Math.min(size.maxHeight, lowestEdge - POPUP_TOP_MARGIN))
    return { clampedX, topPx: lowestEdge, transform: ABOVE, maxHeight }
  }
  if (roomAbove >= POPUP_MIN_HEIGHT || roomBelow < roomAbove) {
    return { clampedX, ...above, maxHeight: Math.min(size.maxHeight, roomAbove) }
  }
  const maxHeight = Math.min(size.maxHeight, roomBelow)
  const topPx = Math.round(Math.min(yBottom + POPUP_GAP_BELOW, lowestEdge - maxHeight))
  return { clampedX, topPx, transform: BELOW, maxHeight }
}

/** Places the bar above the selection, or below one that is right at the top. */
export function placeActionBar({ x, y, yBottom }: SelectionAnchor, width: number, containerWidth: number) {
  const isBelow = y - POPUP_GAP_ABOVE - POPUP_TOP_MARGIN < ACTION_BAR_HEIGHT + POPUP_GAP_ABOVE
  return {
    clampedX: keptInside(x, width, containerWidth),
    topPx: Math.round(isBelow ? yBottom + POPUP_GAP_BELOW : y - POPUP_GAP_ABOVE),
    transform: isBelow ? BELOW : ABOVE,
  } as const
}

function keptInside(x: number, width: number, containerWidth: number): number {
  const margin = width / 2 + POPUP_SIDE_MARGIN
  return Math.round(Math.max(margin, Math.min(x, containerWidth - margin)))
}

/** Returns the place of the selection inside the reader. Both boxes are in coordinates of the window. */
export function selectionAnchor(selection: DOMRect, container: DOMRect): SelectionAnchor {
  return {
    x: selection.left + selection.width / 2 - container.left,
    y: selection.top - container.top,
    yBottom: selection.bottom - container.top,
  }
}

export function classifySelection(text: string): 'word' | 'sentence' | 'paragraph' {
  const { length } = text.trim()
  if (length <= WORD_MAX_LENGTH) return 'word'
  return length <= SENTENCE_MAX_LENGTH ? 'sentence' : 'paragraph'
}

/**
 * Returns whether the selection has moved from `y`. Not every scroll event moves it: when something above the view
 * changes its size, the browser scrolls to keep the text in place.
 */
export function hasSelectionLeft(y: number, area: HTMLElement | null): boolean {
  const selection = getSelection()
  if (!area || !selection?.rangeCount) return true
  const now = selectionAnchor(selection.getRangeAt(0).getBoundingClientRect(), area.getBoundingClientRect())
  return Math.abs(now.y - y) >= 2
}
