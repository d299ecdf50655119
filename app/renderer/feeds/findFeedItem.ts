// Finds the feed item that a page cites, also when it is too old to be among those in memory.

import type { ListedFeedItem } from './feed.ts'
import { listItemsById } from './itemRepo.ts'

/** Every citation of an item asks for it, and again each time it is drawn. */
const LOOKUP_KEPT_MS = 30_000

const lookups = new Map<string, Promise<ListedFeedItem | null>>()

/** Returns null when no item has this id, or when the database fails. */
export function findFeedItemById(id: string, loadedItems: readonly ListedFeedItem[]): Promise<ListedFeedItem | null> {
  const loaded = loadedItems.find((item) => item.id === id)
  return loaded ? Promise.resolve(loaded) : (lookups.get(id) ?? lookUp(id))
}

function lookUp(id: string): Promise<ListedFeedItem | null> {
  const lookup = listItemsById([id]).then(
    ([item]) => item ?? null,
    () => null,
  )
  lookups.set(id, lookup)
  setTimeout(() => lookups.delete(id), LOOKUP_KEPT_MS)
  return lookup
}
