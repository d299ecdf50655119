// Tables that are computed from the shape of a relation map. Each is built once and shared by all views, so calling its
// function again costs nothing.

import type { RelationMap, RelationMapEdge } from '../wiki/relationMap.ts'

/** `derive` may read only ids, types, relations and pages' titles: these are equal in maps that share their `edges`. */
export function oncePerShape<Table extends object>(derive: (map: RelationMap) => Table): (map: RelationMap) => Table {
  const tables = new WeakMap<RelationMap['edges'], Table>()
  return (map) => {
    const table = tables.get(map.edges) ?? derive(map)
    tables.set(map.edges, table)
    return table
  }
}

/** The edges that touch each node, in map order. A node without edges has no entry. */
export const edgesByNode = oncePerShape((map): ReadonlyMap<string, readonly RelationMapEdge[]> => {
  const table = new Map<string, RelationMapEdge[]>()
  for (const edge of map.edges) {
    append(table, edge.source, edge)
    append(table, edge.target, edge)
  }
  return table
})

export function append<Key, Item>(lists: Map<Key, Item[]>, key: Key, item: Item): void {
  const list = lists.get(key)
  if (list) list.push(item)
  else lists.set(key, [item])
}

/** Returns all nodes that can be reached from `start` and are not in `seen`, nearest first. Adds them to `seen`. */
export function breadthFirst(start: string, neighboursOf: (id: string) => Iterable<string>, seen: Set<string>) {
  if (seen.has(start)) return []
  const found = [start]
  seen.add(start)
  for (const id of found) {
    for (const neighbour of neighboursOf(id)) {
      if (seen.has(neighbour)) continue
      seen.add(neighbour)
      found.push(neighbour)
    }
  }
  return found
}
