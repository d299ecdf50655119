// The wiki and the library as one graph: every page is a node, and so is every source that a page owns or cites. Two
// nodes share one edge, which lists all relations between them. The map is derived from the index and never stored.

import { bookIdOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { ownedByTopic } from '@quillmere/core/wiki/pageTypes.ts'
import { i18n } from '../i18n/index.ts'
import { pageTopicRels } from './topics/topicRelations.ts'
import { comparePaths, type IndexedPageType, type WikiIndex, type WikiPageEntry } from './wikiIndex.ts'

export type MapNodeType = IndexedPageType | 'book'

export interface RelationMapNode {
  /** A `pageNodeId` or a `bookNodeId`. */
  id: string
  type: MapNodeType
  title: string
  summary: string
  page?: WikiPageEntry
  bookId?: string
  /** False for a source that the library no longer holds. */
  available: boolean
}

export interface MapRelation {
  source: string
  target: string
  /** A topic `includes` its pages and sources, a body has a `link`, and an excerpt page has its `book`. */
  kind: 'includes' | 'link' | 'book'
}

/** The edge between two nodes. `source` and `target` are merely sorted: only the relations have a direction. */
export interface RelationMapEdge {
  id: string
  source: string
  target: string
  relations: readonly MapRelation[]
}

/**
 * A map is never changed, and both its lists are sorted by id. Maps with the very same `edges` have the same ids and
 * types.
 */
export interface RelationMap {
  nodes: readonly RelationMapNode[]
  edges: readonly RelationMapEdge[]
}

export type MapBooks = ReadonlyArray<{ id: string; title: string }>

export interface RelationMapOptions {
  /** True to leave out a source that is not among the books; otherwise it is a node that is not `available`. */
  dropMissingBooks?: boolean
}

export const EMPTY_RELATION_MAP: RelationMap = { nodes: [], edges: [] }

const RELATION_TEXTS = {
  link: 'map:edges.link',
  includes: 'map:edges.topicIncludes',
  book: 'map:edges.sourceBook',
} as const

const nodeTables = new WeakMap<RelationMap['nodes'], ReadonlyMap<string, RelationMapNode>>()

export const pageNodeId = (rel: string) => `page:${rel}`
export const bookNodeId = (bookId: string) => `book:${bookId}`

export function buildRelationMap(index: WikiIndex, books: MapBooks, options: RelationMapOptions = {}): RelationMap {
  const titles = new Map(books.map(({ id, title }) => [id, title]))
  const pages = [...index.byRel.values()]
  const bookIds = relationMapBookIds(index).filter((id) => titles.has(id) || !options.dropMissingBooks)
  const nodes = [...bookIds.map((id) => bookNode(id, titles.get(id))), ...pages.map(pageNode)]
  nodes.sort((a, b) => comparePaths(a.id, b.id))
  const relations = pages.flatMap((page) => relationsOf(page, index))
  return { nodes, edges: edgesOf(relations, nodes) }
}

export function pageNode(page: WikiPageEntry): RelationMapNode {
  const { rel, type, title, summary } = page
  return { id: pageNodeId(rel), type: type === 'source' ? 'output' : type, title, summary, page, available: true }
}

export function ownedBookIds({ type, bookId, bookIds }: WikiPageEntry): readonly string[] {
  if (type === 'excerpt') return bookId ? [bookId] : []
  return type === 'question' ? bookIds : []
}

export function citedBookIds({ linkTargets }: WikiPageEntry): string[] {
  return linkTargets.map(bookIdOfTarget).filter((id) => id !== null)
}

/** Returns every source that a map of this index can hold, sorted. */
export function relationMapBookIds(index: WikiIndex): string[] {
  const ids = [...index.byRel.values()].flatMap((page) => [...ownedBookIds(page), ...citedBookIds(page)])
  return [...new Set(ids)].sort()
}

/** Returns the nodes by id. They are built once for each map, so call this wherever it is needed. */
export function nodesById({ nodes }: RelationMap): ReadonlyMap<string, RelationMapNode> {
  const table = nodeTables.get(nodes) ?? new Map(nodes.map((node) => [node.id, node]))
  nodeTables.set(nodes, table)
  return table
}

/** Returns one line that names every relation of the edge. */
export function describeMapEdge(edge: RelationMapEdge, map: RelationMap): string {
  const titleOf = (id: string) => nodesById(map).get(id)?.title ?? id
  return edge.relations
    .map(({ source, target, kind }) =>
      i18n.t(RELATION_TEXTS[kind], { source: titleOf(source), target: titleOf(target) }),
    )
    .join(i18n.t('map:edges.separator'))
}

/**
 * Returns the node of a source. The texts of a missing one are Chinese in every language, as the tools get them; the
 * screen puts in its own.
 */
function bookNode(bookId: string, title: string | undefined): RelationMapNode {
  const node = { id: bookNodeId(bookId), type: 'book' as const, bookId }
  if (title !== undefined) return { ...node, title, summary: '', available: true }
  return {
    ...node,
    title: i18n.t('map:relationMap.missingBookTitle', { id: bookId, lng: 'zh' }),
    summary: i18n.t('map:relationMap.missingBookSummary', { lng: 'zh' }),
    available: false,
  }
}

function relationsOf(page: WikiPageEntry, index: WikiIndex): MapRelation[] {
  const id = pageNodeId(page.rel)
  const from = (kind: MapRelation['kind']) => (target: string) => ({ source: id, target, kind })
  const topics = ownedByTopic(page) ? pageTopicRels(page, index).map(pageNodeId) : []
  return [
    ...topics.map((source) => ({ source, target: id, kind: 'includes' as const })),
    ...page.outLinks.map(pageNodeId).map(from('link')),
    ...ownedBookIds(page)
      .map(bookNodeId)
      .map(from(page.type === 'question' ? 'includes' : 'book')),
    ...citedBookIds(page).map(bookNodeId).map(from('link')),
  ]
}

/**
 * Returns the edges, sorted by the places of their ends among the sorted nodes: collating the long ids would take most
 * of the time.
 */
function edgesOf(relations: readonly MapRelation[], nodes: readonly RelationMapNode[]): RelationMapEdge[] {
  const places = new Map(nodes.map(({ id }, place) => [id, place]))
  const edges = new Map<number, RelationMapEdge & { relations: MapRelation[] }>()
  for (const relation of relations) {
    const isSorted = relation.source < relation.target
    const [source, target] = isSorted ? [relation.source, relation.target] : [relation.target, relation.source]
    const [first, second] = [places.get(source), places.get(target)]
    if (first === undefined || second === undefined || first === second) continue
    const key = first * nodes.length + second
    const edge = edges.get(key) ?? { id: JSON.stringify([source, target]), source, target, relations: [] }
    edges.set(key, edge)
    const isListed = edge.relations.some((other) => other.source === relation.source && other.kind === relation.kind)
    if (!isListed) edge.relations.push(relation)
  }
  return [...edges].sort((a, b) => a[0] - b[0]).map(([, edge]) => edge)
}
