// Classifies the nodes of the map by their topics: members of one, near one, between several, or unclassified. The
// tables are built once for each map and shared.

import type { RelationMap } from '../wiki/relationMap.ts'
import { append, breadthFirst, edgesByNode, oncePerShape } from './mapTables.ts'
import { satelliteParents, satellitesByBook } from './satellites.ts'

export type NodeClassification =
  { kind: 'member' | 'near'; topic: string } | { kind: 'between' | 'unclassified'; topic?: undefined }

/**
 * The members of every topic, in map order: the sources and pages that it includes, and the excerpts of those sources.
 */
export const topicMemberSets = oncePerShape((map): ReadonlyMap<string, ReadonlySet<string>> => {
  const satellites = satellitesByBook(map)
  const members = new Map(map.nodes.filter(({ type }) => type === 'question').map(({ id }) => [id, new Set<string>()]))
  for (const { relations } of map.edges) {
    for (const { source, target, kind } of relations) {
      if (kind !== 'includes') continue
      for (const id of [target, ...(satellites.get(target) ?? [])]) members.get(source)?.add(id)
    }
  }
  return members
})

/** The topics that each node belongs to, in map order. A node of no topic has no entry. */
export const questionMembership = oncePerShape((map): ReadonlyMap<string, readonly string[]> => {
  const topics = new Map<string, string[]>()
  for (const [topic, members] of topicMemberSets(map)) for (const id of members) append(topics, id, topic)
  return topics
})

/** The nodes that belong to exactly one topic, each with that topic. */
export const soleTopicMap = oncePerShape((map): ReadonlyMap<string, string> => {
  const sole = new Map<string, string>()
  for (const [id, [topic, another]] of questionMembership(map)) if (topic && !another) sole.set(id, topic)
  return sole
})

/**
 * Classifies every node that is neither a topic nor a satellite, in map order. A node without a single topic of its own
 * goes by the topics that it is linked to; without any, by those that are linked to its unassigned neighbours, to their
 * neighbours, and so on.
 */
export const classifyMapNodes = oncePerShape((map): ReadonlyMap<string, NodeClassification> => {
  const [parents, sole] = [satelliteParents(map), soleTopicMap(map)]
  const ids = map.nodes.filter(({ id, type }) => type !== 'question' && !parents.has(id)).map(({ id }) => id)
  const unassigned = ids.filter((id) => !sole.has(id))
  const { touched, neighbours } = surroundingsOf(unassigned, map)

  const verdicts = new Map<string, NodeClassification>()
  const seen = new Set<string>()
  for (const start of unassigned) {
    const component = breadthFirst(start, (id) => neighbours.get(id) ?? [], seen)
    const touchedByAny = new Set(component.flatMap((id) => [...(touched.get(id) ?? [])]))
    for (const id of component) {
      const own = touched.get(id)
      verdicts.set(id, verdictOn(own?.size ? own : touchedByAny))
    }
  }
  return new Map(ids.map((id) => [id, verdicts.get(id) ?? { kind: 'member', topic: sole.get(id) ?? '' }]))
})

/** Returns the node, its direct neighbours, and the sources of the excerpts among them. */
export function nodeNeighbourhood(map: RelationMap, id: string): Set<string> {
  const edges = edgesByNode(map).get(id) ?? []
  const direct = [id, ...edges.map(({ source, target }) => (source === id ? target : source))]
  const parents = satelliteParents(map)
  return new Set([...direct, ...direct.flatMap((node) => parents.get(node) ?? [])])
}

/** Returns the topics and unassigned nodes that each unassigned node is linked to. Shared nodes count as unassigned. */
function surroundingsOf(unassigned: readonly string[], map: RelationMap) {
  const [parents, sole, topics] = [satelliteParents(map), soleTopicMap(map), topicMemberSets(map)]
  const touched = new Map(unassigned.map((id) => [id, new Set(questionMembership(map).get(id))]))
  const neighbours = new Map<string, string[]>()

  function note(id: string, other: string): void {
    const own = touched.get(id)
    if (!own || id === other) return
    const topic = topics.has(other) ? other : sole.get(other)
    if (topic) own.add(topic)
    else append(neighbours, id, other)
  }
  for (const { source, target } of map.edges) {
    const [a, b] = [parents.get(source) ?? source, parents.get(target) ?? target]
    note(a, b)
    note(b, a)
  }
  return { touched, neighbours }
}

function verdictOn(topics: ReadonlySet<string>): NodeClassification {
  const [topic] = topics
  if (topic === undefined) return { kind: 'unclassified' }
  return topics.size === 1 ? { kind: 'near', topic } : { kind: 'between' }
}
