// Arranges the members of one topic by a force simulation. Members that have a position already do not move.

import { forceCollide, forceLink, forceManyBody, forceSimulation, forceX, forceY } from 'd3-force'
import { centroidOf, type Point, type Positions } from '../mapBoxes.ts'
import { append } from '../mapTables.ts'
import type { LayoutEdge, LayoutNode } from './layoutMessages.ts'
import { LAYOUT_NODE_GAP } from './shelves.ts'

const ORIGIN: Point = { x: 0, y: 0 }
const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5))

interface Body extends Point {
  id: string
  radius: number
  /** The fixed position of a body that must not move. */
  fx?: number
  fy?: number
}

/** Returns positions relative to the centre of the members that had one before. */
export function layoutClusterMembers(
  members: readonly LayoutNode[],
  edges: readonly LayoutEdge[],
  positions: Positions,
): Map<string, Point> {
  const origin = centroidOf(members.flatMap(({ id }) => positions.get(id) ?? [])) ?? ORIGIN
  const saved = new Map<string, Point>()
  for (const { id } of members) {
    const point = positions.get(id)
    if (point) saved.set(id, { x: point.x - origin.x, y: point.y - origin.y })
  }
  if (saved.size === members.length) return saved
  if (members.length === 1) return new Map(members.map(({ id }) => [id, ORIGIN]))

  const bodies = startingBodies(members, edges, saved)
  simulate(bodies, edges)
  return new Map(bodies.map(({ id, x, y }) => [id, { x, y }]))
}

/** A new member starts beside its neighbours that have a position, or else on a spiral outside all of them. */
function startingBodies(members: readonly LayoutNode[], edges: readonly LayoutEdge[], saved: Positions): Body[] {
  const reach = saved.values().reduce((most, { x, y }) => Math.max(most, Math.hypot(x, y) + 80), 0)
  const neighbours = neighboursOf(edges)
  return members.map(({ id, width, height }, place) => {
    const radius = (Math.hypot(width, height) + LAYOUT_NODE_GAP) / 2
    const point = saved.get(id)
    if (point) return { id, radius, ...point, fx: point.x, fy: point.y }
    const anchor = centroidOf((neighbours.get(id) ?? []).flatMap((other) => saved.get(other) ?? []))
    const distance = anchor ? 60 : reach + 40 * Math.sqrt(place + 1)
    const { x, y } = anchor ?? ORIGIN
    const angle = place * GOLDEN_ANGLE
    return { id, radius, x: x + Math.cos(angle) * distance, y: y + Math.sin(angle) * distance }
  })
}

function simulate(bodies: Body[], edges: readonly LayoutEdge[]): void {
  const ticks = Math.round(Math.min(300, Math.max(80, 60_000 / bodies.length)))
  // The library replaces the ends of the links that it is given.
  const links = forceLink<Body, LayoutEdge>(edges.map((edge) => ({ ...edge }))).id(({ id }) => id)
  const collisions = forceCollide<Body>(({ radius }) => radius)
  const simulation = forceSimulation(bodies)
    .stop()
    .force('link', links.distance(110).strength(0.4))
    .force('charge', forceManyBody().strength(-150).distanceMax(500))
    .force('collide', collisions)
    .force('x', forceX(0).strength(0.06))
    .force('y', forceY(0).strength(0.06))
  simulation.alphaDecay(1 - simulation.alphaMin() ** (1 / ticks)).tick(ticks)
}

/** A neighbour is listed once for each edge. */
export function neighboursOf(edges: readonly LayoutEdge[]): Map<string, string[]> {
  const neighbours = new Map<string, string[]>()
  for (const { source, target } of edges) {
    append(neighbours, source, target)
    append(neighbours, target, source)
  }
  return neighbours
}
