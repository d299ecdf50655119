// The kinds of node as the user knows them, in the order of the map's type filter.

import type { MapNodeType } from '../wiki/relationMap.ts'

export const MAP_CATEGORIES = [
  { key: 'book', type: 'book' },
  { key: 'summary', type: 'output' },
  { key: 'concept', type: 'concept' },
  { key: 'entity', type: 'entity' },
  { key: 'excerpt', type: 'excerpt' },
  { key: 'question', type: 'question' },
] as const satisfies ReadonlyArray<{ key: string; type: MapNodeType }>

export const ALL_MAP_TYPES: ReadonlySet<MapNodeType> = new Set(MAP_CATEGORIES.map(({ type }) => type))

/** Returns the key of the text, in the namespace "map", that names this kind of node. */
export function mapTypeLabelKey(type: MapNodeType) {
  const { key } = MAP_CATEGORIES.find((category) => category.type === type) ?? MAP_CATEGORIES[0]
  return `categories.${key}` as const
}
