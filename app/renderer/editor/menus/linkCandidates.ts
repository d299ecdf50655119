// Finds what "[[" offers to link and the cite picker offers to cite: sources and pages, ranked and grouped. A library
// may hold tens of thousands, so texts are looked up only for the few that are shown.

import { isKnowledgeType } from '@quillmere/core/wiki/pageTypes.ts'
import { i18n } from '../../i18n/index.ts'
import { type Book, bookRecency, booksById } from '../../library/book.ts'
import { pageTopicRels, topicMaterialBookIds, topicOutputs, topicRelsByBook } from '../../wiki/topics/topicRelations.ts'
import type { WikiIndex, WikiPageEntry, WikiPageType } from '../../wiki/wikiIndex.ts'

export const LINK_KIND_ORDER = ['book', 'summary', 'concept', 'entity', 'topic'] as const
export type LinkKind = (typeof LINK_KIND_ORDER)[number]

const PAGE_KINDS: Partial<Record<WikiPageType, LinkKind>> = {
  output: 'summary',
  concept: 'concept',
  entity: 'entity',
  question: 'topic',
}
const THIS_TOPIC_LIMIT = 6
const RECENT_LIMIT = 4
const PER_KIND_LIMIT = 5
const CITE_GROUP_LIMIT = 8

export interface CandidateQuery {
  index: WikiIndex
  books: readonly Book[]
  /** The page that is being written, which is never offered. */
  currentRel?: string | null
  topicRel?: string | null
  query: string
}

export interface CandidateGroup<Item> {
  label: string
  items: Item[]
}

export interface LinkCandidate {
  /** The target of the link: "book:" and the id of a source, or the path of a page. */
  target: string
  title: string
  bookId?: string
  type: WikiPageType | 'book'
  kind: LinkKind
  detail: string
  recent: number
  /** The label of the candidate's group. */
  group: string
}

export interface CiteCandidate {
  /** The thing to cite: "book:" and the id of a source, or the path of a page. */
  rel: string
  title: string
  kind: Exclude<LinkKind, 'topic'>
  detail: string
  recent: number
}

interface Match {
  target: string
  title: string
  kind: LinkKind
  recent: number
  startsWithQuery: boolean
  book?: Book
  page?: WikiPageEntry
}

export function collectLinkCandidates(request: CandidateQuery): CandidateGroup<LinkCandidate>[] {
  const { index } = request
  const matches = findMatches(request)
  const topicsOfBook = topicRelsByBook(index)

  function toCandidate({ target, title, kind, recent, book, page }: Match, group: string): LinkCandidate {
    const topicRels = book ? topicsOfBook.get(book.id) : page?.type === 'output' ? pageTopicRels(page, index) : []
    const topicTitle = topicRels?.map((rel) => index.byRel.get(rel)?.title).find(Boolean)
    const detail = detailOf(kind, topicTitle)
    return { target, title, bookId: book?.id, type: page?.type ?? 'book', kind, detail, recent, group }
  }
  const group = (label: string, members: Match[], limit: number) =>
    groupOf(label, members, limit, (match) => toCandidate(match, label))

  if (request.query.trim()) {
    const byKind = Map.groupBy(matches, ({ kind }) => kind)
    return LINK_KIND_ORDER.flatMap((kind) => group(detailOf(kind), byKind.get(kind) ?? [], PER_KIND_LIMIT))
  }
  const { topic, inTopic, others } = splitByTopic(matches, request)
  return [
    ...group(i18n.t('editor:wikiLink.thisTopicNamed', { title: topic?.title ?? '' }), inTopic, THIS_TOPIC_LIMIT),
    ...group(i18n.t('editor:wikiLink.recent'), others, RECENT_LIMIT),
  ]
}

export function collectCiteCandidates(request: CandidateQuery): CandidateGroup<CiteCandidate>[] {
  const citable = findMatches(request).filter(({ kind, book }) => kind !== 'topic' && book?.format !== 'transcript')
  const { inTopic, others } = splitByTopic(citable, request)

  function toCandidate({ target, title, kind, recent, book }: Match): CiteCandidate {
    const format = book && book.format !== 'transcript' ? i18n.t(`editor:wikiLink.format.${book.format}`) : undefined
    return { rel: target, title, kind: kind as CiteCandidate['kind'], detail: detailOf(kind, format), recent }
  }
  return [
    ...groupOf(i18n.t('editor:wikiLink.thisTopic'), inTopic, CITE_GROUP_LIMIT, toCandidate),
    ...groupOf(i18n.t('editor:wikiLink.wholeLibrary'), others, CITE_GROUP_LIMIT, toCandidate),
  ]
}

/** Returns the topic of a page. A topic page is its own topic, and a summary names one. Other pages have none here. */
export function topicRelOfPage(index: WikiIndex, rel: string): string | null {
  const page = index.byRel.get(rel)
  if (page?.type === 'question') return rel
  return page?.type === 'output' ? (pageTopicRels(page, index)[0] ?? null) : null
}

/** Returns the topic's sources and summaries, and the concepts and entities that those summaries link to. */
export function topicRelevantTargets(index: WikiIndex, books: readonly Book[], topic: WikiPageEntry): Set<string> {
  const summaries = topicOutputs(index, topic.rel)
  return new Set([
    ...topicMaterialBookIds(topic, books).map((id) => `book:${id}`),
    ...summaries.map(({ rel }) => rel),
    ...summaries.flatMap(({ outLinks }) => outLinks.filter((rel) => isKnowledgeType(index.byRel.get(rel)?.type))),
  ])
}

/** Returns the matches: sources first, then pages in the index's order. */
function findMatches({ index, books, currentRel, query }: CandidateQuery): Match[] {
  const wanted = query.trim().toLowerCase()
  const matches: Match[] = []
  for (const book of booksById(books).values()) {
    const at = book.title.toLowerCase().indexOf(wanted)
    if (at < 0) continue
    const target = `book:${book.id}`
    const recent = bookRecency(book)
    matches.push({ target, title: book.title, kind: 'book', recent, startsWithQuery: at === 0, book })
  }
  for (const page of index.byRel.values()) {
    const { rel, title, mtimeMs } = page
    const kind = PAGE_KINDS[page.type]
    const at = title.toLowerCase().indexOf(wanted)
    if (!kind || at < 0 || rel === currentRel) continue
    matches.push({ target: rel, title, kind, recent: mtimeMs ?? 0, startsWithQuery: at === 0, page })
  }
  return matches
}

/**
 * Returns the best matches: titles that start with the query first, then the most recent; equals keep their order. The
 * rest is never sorted.
 */
function bestOf(matches: Match[], limit: number): Match[] {
  const best: Match[] = []
  for (const match of matches) {
    const place = best.findLastIndex((kept) => !isBetter(match, kept)) + 1
    if (place === limit) continue
    best.splice(place, 0, match)
    best.length = Math.min(best.length, limit)
  }
  return best
}

function isBetter(a: Match, b: Match): boolean {
  return a.startsWithQuery === b.startsWithQuery ? a.recent > b.recent : a.startsWithQuery
}

function splitByTopic(matches: Match[], { index, books, topicRel }: CandidateQuery) {
  const topic = topicRel ? index.byRel.get(topicRel) : undefined
  if (topic?.type !== 'question') return { inTopic: [], others: matches }
  const relevant = topicRelevantTargets(index, books, topic)
  const { inTopic = [], others = [] } = Object.groupBy(matches, ({ target }) =>
    relevant.has(target) ? 'inTopic' : 'others',
  )
  return { topic, inTopic, others }
}

/** Returns a list with the group, or an empty one when it has no members. */
function groupOf<Item>(label: string, members: Match[], limit: number, toItem: (match: Match) => Item) {
  return members.length > 0 ? [{ label, items: bestOf(members, limit).map(toItem) }] : []
}

function detailOf(kind: LinkKind, where?: string): string {
  const label = i18n.t(`editor:wikiLink.kind.${kind}`)
  return where ? i18n.t('editor:wikiLink.detailIn', { kind: label, where }) : label
}
