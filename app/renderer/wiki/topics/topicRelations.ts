// Tells which topic a page or a source belongs to. Two fields tie them together: a page names its topic in `topic`, and
// a topic lists its sources in `book_ids`.

import { buildTitleIndex, resolveTopicName, unwrapLinkName } from '../links.ts'
import { titleOfRel } from '../paths.ts'
import type { WikiIndex, WikiPageEntry } from '../wikiIndex.ts'

type Books = ReadonlyArray<{ id: string }>

/** Lists ask for the pages of every topic, so all pages are sorted into their topics once for each index. */
const membersByIndex = new WeakMap<WikiIndex, Map<string | undefined, WikiPageEntry[]>>()

/** Returns the path of the page's topic, or an empty list when it names none that exists. */
export function pageTopicRels(entry: Pick<WikiPageEntry, 'topic'>, index: WikiIndex): string[] {
  if (!entry.topic) return []
  const topic = resolveTopicName(buildTitleIndex(index), entry.topic)
  return topic?.type === 'question' ? [topic.rel] : []
}

/**
 * Returns the name by which a page or a to-do names the topic: its title, or its path if the title leads to another
 * folder's topic.
 */
export function unambiguousTopicName(index: WikiIndex, topicRel: string): string {
  const title = titleOfRel(topicRel)
  const named = resolveTopicName(buildTitleIndex(index), title)
  return named === null || named.rel === topicRel ? title : topicRel.replace(/\.md$/i, '')
}

/** Returns the topic's summaries, newest first. */
export function topicOutputs(index: WikiIndex, topicRel: string): WikiPageEntry[] {
  return membersOf(index, topicRel).filter(({ type }) => type === 'output')
}

/** Returns the topic's concept and entity pages, newest first. */
export function topicKnowledge(index: WikiIndex, topicRel: string): WikiPageEntry[] {
  return membersOf(index, topicRel).filter(({ type }) => type !== 'output')
}

/** Returns the pages that exist only for this topic, and are deleted with it. */
export function exclusiveTopicOutputs(index: WikiIndex, topicRel: string): WikiPageEntry[] {
  return [...topicOutputs(index, topicRel), ...topicKnowledge(index, topicRel)]
}

/**
 * Returns the pages that name this topic. Compares texts and resolves no link, so it also finds the pages of a topic
 * that no longer exists.
 */
export function pagesNamingTopic(index: WikiIndex, topicName: string): WikiPageEntry[] {
  const wanted = comparableName(topicName)
  return [...index.byRel.values()].filter(({ topic }) => topic && comparableName(topic) === wanted)
}

/** Returns the topic's sources that are still in the library, in the topic's order. */
export function topicMaterialBookIds(topic: WikiPageEntry, books: Books): string[] {
  return listedBookIds([topic], books)
}

/**
 * Returns the sources of these topics that no other topic lists: those that are unsorted once the topics are deleted.
 */
export function exclusiveBookIdsForTopics(topics: readonly WikiPageEntry[], index: WikiIndex, books: Books): string[] {
  const rels = new Set(topics.map(({ rel }) => rel))
  const elsewhere = new Set(index.byType.question.flatMap(({ rel, bookIds }) => (rels.has(rel) ? [] : bookIds)))
  return listedBookIds(topics, books).filter((id) => !elsewhere.has(id))
}

/** The numbers that the user is told before topics are deleted. */
export interface TopicDeleteSummary {
  titles: readonly string[]
  /** The number of summaries, concepts and entities that are deleted with the topics. */
  outputs: number
  /** The number of sources that the topics list, and of those that no other topic lists. */
  materials: number
  exclusive: number
}

export function topicDeleteSummary(
  topics: readonly WikiPageEntry[],
  index: WikiIndex,
  books: Books,
): TopicDeleteSummary {
  return {
    titles: topics.map(({ title }) => title),
    outputs: topics.flatMap(({ rel }) => membersOf(index, rel)).length,
    materials: listedBookIds(topics, books).length,
    exclusive: exclusiveBookIdsForTopics(topics, index, books).length,
  }
}

/** Returns the paths of the topics that list each source, by the source's id. */
export function topicRelsByBook(index: WikiIndex): Map<string, string[]> {
  const topics = new Map<string, string[]>()
  for (const { rel, bookIds } of index.byType.question) {
    for (const bookId of new Set(bookIds)) topics.set(bookId, [...(topics.get(bookId) ?? []), rel])
  }
  return topics
}

/** Returns the sources that no topic lists. */
export function unclassifiedBooks<Book extends { id: string }>(index: WikiIndex, books: readonly Book[]): Book[] {
  const filed = topicRelsByBook(index)
  return books.filter(({ id }) => !filed.has(id))
}

function membersOf(index: WikiIndex, topicRel: string): WikiPageEntry[] {
  let members = membersByIndex.get(index)
  if (!members) {
    const { output, concept, entity } = index.byType
    const pages = [...output, ...concept, ...entity].sort((a, b) => (b.mtimeMs ?? -1) - (a.mtimeMs ?? -1))
    members = Map.groupBy(pages, (page) => pageTopicRels(page, index)[0])
    membersByIndex.set(index, members)
  }
  return members.get(topicRel) ?? []
}

function comparableName(name: string): string {
  return unwrapLinkName(name).toLowerCase()
}

/** The store replaces its list of sources and never changes one, so the ids can be kept with it. */
const idsByBooks = new WeakMap<Books, Set<string>>()

function listedBookIds(topics: readonly WikiPageEntry[], books: Books): string[] {
  const known = idsByBooks.get(books) ?? new Set(books.map(({ id }) => id))
  idsByBooks.set(books, known)
  return [...new Set(topics.flatMap(({ bookIds }) => bookIds))].filter((id) => known.has(id))
}
