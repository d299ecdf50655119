// Finds the place of the details card: beside its node, on the side that has room, and never outside the canvas.

import type { Point, Size } from '../../mapBoxes.ts'
import { type Scene, sceneNode } from './scene.ts'
import { clamp, toScreen, type View } from './view.ts'

export const DETAILS_WIDTH = 236
const BESIDE = 18
const ABOVE = 16
/** `BELOW` and `OVER` keep clear of the glyph, which is drawn a little above the node's position. */
const BELOW = 12
const OVER = 28
const BORDER_GAP = 8
/** The distance of a topic's title from the corner of its region. */
const TITLE_ANCHOR = { x: 20, y: 24 }

/** Returns the card's top left corner on the screen. */
export function detailsCardPlace(scene: Scene, id: string, view: View, canvas: Size, cardHeight: number): Point {
  const region = scene.regions.get(id)
  const anchor = region ? { x: region.x + TITLE_ANCHOR.x, y: region.y + TITLE_ANCHOR.y } : sceneNode(scene, id)
  if (!anchor) return { x: BORDER_GAP, y: BORDER_GAP }
  const { x, y } = toScreen(anchor, view)
  let left = x + BESIDE + DETAILS_WIDTH > canvas.width ? x - BESIDE - DETAILS_WIDTH : x + BESIDE
  let top = y - ABOVE + cardHeight > canvas.height ? y + ABOVE - cardHeight : y - ABOVE
  // Neither side has room in the middle of a local graph, where the card would hide its own node.
  if (left < 0 && x > BESIDE) {
    left = x - DETAILS_WIDTH / 2
    top = y + BELOW + cardHeight > canvas.height ? y - OVER - cardHeight : y + BELOW
  }
  return {
    x: clamp(left, BORDER_GAP, canvas.width - DETAILS_WIDTH - BORDER_GAP),
    y: clamp(top, BORDER_GAP, canvas.height - cardHeight - BORDER_GAP),
  }
}
