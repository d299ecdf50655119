// One relation map for all views, built again only when it would come out differently. The index is replaced at every
// save, and the library at every turned page; hardly any of that ties anything together anew.

import { isSameList } from '@quillmere/core/isSameList.ts'
import {
  buildRelationMap,
  citedBookIds,
  type MapBooks,
  ownedBookIds,
  pageNode,
  type RelationMap,
  type RelationMapOptions,
  relationMapBookIds,
} from './relationMap.ts'
import type { WikiIndex, WikiPageEntry } from './wikiIndex.ts'

interface Built {
  index: WikiIndex
  books: MapBooks
  dropMissingBooks: boolean
  map: RelationMap
}

const builtByIndex = new WeakMap<WikiIndex, Built>()
let latest: Built | null = null

/**
 * Returns the very same map as before while nothing that it shows has changed; a node's `page` may then be an earlier
 * entry with the same ties, summary and time. When only summaries and times have changed, the map keeps its `edges` and
 * its other nodes, and so all that is derived from its shape.
 */
export function sharedRelationMap(index: WikiIndex, books: MapBooks, options: RelationMapOptions = {}): RelationMap {
  const { dropMissingBooks = false } = options
  const earlier = builtByIndex.get(index) ?? latest
  const canKeep =
    earlier?.dropMissingBooks === dropMissingBooks &&
    haveSameTies(earlier.index, index) &&
    haveSameTitles(earlier.books, books, index)
  const map = canKeep ? withPagesOf(index, earlier) : buildRelationMap(index, books, options)
  latest = { index, books, dropMissingBooks, map }
  builtByIndex.set(index, latest)
  return map
}

/** Returns whether the two have the same pages, tied to the same topics, pages and sources. */
export function haveSameTies(before: WikiIndex, after: WikiIndex): boolean {
  if (before === after) return true
  if (before.byRel.size !== after.byRel.size) return false
  return after.byRel.values().every((page) => {
    const old = before.byRel.get(page.rel)
    return old === page || (old !== undefined && isTiedAlike(old, page))
  })
}

function isTiedAlike(a: WikiPageEntry, b: WikiPageEntry): boolean {
  return (
    a.topic === b.topic &&
    isSameList(a.outLinks, b.outLinks) &&
    isSameList(ownedBookIds(a), ownedBookIds(b)) &&
    (a.linkTargets === b.linkTargets || isSameList([...new Set(citedBookIds(a))], [...new Set(citedBookIds(b))]))
  )
}

function haveSameTitles(before: MapBooks, after: MapBooks, index: WikiIndex): boolean {
  if (before === after) return true
  const isKept = ({ id, title }: MapBooks[number], at: number) => before[at]?.id === id && before[at].title === title
  if (before.length === after.length && after.every(isKept)) return true
  const [old, now] = [before, after].map((books) => new Map(books.map(({ id, title }) => [id, title])))
  return relationMapBookIds(index).every((id) => old?.get(id) === now?.get(id))
}

function withPagesOf(index: WikiIndex, { index: earlierIndex, map }: Built): RelationMap {
  if (index === earlierIndex) return map
  const nodes = map.nodes.map((node) => {
    const page = node.page && index.byRel.get(node.page.rel)
    return page && (page.summary !== node.summary || page.mtimeMs !== node.page?.mtimeMs) ? pageNode(page) : node
  })
  return isSameList(nodes, map.nodes) ? map : { nodes, edges: map.edges }
}
