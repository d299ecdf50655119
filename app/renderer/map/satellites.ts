// An excerpt has no position of its own on the map. It is a "satellite": drawn beside its source, and moved with it.

import { nodesById, type RelationMap } from '../wiki/relationMap.ts'
import { comparePaths } from '../wiki/wikiIndex.ts'
import type { Point, Positions } from './mapBoxes.ts'
import { append, oncePerShape } from './mapTables.ts'

/** The satellites' angles, in degrees with y growing downwards: the first ones fan out above and to the right. */
export const SATELLITE_ANGLES = [-60, -20, 20, -100, -140, 60, -180, 100] as const
export const SATELLITE_RADIUS_INNER = 20
export const SATELLITE_RADIUS_OUTER = 34

/** The source of each satellite. */
export const satelliteParents = oncePerShape((map): ReadonlyMap<string, string> => {
  const parents = new Map<string, string>()
  for (const { relations } of map.edges) {
    for (const { source, target, kind } of relations) if (kind === 'book') parents.set(source, target)
  }
  return parents
})

/** The satellites of each source, sorted by title. */
export const satellitesByBook = oncePerShape((map): ReadonlyMap<string, readonly string[]> => {
  const nodes = nodesById(map)
  const titleOf = (id: string) => nodes.get(id)?.title ?? ''
  const satellites = new Map<string, string[]>()
  for (const [satellite, book] of satelliteParents(map)) append(satellites, book, satellite)
  for (const ids of satellites.values()) ids.sort((a, b) => comparePaths(titleOf(a), titleOf(b)) || comparePaths(a, b))
  return satellites
})

/** Returns the positions of satellites, for the sources that have one in `positions`. */
export function placeExcerptSatellites(map: RelationMap, positions: Positions): Map<string, Point> {
  const points = new Map<string, Point>()
  for (const [book, satellites] of satellitesByBook(map)) {
    const centre = positions.get(book)
    if (!centre) continue
    for (const [place, id] of satellites.entries()) {
      const angle = ((SATELLITE_ANGLES[place % SATELLITE_ANGLES.length] ?? 0) * Math.PI) / 180
      const radius = place < SATELLITE_ANGLES.length ? SATELLITE_RADIUS_INNER : SATELLITE_RADIUS_OUTER
      points.set(id, { x: centre.x + Math.cos(angle) * radius, y: centre.y + Math.sin(angle) * radius })
    }
  }
  return points
}
