// Decides which nodes stand out on the map and which are faint: the neighbours of the active node, a focused region, or
// the nodes that the host has asked for.

import type { RelationMap } from '../../../wiki/relationMap.ts'
import { topicMemberSets } from '../../grouping.ts'
import { edgesByNode } from '../../mapTables.ts'
import { satellitesByBook } from '../../satellites.ts'
import { regionFollowers, regionGroups, UNSORTED_KEY } from './scene.ts'

export const BACKGROUND_OPACITY = 0.28
export const DIMMED_OPACITY = 0.25

export interface Emphasis {
  activeId: string | null
  isTopicActive: boolean
  focusedRegion: string | null
  /** Includes the active node itself. */
  neighbours: ReadonlySet<string> | null
  /** True while all nodes but the neighbours are dimmed. A focused topic uses `foreground` instead. */
  isDimming: boolean
  focusScope: ReadonlySet<string> | null
  /** Everything else is background. */
  foreground: ReadonlySet<string> | null
}

export function emphasisOf(
  shape: RelationMap,
  activeId: string | null,
  focusedRegion: string | null,
  asked: ReadonlySet<string> | null,
): Emphasis {
  const focusScope = focusedRegion === null ? null : focusScopeOf(shape, focusedRegion)
  return {
    activeId,
    isTopicActive: activeId !== null && topicMemberSets(shape).has(activeId),
    focusedRegion,
    neighbours: activeId === null ? null : new Set([activeId, ...neighboursOf(shape, activeId)]),
    isDimming: activeId !== null && activeId !== focusedRegion,
    focusScope,
    foreground: asked ?? focusScope,
  }
}

/** `id` is that of a node or topic, or `UNSORTED_KEY`. */
export function isBackground({ foreground, focusedRegion }: Emphasis, id: string): boolean {
  if (!foreground) return false
  return id === UNSORTED_KEY ? focusedRegion !== UNSORTED_KEY : !foreground.has(id)
}

export function isDimmed({ isDimming, neighbours }: Emphasis, id: string): boolean {
  return isDimming && !neighbours?.has(id)
}

function neighboursOf(shape: RelationMap, id: string): Iterable<string> {
  const edges = edgesByNode(shape).get(id) ?? []
  return topicMemberSets(shape).get(id) ?? edges.map(({ source, target }) => (source === id ? target : source))
}

function focusScopeOf(shape: RelationMap, key: string): Set<string> {
  const members = regionGroups(shape).members.get(key) ?? []
  return new Set([...regionFollowers(shape, key), ...members.flatMap((id) => satellitesByBook(shape).get(id) ?? [])])
}
