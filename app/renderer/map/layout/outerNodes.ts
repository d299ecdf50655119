// Places the nodes outside all regions: in the gaps between the shelves, close to the nodes that they are linked to.

import { centroidOf, clusterAnchor, type Point, type Positions } from '../mapBoxes.ts'
import type { LayoutNode } from './layoutMessages.ts'
import { type Card, type Gap, gapLine, LAYOUT_NODE_GAP, liesInGap, type Shelf, shelfGaps } from './shelves.ts'

/** Keeps two nodes that stand exactly one gap apart from overlapping by a rounding error. */
const OVERLAP_EPSILON = 0.000001

export interface PackedMap {
  shelves: readonly Shelf[]
  /** Returns the card of a topic, or of a member's topic. */
  cardOf(id: string): Card | undefined
  neighbours: ReadonlyMap<string, readonly string[]>
}

export interface PlacedNode extends LayoutNode, Point {}

export function placeOuterNodes(nodes: readonly LayoutNode[], known: Positions, packed: PackedMap): PlacedNode[] {
  const gaps = shelfGaps(packed.shelves)
  const nearCardOf = ({ near }: LayoutNode) => (near === undefined ? undefined : packed.cardOf(near))
  const points = new Map<string, Point>()
  for (const node of nodes) {
    const point = known.get(node.id)
    if (point && canStay({ ...node, ...point }, nearCardOf(node), gaps)) points.set(node.id, point)
  }
  const kept = new Set(points.keys())

  function anchorOf(node: LayoutNode): Point | null {
    const nearCard = nearCardOf(node)
    if (nearCard) return clusterAnchor(nearCard)
    const linked = (packed.neighbours.get(node.id) ?? []).flatMap((id) => {
      const card = packed.cardOf(id)
      return card ? clusterAnchor(card) : (points.get(id) ?? [])
    })
    return centroidOf(linked)
  }

  // A node that is linked only to other outer nodes waits until one of them has its place.
  const pending = new Set(nodes.filter(({ id }) => !kept.has(id)))
  function place(node: LayoutNode, anchor: Point | null): void {
    if (!anchor) return
    points.set(node.id, pointInNearestGap(anchor, node.height, gaps))
    pending.delete(node)
  }
  while (pending.size > 0) {
    const waiting = pending.size
    for (const node of pending) place(node, anchorOf(node))
    const [first] = pending
    if (first && pending.size === waiting) place(first, { x: 0, y: gaps.at(-1)?.y ?? 0 })
  }

  const placed = nodes.map((node) => ({ ...node, x: 0, y: 0, ...points.get(node.id) }))
  const obstacles = placed.filter(({ id }) => kept.has(id))
  const newcomers = placed
    .filter(({ id }) => !kept.has(id))
    .map((node) => ({ node, gap: gaps.findIndex((gap) => liesInGap(gap, node.y, 0)) }))
    .sort((a, b) => a.gap - b.gap || a.node.x - b.node.x)
    .map(({ node }) => node)
  return [...obstacles, ...spreadOut(newcomers, obstacles)]
}

/**
 * Returns whether a node may keep its position: inside a gap, where no region is, and beside its topic if it has one.
 */
function canStay({ x, y, width, height }: PlacedNode, nearCard: Card | undefined, gaps: readonly Gap[]): boolean {
  const at = gaps.findIndex((gap) => liesInGap(gap, y, height))
  if (at === -1) return false
  if (!nearCard) return true
  const isBesideShelf = gaps[at]?.bottom === nearCard.y || gaps[at - 1]?.bottom === nearCard.y
  return isBesideShelf && x >= nearCard.x - width && x <= nearCard.x + nearCard.width + width
}

function pointInNearestGap(anchor: Point, height: number, gaps: readonly Gap[]): Point {
  let nearest = { x: anchor.x, y: Infinity }
  for (const gap of gaps) {
    const y = gapLine(gap, height)
    if (y === null || Math.abs(y - anchor.y) >= Math.abs(nearest.y - anchor.y)) continue
    nearest = { x: Math.min(Math.max(anchor.x, 0), gap.right), y }
  }
  return nearest
}

/** The horizontal stretches in which no node of this size fits at this height. Overlapping stretches are joined. */
interface Lane extends Pick<PlacedNode, 'y' | 'width' | 'height'> {
  blocked: Array<{ from: number; to: number }>
}

/**
 * Moves each node in turn to the first free place on its right, where it becomes an obstacle for the next. A row of
 * thousands of nodes is one stretch, which is passed in one step.
 */
export function spreadOut(nodes: readonly PlacedNode[], obstacles: readonly PlacedNode[]): PlacedNode[] {
  const laneKey = ({ y, width, height }: PlacedNode) => `${y} ${width} ${height}`
  const lanes = new Map(nodes.map((node): [string, Lane] => [laneKey(node), { ...node, blocked: [] }]))
  function addObstacle(obstacle: PlacedNode): void {
    for (const lane of lanes.values()) block(lane, obstacle)
  }

  obstacles.forEach(addObstacle)
  return nodes.map((node) => {
    const stretch = lanes
      .get(laneKey(node))
      ?.blocked.find(({ from, to }) => node.x > from + OVERLAP_EPSILON && node.x < to - OVERLAP_EPSILON)
    const spread = { ...node, x: stretch?.to ?? node.x }
    addObstacle(spread)
    return spread
  })
}

function block(lane: Lane, { x, y, width, height }: PlacedNode): void {
  if (Math.abs(y - lane.y) >= (height + lane.height) / 2) return
  const clearance = (width + lane.width) / 2 + LAYOUT_NODE_GAP
  const joined = { from: x - clearance, to: x + clearance }
  const apart = [joined]
  for (const stretch of lane.blocked) {
    if (Math.min(stretch.to, joined.to) - Math.max(stretch.from, joined.from) <= OVERLAP_EPSILON) {
      apart.push(stretch)
    } else {
      joined.from = Math.min(joined.from, stretch.from)
      joined.to = Math.max(joined.to, stretch.to)
    }
  }
  lane.blocked = apart
}
