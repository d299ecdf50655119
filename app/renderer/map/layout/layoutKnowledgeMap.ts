// Lays the map out topic by topic: each becomes a region that holds its members, the unclassified nodes form a grid,
// all of these are packed on shelves, and the remaining nodes go into the gaps between them.

import { clusterAnchor, clusterBox, MAP_NODE_HEIGHT, MAP_NODE_WIDTH, type Point, type Positions } from '../mapBoxes.ts'
import { breadthFirst } from '../mapTables.ts'
import { layoutClusterMembers, neighboursOf } from './clusterMembers.ts'
import type { LayoutEdge, LayoutNode, LayoutWorkerReply, LayoutWorkerRequest } from './layoutMessages.ts'
import { placeOuterNodes } from './outerNodes.ts'
import {
  type Card,
  compareIds,
  LAYOUT_NODE_GAP,
  type LinkWeights,
  orderClustersByAffinity,
  packShelves,
} from './shelves.ts'

const POOL_MAX_COLUMNS = 6
/** Regions whose tops differ by no more than this stand on one shelf. */
const ORDER_Y_TOLERANCE = 1

/** `packShelves` sets the region's `x` and `y`. Its `points` are relative to that corner. */
interface Region extends Card {
  points: Positions
}

export function layoutKnowledgeMap(request: LayoutWorkerRequest): LayoutWorkerReply {
  const members = new Map(request.clusters.map(({ id }): [string, LayoutNode[]] => [id, []]))
  const topicOf = new Map(members.keys().map((id) => [id, id]))
  const loose = new Map<string, LayoutNode>()
  for (const node of request.nodes) {
    if (members.has(node.id) || loose.has(node.id)) continue
    loose.set(node.id, node)
    if (node.cluster === undefined || !members.has(node.cluster)) continue
    members.get(node.cluster)?.push(node)
    topicOf.set(node.id, node.cluster)
  }
  const exists = (id: string) => loose.has(id) || members.has(id)
  const edges = request.edges.filter(({ source, target }) => source !== target && exists(source) && exists(target))
  const neighbours = neighboursOf(edges)

  const innerEdges = Map.groupBy(edges, ({ source, target }) => {
    const isInner = loose.has(source) && loose.has(target) && topicOf.get(source) === topicOf.get(target)
    return isInner ? topicOf.get(source) : undefined
  })
  const regions = new Map(
    topicOrder(members, linkWeights(edges, topicOf), request.positions).map((topic) => [
      topic,
      regionOf(layoutClusterMembers(members.get(topic) ?? [], innerEdges.get(topic) ?? [], request.positions)),
    ]),
  )

  const { pool = [], outer = [] } = Object.groupBy(loose.values(), ({ id, near, unclassified }) => {
    if (topicOf.has(id)) return 'member'
    const isTied = (near !== undefined && members.has(near)) || neighbours.has(id)
    return isTied && !unclassified ? 'outer' : 'pool'
  })
  const cards = [...regions.values(), ...(pool.length > 0 ? [regionOf(poolGrid(pool, neighbours))] : [])]
  const shelves = packShelves(cards)

  const reply = new Map<string, Point>()
  for (const [topic, region] of regions) reply.set(topic, clusterAnchor(region))
  for (const card of cards) for (const [id, { x, y }] of card.points) reply.set(id, { x: card.x + x, y: card.y + y })
  const packed = { shelves, neighbours, cardOf: (id: string) => regions.get(topicOf.get(id) ?? '') }
  for (const { id, x, y } of placeOuterNodes(outer, request.positions, packed)) reply.set(id, { x, y })
  return reply
}

function regionOf(points: Positions): Region {
  const box = clusterBox([...points.values()], { x: 0, y: 0 })
  return { ...box, points: new Map(points.entries().map(([id, { x, y }]) => [id, { x: x - box.x, y: y - box.y }])) }
}

function linkWeights(edges: readonly LayoutEdge[], topicOf: ReadonlyMap<string, string>): LinkWeights {
  const weights = new Map<string, Map<string, number>>()
  function count(from: string, to: string): void {
    const own = weights.get(from) ?? new Map<string, number>()
    weights.set(from, own.set(to, (own.get(to) ?? 0) + 1))
  }
  for (const { source, target } of edges) {
    const [a, b] = [topicOf.get(source), topicOf.get(target)]
    if (a === undefined || b === undefined || a === b) continue
    count(a, b)
    count(b, a)
  }
  return weights
}

/** When most topics have positions, keeps their order and adds new topics at the end. */
function topicOrder(members: ReadonlyMap<string, readonly LayoutNode[]>, weights: LinkWeights, known: Positions) {
  const byAffinity = orderClustersByAffinity([...members.keys()], (topic) => members.get(topic)?.length ?? 0, weights)
  const placed = [...members].flatMap(([topic, nodes]) => {
    const point = known.get(topic)
    const memberPoints = nodes.flatMap(({ id }) => known.get(id) ?? [])
    return point ? [{ topic, x: point.x, top: clusterBox(memberPoints, point).y }] : []
  })
  if (placed.length < members.size / 2) return byAffinity
  placed.sort((a, b) =>
    Math.abs(a.top - b.top) > ORDER_Y_TOLERANCE ? a.top - b.top : a.x - b.x || compareIds(a.topic, b.topic),
  )
  return [...placed.map(({ topic }) => topic), ...byAffinity.filter((topic) => !known.has(topic))]
}

/** Places the unclassified nodes in a grid, linked ones next to each other. */
function poolGrid(pool: readonly LayoutNode[], neighbours: ReadonlyMap<string, readonly string[]>): Positions {
  const inPool = new Set(pool.map(({ id }) => id))
  const neighboursInPool = (id: string) => (neighbours.get(id) ?? []).filter((other) => inPool.has(other))
  const seen = new Set<string>()
  const ordered = pool.flatMap(({ id }) => breadthFirst(id, neighboursInPool, seen))
  // Unsorted pages always show their labels, so the small ones need a whole cell too.
  const [width, height] = [MAP_NODE_WIDTH + LAYOUT_NODE_GAP, MAP_NODE_HEIGHT + LAYOUT_NODE_GAP]
  return new Map(
    ordered.map((id, at) => [
      id,
      { x: (at % POOL_MAX_COLUMNS) * width, y: Math.floor(at / POOL_MAX_COLUMNS) * height },
    ]),
  )
}
