// Which topic a page or a source belongs to.

import { buildTitleIndex, resolveWikiLink, type TitleIndex } from '../links.ts'
import type { WikiIndex, WikiPageEntry } from '../wikiIndex.ts'

const titleIndexes = new WeakMap<WikiIndex, TitleIndex>()

/** The path of the page's topic, or an empty list when it names none that exists. */
export function outputTopicRels(entry: WikiPageEntry, index: WikiIndex): string[] {
  if (!entry.topic) return []
  const topic = resolveWikiLink(titleIndexOf(index), entry.topic, entry.type)
  return topic?.type === 'question' ? [topic.rel] : []
}

/** From the id of a source to the paths of the topics that list it. */
export function topicRelsByBook(index: WikiIndex): Map<string, string[]> {
  const topics = new Map<string, string[]>()
  for (const { rel, bookIds } of index.byType.question) {
    for (const bookId of new Set(bookIds)) topics.set(bookId, [...(topics.get(bookId) ?? []), rel])
  }
  return topics
}

function titleIndexOf(index: WikiIndex): TitleIndex {
  const known = titleIndexes.get(index) ?? buildTitleIndex(index)
  titleIndexes.set(index, known)
  return known
}
