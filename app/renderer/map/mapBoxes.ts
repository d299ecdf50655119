// The sizes of nodes and topic regions on the map, in map units, for both the layout and the drawing.

import type { MapNodeType } from '../wiki/relationMap.ts'

export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

/** `x` and `y` are the top left corner; `rx` is the corners' radius. */
export interface Box extends Point, Size {
  rx: number
}

/** The centre of each node, by its id. */
export type Positions = ReadonlyMap<string, Point>

export const MAP_NODE_WIDTH = 96
export const MAP_NODE_HEIGHT = 52
export const MAP_SMALL_NODE_SIZE = 28

const CLUSTER_PADDING = 20
/** The height of the topic's title, at the top of its region. */
const CLUSTER_HEADER = 20
const CLUSTER_MIN_WIDTH = 200
const CLUSTER_MIN_HEIGHT = 120
const CLUSTER_CORNER = 12

/** Returns the importance of a kind of node: 1 for sources. Nodes of tier 3 have the small box. */
export function mapNodeTier(type: MapNodeType): 1 | 2 | 3 {
  if (type === 'book') return 1
  return type === 'output' || type === 'excerpt' ? 2 : 3
}

/** Returns the region round the members of a topic, or round `fallback` when it has none. */
export function clusterBox(points: readonly Point[], fallback: Point): Box {
  let { x: left, y: top, x: right, y: bottom } = points[0] ?? fallback
  for (const { x, y } of points) {
    left = Math.min(left, x)
    right = Math.max(right, x)
    top = Math.min(top, y)
    bottom = Math.max(bottom, y)
  }
  const width = Math.max(CLUSTER_MIN_WIDTH, right - left + MAP_NODE_WIDTH + 2 * CLUSTER_PADDING)
  const height = Math.max(CLUSTER_MIN_HEIGHT, bottom - top + MAP_NODE_HEIGHT + 2 * CLUSTER_PADDING + CLUSTER_HEADER)
  const x = (left + right - width) / 2
  const y = (top + bottom - CLUSTER_HEADER - height) / 2
  return { x, y, width, height, rx: CLUSTER_CORNER }
}

/** Returns the middle of a region below its title. */
export function clusterAnchor({ x, y, width, height }: Point & Size): Point {
  return { x: x + width / 2, y: y + (height + CLUSTER_HEADER) / 2 }
}

export function centroidOf(points: readonly Point[]): Point | null {
  if (points.length === 0) return null
  const meanOf = (axis: keyof Point) => points.reduce((sum, point) => sum + point[axis], 0) / points.length
  return { x: meanOf('x'), y: meanOf('y') }
}
