// Builds the layout's input from a relation map, and finds the nodes that need new positions in another group.

import { nodesById, type RelationMap } from '../../wiki/relationMap.ts'
import { classifyMapNodes, type NodeClassification, topicMemberSets } from '../grouping.ts'
import { MAP_NODE_HEIGHT, MAP_NODE_WIDTH, MAP_SMALL_NODE_SIZE, mapNodeTier } from '../mapBoxes.ts'
import { oncePerShape } from '../mapTables.ts'
import { satelliteParents } from '../satellites.ts'
import type { LayoutFlags, LayoutWorkerRequest } from './layoutMessages.ts'

/** What `groupKeyOf` returns for each node, by the node's id. */
export type GroupKeys = ReadonlyMap<string, string>

export interface LayoutInput extends Omit<LayoutWorkerRequest, 'positions'> {
  /** Everything that needs a position: the nodes, then the topics. */
  ids: readonly string[]
  groups: GroupKeys
}

const LARGE = { width: MAP_NODE_WIDTH, height: MAP_NODE_HEIGHT }
const SMALL = { width: MAP_SMALL_NODE_SIZE, height: MAP_SMALL_NODE_SIZE }

export const buildLayoutInput = oncePerShape((map: RelationMap): LayoutInput => {
  const [classes, parents, nodes] = [classifyMapNodes(map), satelliteParents(map), nodesById(map)]
  const topics = [...topicMemberSets(map).keys()]
  const sizeOf = (id: string) => (mapNodeTier(nodes.get(id)?.type ?? 'book') === 3 ? SMALL : LARGE)
  const folded = (id: string) => parents.get(id) ?? id
  return {
    ids: [...classes.keys(), ...topics],
    nodes: Array.from(classes, ([id, standing]) => ({ id, ...sizeOf(id), ...workerFlagsOf(standing) })),
    groups: new Map(Array.from(classes, ([id, standing]) => [id, groupKeyOf(standing)])),
    clusters: topics.map((id) => ({ id })),
    edges: map.edges
      .map(({ source, target }) => ({ source: folded(source), target: folded(target) }))
      .filter(({ source, target }) => source !== target),
  }
})

export function groupKeyOf({ kind, topic }: NodeClassification): string {
  return topic === undefined ? kind : `${kind}:${topic}`
}

export function workerFlagsOf({ kind, topic }: NodeClassification): LayoutFlags {
  if (kind === 'member') return { cluster: topic }
  if (kind === 'near') return { near: topic }
  return kind === 'unclassified' ? { unclassified: true } : {}
}

/** The unclassified nodes form one grid: when one enters or leaves it, all of them count as changed. */
export function changedGroupIds(previous: GroupKeys, current: GroupKeys): string[] {
  const changed = new Set<string>()
  let hasPoolChanged = false
  for (const [id, key] of current) {
    const before = previous.get(id)
    if (before === undefined ? !key.startsWith('member:') : before !== key) changed.add(id)
    hasPoolChanged ||= (before === 'unclassified') !== (key === 'unclassified')
  }
  if (hasPoolChanged) for (const [id, key] of current) if (key === 'unclassified') changed.add(id)
  return [...changed]
}
