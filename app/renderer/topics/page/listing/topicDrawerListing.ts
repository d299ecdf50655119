// The rows of a topic's listing: its members, and the pages and sources that these link to, grouped by their topics.

import { MEMBER_PAGE_TYPES } from '@quillmere/core/wiki/pageTypes.ts'
import { i18n } from '../../../i18n/index.ts'
import { type Book, bookRecency } from '../../../library/book.ts'
import { questionMembership, topicMemberSets } from '../../../map/grouping.ts'
import { mapTypeLabelKey } from '../../../map/mapCategories.ts'
import { edgesByNode } from '../../../map/mapTables.ts'
import { satelliteParents } from '../../../map/satellites.ts'
import {
  type MapNodeType,
  type MapRelation,
  nodesById,
  type RelationMap,
  type RelationMapNode,
} from '../../../wiki/relationMap.ts'

export interface DrawerRow {
  /** The id of the map's node. */
  id: string
  type: MapNodeType
  title: string
  label: string
  /**
   * Undefined when the node has no page.
   */
  rel: string | undefined
  bookId: string | undefined
  /** True for the page in the focused tab. */
  current: boolean
  /** A source's excerpts. */
  satellites: DrawerRow[]
}

/**
 * One topic with the linked things filed under it. `rows` leaves out the topic itself, so it is
 * empty when nothing but the topic is linked.
 */
export interface LinkedGroup {
  /** Null for the group of rows without a topic. */
  topicId: string | null
  title: string
  rel: string | undefined
  /** True when the topic itself is linked, not only its members. */
  cited: boolean
  rows: DrawerRow[]
}

export interface TopicListing {
  members: DrawerRow[]
  linked: LinkedGroup[]
}

export type BooksById = ReadonlyMap<string, Book>

/**
 * Order of the rows within a linked group. The Record type requires a rank for each node type, so
 * adding a type fails to compile until it is placed here.
 */
const LINKED_TYPE_RANK: Record<MapNodeType, number> = {
  book: 0,
  output: 1,
  concept: 2,
  entity: 3,
  question: 4,
  excerpt: 5,
}

/**
 * Uses the runtime's default locale, not the language chosen in i18n. `compare` is a bound getter,
 * so it works detached from its collator.
 */
const { compare } = new Intl.Collator()
const byTitle = (a: { title: string }, b: { title: string }) => compare(a.title, b.title)

/** `focusId` is the node of the page in the focused tab. */
export function topicDrawerListing(
  graph: RelationMap,
  topicId: string,
  focusId: string | null,
  books: BooksById,
): TopicListing {
  // A topic without a member set still gets a listing, made from its own links alone.
  const memberIds = topicMemberSets(graph).get(topicId) ?? new Set<string>()
  const ownIds = new Set([topicId, ...memberIds])
  // Follows links that go out from the topic or its members. Taking away `ownIds` keeps a thing
  // from appearing both as a member and as linked.
  const linkedIds = new Set([...ownIds].flatMap((id) => targetsOf(graph, id, ['link']))).difference(ownIds)

  // Sources count by their reading data, pages by their file time, and nodes with neither count as
  // 0. Equal times fall back to the title, which keeps the order stable between calls.
  function newestFirst(ids: Iterable<string>): RelationMapNode[] {
    const recency = ({ bookId = '', page }: RelationMapNode) => {
      const book = books.get(bookId)
      return book ? bookRecency(book) : (page?.mtimeMs ?? 0)
    }
    return nodesOf(graph, ids).sort((a, b) => recency(b) - recency(a) || byTitle(a, b))
  }

  // Stays empty when the topic's own page has the focus, so that its links do not mark the members
  // as cited.
  const citedIds = new Set(focusId === null || focusId === topicId ? [] : targetsOf(graph, focusId, ['link', 'book']))
  function memberRow(node: RelationMapNode): DrawerRow {
    const row = plainRow(node, books)
    // Tested before the citations, so a page that links to itself is still labelled as the current
    // one.
    if (node.id === focusId) return { ...row, current: true, label: i18n.t('map:listing.currentPage') }
    return citedIds.has(node.id) ? { ...row, label: i18n.t('map:listing.citedHere', { type: row.label }) } : row
  }

  // Grouping keeps the newest-first order within each type. A type without members has no key,
  // hence the empty fallbacks below.
  const members = Object.groupBy(newestFirst(memberIds).map(memberRow), ({ type }) => type)
  // Keyed by the parent's node id, which is how the source rows below find their excerpts.
  // Excerpts without a parent land under undefined, which no row looks up.
  const excerpts = Map.groupBy(members.excerpt ?? [], ({ id }) => satelliteParents(graph).get(id))
  // The second sort is stable, so nodes of equal rank keep the newest-first order. In a group with
  // a source and a newer concept, the source still comes first.
  const linked = newestFirst(linkedIds)
    .filter(({ available }) => available)
    .sort((a, b) => LINKED_TYPE_RANK[a.type] - LINKED_TYPE_RANK[b.type])
  return {
    members: [
      ...(members.book ?? []).map((row) => ({ ...row, satellites: excerpts.get(row.id) ?? [] })),
      ...MEMBER_PAGE_TYPES.flatMap((type) => members[type] ?? []),
    ],
    linked: linkedGroups(graph, linked, books),
  }
}

/**
 * Puts each linked node into exactly one group, even when several topics list it.
 */
function linkedGroups(graph: RelationMap, linked: readonly RelationMapNode[], books: BooksById): LinkedGroup[] {
  // With topics Zeta and Alpha the result is Alpha. Without any topic it is undefined, which
  // becomes the group with a null `topicId`.
  const firstTopicOf = ({ id }: RelationMapNode) =>
    nodesOf(graph, questionMembership(graph).get(id) ?? []).sort(byTitle)[0]
  // A linked topic is its own key, so it meets its linked members in one group. Keys are compared
  // by identity, which requires that both come from the same graph's node objects.
  const byTopic = Map.groupBy(linked, (node) => (node.type === 'question' ? node : firstTopicOf(node)))
  // The group without a topic goes last whatever its translated title is, since the null test is
  // compared before the titles.
  return [...byTopic]
    .map(([topic, nodes]) => ({
      topicId: topic?.id ?? null,
      title: topic?.title ?? i18n.t('map:listing.otherGroup'),
      rel: topic?.page?.rel,
      cited: nodes.some((node) => node === topic),
      rows: nodes.filter((node) => node !== topic).map((node) => plainRow(node, books)),
    }))
    .sort((a, b) => Number(a.topicId === null) - Number(b.topicId === null) || byTitle(a, b))
}

/**
 * The book's current title wins over the node's, which serves when the book is unknown or its
 * title is empty.
 */
function plainRow({ id, type, title, page, bookId }: RelationMapNode, books: BooksById): DrawerRow {
  return {
    id,
    type,
    title: books.get(bookId ?? '')?.title || title,
    label: i18n.t(`map:${mapTypeLabelKey(type)}`),
    rel: page?.rel,
    bookId,
    current: false,
    satellites: [],
  }
}

/**
 * Drops ids that the graph does not know. The array is new on each call, so callers may sort it in
 * place.
 */
function nodesOf(graph: RelationMap, ids: Iterable<string>): RelationMapNode[] {
  return [...ids].flatMap((id) => nodesById(graph).get(id) ?? [])
}

/**
 * A node's edges also hold relations that point to it, so only those with `id` as their source are
 * kept. The result may repeat a target; both callers put it into a Set.
 */
function targetsOf(graph: RelationMap, id: string, kinds: ReadonlyArray<MapRelation['kind']>): string[] {
  const relations = (edgesByNode(graph).get(id) ?? []).flatMap((edge) => edge.relations)
  return relations.filter(({ source, kind }) => source === id && kinds.includes(kind)).map(({ target }) => target)
}
