// The geometry of views: a view shows the map point p at p * scale + (x, y) on the screen.

import { MAP_NODE_HEIGHT, MAP_NODE_WIDTH, type Point, type Size } from '../../mapBoxes.ts'

export interface View extends Point {
  scale: number
}

export type Rect = Point & Size

/** Far: a card for each topic. Mid: the map without satellites. Near: all of it. */
export type DetailTier = 'far' | 'mid' | 'near'

export const MIN_SCALE = 0.15
const MAX_SCALE = 3
export const NEAR_SCALE = 0.75
export const FIT_MARGIN = 24
export const MID_SCALE = 0.5
const REGION_MARGIN = 32
/** The height that the legend needs, in addition to `FIT_MARGIN`. */
const LEGEND_ROOM_PX = 28
const REGION_MAX_SCALE = 1.6

export function tierAtScale(scale: number): DetailTier {
  if (scale < MID_SCALE) return 'far'
  return scale < NEAR_SCALE ? 'mid' : 'near'
}

export function toScreen({ x, y }: Point, view: View): Point {
  return { x: x * view.scale + view.x, y: y * view.scale + view.y }
}

export function toMap({ x, y }: Point, view: View): Point {
  return { x: (x - view.x) / view.scale, y: (y - view.y) / view.scale }
}

/** Returns the part of the map that a canvas of this size shows, with `marginPx` more on every side. */
export function shownRect(view: View, { width, height }: Size, marginPx = 0): Rect {
  const corner = toMap({ x: -marginPx, y: -marginPx }, view)
  return { ...corner, width: (width + 2 * marginPx) / view.scale, height: (height + 2 * marginPx) / view.scale }
}

/** Zooms within the limits, and moves the map point that was at `from` on the screen to `to`. */
export function zoomedView(view: View, factor: number, from: Point, to = from): View {
  const scale = clamp(view.scale * factor, MIN_SCALE, MAX_SCALE)
  const anchor = toMap(from, view)
  return { scale, x: to.x - anchor.x * scale, y: to.y - anchor.y * scale }
}

export function centredView(centre: Point, scale: number, { width, height }: Size): View {
  return { scale, x: width / 2 - centre.x * scale, y: height / 2 - centre.y * scale }
}

export function regionView(region: Rect, size: Size): View {
  const fit = Math.min(
    (size.width - 2 * REGION_MARGIN) / region.width,
    (size.height - 2 * REGION_MARGIN) / region.height,
  )
  return centredView(middleOf(region), clamp(fit, NEAR_SCALE, REGION_MAX_SCALE), size)
}

export function roomAboveLegend({ width, height }: Size): Size {
  return { width, height: height - LEGEND_ROOM_PX }
}

/** Shows the nodes at these points whole, with `centre` in the middle. Never enlarges; may go below `MIN_SCALE`. */
export function fitViewToNodes(points: readonly Point[], size: Size, centre?: Point, minScale = 0): View | null {
  const room = { width: size.width - 2 * FIT_MARGIN, height: size.height - 2 * FIT_MARGIN }
  const [first] = points
  if (!first || room.width <= 0 || room.height <= 0) return null
  let { x: left, y: top, x: right, y: bottom } = first
  for (const { x, y } of points) {
    left = Math.min(left, x)
    right = Math.max(right, x)
    top = Math.min(top, y)
    bottom = Math.max(bottom, y)
  }
  const middle = centre ?? { x: (left + right) / 2, y: (top + bottom) / 2 }
  const width = 2 * Math.max(middle.x - left, right - middle.x) + MAP_NODE_WIDTH
  const height = 2 * Math.max(middle.y - top, bottom - middle.y) + MAP_NODE_HEIGHT
  return centredView(middle, Math.max(minScale, Math.min(1, room.width / width, room.height / height)), size)
}

/**
 * Returns the nearest point of the border. For a point inside that is equally near to several sides, the first of left,
 * right, top and bottom counts.
 */
export function nearestBoundaryPoint(point: Point, rect: Rect): Point {
  const [right, bottom] = [rect.x + rect.width, rect.y + rect.height]
  const { x, y } = point
  if (!holds(rect, point)) return { x: clamp(x, rect.x, right), y: clamp(y, rect.y, bottom) }
  const onSides = [
    { x: rect.x, y },
    { x: right, y },
    { x, y: rect.y },
    { x, y: bottom },
  ]
  return onSides.reduce((best, side) => (distance(side, point) < distance(best, point) ? side : best))
}

/** Returns whether the point is inside. The border counts as inside. */
export function holds(rect: Rect, { x, y }: Point): boolean {
  return x >= rect.x && x <= rect.x + rect.width && y >= rect.y && y <= rect.y + rect.height
}

export function holdsRect(rect: Rect, { x, y, width, height }: Rect): boolean {
  return holds(rect, { x, y }) && holds(rect, { x: x + width, y: y + height })
}

export function overlaps(a: Rect, b: Rect): boolean {
  return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height
}

/** Returns whether the straight line between the two points passes through the rectangle. */
export function crosses(rect: Rect, from: Point, to: Point): boolean {
  const [halfWidth, halfHeight] = [rect.width / 2, rect.height / 2]
  const dx = (to.x - from.x) / 2
  const dy = (to.y - from.y) / 2
  const apartX = from.x + dx - rect.x - halfWidth
  const apartY = from.y + dy - rect.y - halfHeight
  if (Math.abs(apartX) > halfWidth + Math.abs(dx) || Math.abs(apartY) > halfHeight + Math.abs(dy)) return false
  return Math.abs(apartX * dy - apartY * dx) <= halfWidth * Math.abs(dy) + halfHeight * Math.abs(dx)
}

export function distanceToLine(point: Point, from: Point, to: Point): number {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const along = clamp(((point.x - from.x) * dx + (point.y - from.y) * dy) / (dx * dx + dy * dy || 1), 0, 1)
  return distance(point, { x: from.x + dx * along, y: from.y + dy * along })
}

export function grown({ x, y, width, height }: Rect, by: number): Rect {
  return { x: x - by, y: y - by, width: width + 2 * by, height: height + 2 * by }
}

export function middleOf({ x = 0, y = 0, width, height }: Partial<Point> & Size): Point {
  return { x: x + width / 2, y: y + height / 2 }
}

export function distance(a: Point, b: Point): number {
  return Math.hypot(a.x - b.x, a.y - b.y)
}

/** Returns `min` when `min` is larger than `max`. */
export function clamp(value: number, min: number, max: number): number {
  return Math.max(min, Math.min(max, value))
}

export function easeOut(progress: number): number {
  return 1 - (1 - clamp(progress, 0, 1)) ** 3
}
