// The positions of all nodes, regions and lines on the map, independent of the view and the selection. A scene holds
// ids and types but no titles, so saving a page does not change it.

import type { MapNodeType, RelationMap, RelationMapEdge } from '../../../wiki/relationMap.ts'
import { classifyMapNodes, soleTopicMap } from '../../grouping.ts'
import { type Box, clusterBox, type Point, type Positions } from '../../mapBoxes.ts'
import { append, oncePerShape } from '../../mapTables.ts'
import { placeExcerptSatellites, satelliteParents } from '../../satellites.ts'
import { holds, nearestBoundaryPoint } from './view.ts'

/** The key of the region "Unsorted", used wherever a region's key is a topic's id. */
export const UNSORTED_KEY = '__unclassified__'

/** A glyph is drawn this far above its node's position, to leave room for the label. */
export const GLYPH_LIFT = 8

export interface SceneNode extends Point {
  id: string
  type: MapNodeType
  /** The source on which an excerpt hangs. Such an excerpt is called a satellite. */
  parent: string | undefined
  soleTopic: string | undefined
}

export interface SceneLine {
  edge: RelationMapEdge
  from: Point
  to: Point
  /** True for a line between different topics. */
  isCross: boolean
  hasSatellite: boolean
}

export interface Scene {
  shape: RelationMap
  visible: ReadonlySet<string>
  /** `nodes` and `lines` match the graph's nodes and edges by index; null for those hidden or without a position. */
  nodes: ReadonlyArray<SceneNode | null>
  lines: ReadonlyArray<SceneLine | null>
  /** The box of each region, by topic id or `UNSORTED_KEY`. */
  regions: ReadonlyMap<string, Box>
}

const placesOf = oncePerShape(({ nodes, edges }) => {
  const ofEdges = new Map<string, number[]>()
  edges.forEach(({ source, target }, place) => {
    append(ofEdges, source, place)
    append(ofEdges, target, place)
  })
  return { ofNode: new Map(nodes.map(({ id }, place) => [id, place])), ofEdges }
})

/** The nodes inside each region, and the nodes near it. */
export const regionGroups = oncePerShape((map) => {
  const [members, near] = [new Map<string, string[]>(), new Map<string, string[]>()]
  for (const [id, { kind, topic = UNSORTED_KEY }] of classifyMapNodes(map)) {
    if (kind !== 'between') append(kind === 'near' ? near : members, topic, id)
  }
  return { members, near }
})

export function visibleNodeIds(
  graph: RelationMap,
  types: ReadonlySet<MapNodeType>,
  scope: ReadonlySet<string> | null,
): Set<string> {
  const ids = new Set<string>()
  for (const { id, type } of graph.nodes) if (types.has(type) && (!scope || scope.has(id))) ids.add(id)
  for (const [satellite, book] of satelliteParents(graph)) if (!ids.has(book)) ids.delete(satellite)
  return ids
}

export function buildScene(shape: RelationMap, visible: ReadonlySet<string>, positions: Positions): Scene {
  const [parents, sole] = [satelliteParents(shape), soleTopicMap(shape)]
  const satellites = placeExcerptSatellites(shape, positions)
  const nodes = shape.nodes.map(({ id, type }) => {
    const parent = parents.get(id)
    const point = visible.has(id) && (parent ? satellites : positions).get(id)
    return point ? { id, type, ...snapped(point), parent, soleTopic: sole.get(id) } : null
  })
  const scene = { shape, visible, nodes, lines: [], regions: new Map<string, Box>() }
  const topics = nodes.flatMap((node) => (node?.type === 'question' ? node.id : []))
  placeRegions(scene, [...topics, UNSORTED_KEY])
  return { ...scene, lines: shape.edges.map((edge) => lineOf(scene, edge)) }
}

/** Returns the scene during a drag. Computes only the parts that the moved nodes affect. */
export function withMoves(before: Scene, moved: Positions): Scene {
  if (moved.size === 0) return before
  const { shape } = before
  const { ofNode, ofEdges } = placesOf(shape)
  const scene = { ...before, nodes: [...before.nodes], lines: [...before.lines], regions: new Map(before.regions) }
  const points = new Map([...moved, ...placeExcerptSatellites(shape, moved)])
  const regionKeys = new Set<string>()
  for (const [id, point] of points) {
    const place = ofNode.get(id) ?? -1
    const node = scene.nodes[place]
    if (!node) continue
    scene.nodes[place] = { ...node, ...snapped(point) }
    regionKeys.add(node.type === 'question' ? id : (node.soleTopic ?? UNSORTED_KEY))
  }
  placeRegions(scene, regionKeys)
  for (const id of [...points.keys(), ...regionKeys]) {
    for (const place of ofEdges.get(id) ?? []) {
      const edge = shape.edges[place]
      if (edge) scene.lines[place] = lineOf(scene, edge)
    }
  }
  return scene
}

/** Returns null for a node that is hidden or has no place. */
export function sceneNode({ shape, nodes }: Scene, id: string): SceneNode | null {
  return nodes[placesOf(shape).ofNode.get(id) ?? -1] ?? null
}

export function sceneNodes(scene: Scene, ids: Iterable<string> = []): SceneNode[] {
  return [...ids].flatMap((id) => sceneNode(scene, id) ?? [])
}

export function linesAt({ shape, lines }: Scene, id: string): SceneLine[] {
  return (placesOf(shape).ofEdges.get(id) ?? []).flatMap((place) => lines[place] ?? [])
}

/** Returns the nodes that move when a region is dragged: the topic, its own members, and the nodes near it. */
export function regionFollowers(shape: RelationMap, key: string): string[] {
  const { members, near } = regionGroups(shape)
  return [...(key === UNSORTED_KEY ? [] : [key]), ...(members.get(key) ?? []), ...(near.get(key) ?? [])]
}

export function glyphCentre({ x, y }: Point): Point {
  return { x, y: y - GLYPH_LIFT }
}

/** Rounds to whole map units, as the browser does with elements, so that lines end exactly at them. */
function snapped({ x, y }: Point): Point {
  return { x: Math.round(x), y: Math.round(y) }
}

function placeRegions(scene: Scene & { regions: Map<string, Box> }, keys: Iterable<string>): void {
  for (const key of keys) {
    const members = sceneNodes(scene, regionGroups(scene.shape).members.get(key))
    const anchor = key === UNSORTED_KEY ? members[0] : sceneNode(scene, key)
    if (anchor) scene.regions.set(key, clusterBox(members, anchor))
  }
}

function lineOf(scene: Scene, edge: RelationMapEdge): SceneLine | null {
  const source = sceneNode(scene, edge.source)
  const target = sceneNode(scene, edge.target)
  if (!source || !target) return null
  if (source.type === 'question') return topicLinkOf(scene, edge, target, source.id)
  if (target.type === 'question') return topicLinkOf(scene, edge, source, target.id)
  // A satellite has a stem to its source instead of a line.
  if (source.parent === target.id || target.parent === source.id) return null
  const isCross = source.soleTopic === undefined || source.soleTopic !== target.soleTopic
  const hasSatellite = Boolean(source.parent ?? target.parent)
  return { edge, from: glyphCentre(source), to: glyphCentre(target), isCross, hasSatellite }
}

/** A member lies inside the region and needs no line. A node outside gets one that ends at the region's border. */
function topicLinkOf(scene: Scene, edge: RelationMapEdge, node: SceneNode, topic: string): SceneLine | null {
  if (node.type === 'question' || node.soleTopic === topic) return null
  const region = scene.regions.get(topic)
  if (!region || holds(region, node)) return null
  const from = glyphCentre(node)
  return { edge, from, to: nearestBoundaryPoint(from, region), isCross: true, hasSatellite: Boolean(node.parent) }
}
