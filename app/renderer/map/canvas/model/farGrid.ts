// The map from far away: one card for each region, in a grid that ignores the map's own positions and zoom.

import { nodesById, type RelationMap } from '../../../wiki/relationMap.ts'
import { comparePaths } from '../../../wiki/wikiIndex.ts'
import { mapNodeTier, type Point, type Size } from '../../mapBoxes.ts'
import { regionGroups, type Scene, type SceneNode, sceneNode, sceneNodes, UNSORTED_KEY } from './scene.ts'
import { clamp, middleOf, nearestBoundaryPoint, type Rect, type View } from './view.ts'

export const CARD_WIDTH = 184
export const CARD_HEIGHT = 84
const GAP = 16
const MIN_FIT = 0.6
const MAX_DOTS = 8

export interface FarGrid {
  columns: number
  /** Maps grid coordinates to the screen while the grid is not scrolled. */
  view: View
  /** How far the grid can be scrolled; 0 for a grid that fits. */
  maxOffset: number
}

/** Returns the keys of the regions as they lie on the map, row by row; Unsorted comes last. */
export function farCards({ regions }: Scene): string[] {
  const topics = [...regions].filter(([key]) => key !== UNSORTED_KEY)
  topics.sort(([, a], [, b]) => (Math.abs(a.y - b.y) < 1 ? a.x - b.x : a.y - b.y))
  return [...topics.map(([key]) => key), ...(regions.has(UNSORTED_KEY) ? [UNSORTED_KEY] : [])]
}

export function farGridLayout(count: number, canvas: Size): FarGrid {
  const columns = clamp(Math.floor((canvas.width - 2 * GAP) / (CARD_WIDTH + GAP)), 1, count)
  const width = columns * (CARD_WIDTH + GAP) - GAP
  const height = Math.max(0, Math.ceil(count / columns) * (CARD_HEIGHT + GAP) - GAP)
  const room = canvas.height - 2 * GAP
  const scale = height <= room ? 1 : Math.max(MIN_FIT, room / height)
  const maxOffset = scale === MIN_FIT ? Math.max(0, height * scale - room) : 0
  const y = maxOffset > 0 ? GAP : (canvas.height - height * scale) / 2
  return { columns, maxOffset, view: { scale, x: (canvas.width - width * scale) / 2, y } }
}

export function cardCell(place: number, columns: number): Rect {
  const [x, y] = [(place % columns) * (CARD_WIDTH + GAP), Math.floor(place / columns) * (CARD_HEIGHT + GAP)]
  return { x, y, width: CARD_WIDTH, height: CARD_HEIGHT }
}

/** Returns the members that get a dot on the card: sources first. */
export function cardMembers(scene: Scene, graph: RelationMap, key: string): SceneNode[] {
  const titleOf = (id: string) => nodesById(graph).get(id)?.title ?? ''
  return sceneNodes(scene, regionGroups(scene.shape).members.get(key))
    .sort((a, b) => mapNodeTier(a.type) - mapNodeTier(b.type) || comparePaths(titleOf(a.id), titleOf(b.id)))
    .slice(0, MAX_DOTS)
}

/**
 * Returns one line for each pair of topics that are linked, directly or between nodes that belong to one topic only.
 */
export function cardLinks(scene: Scene, cards: readonly string[], columns: number): Array<{ from: Point; to: Point }> {
  const places = new Map(cards.map((key, place) => [key, place]))
  function cardOf(id: string): number | undefined {
    const node = sceneNode(scene, id)
    return places.get((node?.type === 'question' ? id : node?.soleTopic) ?? '')
  }
  const links = new Map<number, { from: Point; to: Point }>()
  for (const { source, target } of scene.shape.edges) {
    const [a, b] = [cardOf(source), cardOf(target)]
    if (a === undefined || b === undefined || a === b) continue
    const [first, second] = [cardCell(a, columns), cardCell(b, columns)]
    const link = {
      from: nearestBoundaryPoint(middleOf(second), first),
      to: nearestBoundaryPoint(middleOf(first), second),
    }
    links.set(Math.min(a, b) * cards.length + Math.max(a, b), link)
  }
  return [...links.values()]
}
