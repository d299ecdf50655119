// A topic's title in the upper left corner of its region.

import type { Rect } from '../model/view.ts'
import { ellipsizeToWidth, labelTextWidth } from './labels.ts'

const INSET = { x: 16, y: 7 }
const HEIGHT = 18

/** Returns the part of the title that fits into the region, and its place on the map. */
export function regionTitle({ x, y, width }: Rect, title: string, titleScale: number) {
  const shownTitle = ellipsizeToWidth(title, (width - 2 * INSET.x) / titleScale)
  const size = { width: labelTextWidth(shownTitle) * titleScale, height: HEIGHT * titleScale }
  return { shownTitle, titleBox: { x: x + INSET.x, y: y + INSET.y, ...size } }
}
