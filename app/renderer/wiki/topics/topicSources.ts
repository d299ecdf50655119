// Changes which sources the text of a topic page lists, and with it where they lie in the topic's folders.

import { readPageMeta, setQuestionBookIds } from '../format/frontmatter.ts'
import { parseNativeTopicDoc, serializeNativeTopicDoc, type TopicMaterials } from '../format/nativeTopicDoc.ts'

export type Placements = TopicMaterials['placements']

/** The data that is needed to put removed sources back where they were. */
export interface FormerPlaces {
  /** The sources that the topic listed before, in their order. */
  order: readonly string[]
  /** The placements that were deleted, with the values they had. */
  placements: Placements
}

export interface MovedSources extends FormerPlaces {
  /** The sources that the topic did not list before. */
  added: readonly string[]
  /** The sources that the topic listed before. */
  removed: readonly string[]
}

export function placementKey(bookId: string): string {
  return `book:${bookId}`
}

/**
 * Returns the topic's text after the move, or null when it would not change. Added sources go to the end, or to their
 * former places. A placement whose folder no longer exists is not restored.
 */
export function moveTopicSources(
  text: string,
  add: readonly string[],
  remove: readonly string[],
  former: FormerPlaces = { order: [], placements: {} },
): (MovedSources & { text: string }) | null {
  const order = readPageMeta(text).bookIds
  const listed = new Set(order)
  const added = add.filter((id) => !listed.has(id))
  const removed = remove.filter((id) => listed.has(id))
  const formerPlaces = new Map(former.order.map((id, place) => [id, place]))
  const placeOf = (id: string) => formerPlaces.get(id) ?? formerPlaces.size
  const ids = [...listed.difference(new Set(removed)), ...added].sort((one, other) => placeOf(one) - placeOf(other))
  const relisted = added.length + removed.length > 0 ? setQuestionBookIds(text, ids) : text
  const moved = movePlacements(relisted, new Set(remove.map(placementKey)), former.placements)
  return moved.text === text ? null : { ...moved, added, removed, order }
}

function movePlacements(
  text: string,
  dropKeys: ReadonlySet<string>,
  restore: Placements,
): { text: string; placements: Placements } {
  const native = parseNativeTopicDoc(text)
  if (!native?.materials) return { text, placements: {} }
  const { folders, placements } = native.materials
  const { dropped = [], kept = [] } = Object.groupBy(Object.entries(placements), ([key]) =>
    dropKeys.has(key) ? 'dropped' : 'kept',
  )
  const restored = Object.entries(restore).filter(
    ([, folderId]) => folderId === null || folders.some(({ id }) => id === folderId),
  )
  if (dropped.length + restored.length === 0) return { text, placements: {} }
  const materials = { ...native.materials, placements: Object.fromEntries([...kept, ...restored]) }
  return { text: serializeNativeTopicDoc({ ...native, materials }), placements: Object.fromEntries(dropped) }
}
