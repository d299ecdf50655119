// Lets a renamed page keep its place on the map, where a node is known by its page's path. Under a new name it would be
// placed afresh, and so would every member of a renamed topic: the whole arrangement that the user made.

import { create } from 'zustand'
import { readStoredLayout, type StoredLayout, saveRootGroups, saveRootLayout } from '../layoutStorage.ts'
import { pageNodeId } from '../relationMap.ts'

export type LayoutChange = (layout: StoredLayout) => StoredLayout

const openMaps = new Set<{ root: string; apply(change: LayoutChange): void }>()

export const useIsRenaming = create(() => false)

/** Runs a rename while no map is laid out: halfway through it, pages name a topic that the index lacks. */
export function withMapsPaused(rename: () => Promise<void>): Promise<void> {
  useIsRenaming.setState(true)
  return rename().finally(() => useIsRenaming.setState(false))
}

/** Tells a map that holds the folder's layout in memory of each change. Returns the function that stops this. */
export function onPlaceHandedOn(root: string, apply: (change: LayoutChange) => void): () => void {
  const map = { root, apply }
  openMaps.add(map)
  return () => void openMaps.delete(map)
}

/**
 * Gives the new path the place of the old one. Call this before the index learns of the new path. The old place stays
 * until a complete map forgets it.
 */
export async function handOnPlace(root: string, rel: string, newRel: string): Promise<void> {
  const change = renaming(pageNodeId(rel), pageNodeId(newRel))
  const { positions, groups } = change(await readStoredLayout(root))
  for (const map of openMaps) if (map.root === root) map.apply(change)
  await Promise.all([saveRootLayout(root, positions, [], false), saveRootGroups(root, groups, [], false)])
}

function renaming(from: string, to: string): LayoutChange {
  function withCopy<Value>(table: ReadonlyMap<string, Value>): ReadonlyMap<string, Value> {
    const value = table.get(from)
    return value === undefined ? table : new Map(table).set(to, value)
  }
  const renamedKey = (key: string) => (key.endsWith(`:${from}`) ? key.slice(0, -from.length) + to : key)
  return ({ positions, groups }) => ({
    positions: withCopy(positions),
    groups: new Map(Array.from(withCopy(groups), ([id, key]) => [id, renamedKey(key)])),
  })
}
