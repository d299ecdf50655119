// The topics and sources that a concept or entity page has to do with, as the views show them beside its text.

import { isKnowledgeType, ownedByTopic } from '@quillmere/core/wiki/pageTypes.ts'
import { citedBookIds } from '../wiki/relationMap.ts'
import { pageTopicRels } from '../wiki/topics/topicRelations.ts'
import type { WikiIndex, WikiPageEntry } from '../wiki/wikiIndex.ts'

/**
 * Returns the topics that link to the page, that it belongs to, or whose own pages link to it; in the index's order.
 */
export function topicsUsingPage(index: WikiIndex, rel: string): string[] {
  const page = index.byRel.get(rel)
  if (!page || !isKnowledgeType(page.type)) return []
  const using = new Set(pageTopicRels(page, index))
  for (const linking of linkingPages(index, rel)) {
    if (linking.type === 'question') using.add(linking.rel)
    else if (ownedByTopic(linking)) {
      for (const topicRel of pageTopicRels(linking, index)) using.add(topicRel)
    }
  }
  return index.byType.question.map((topic) => topic.rel).filter((topicRel) => using.has(topicRel))
}

/**
 * Returns the sources that the page cites itself, or that a summary cites which is linked with it in either direction.
 */
export function relatedBookIdsOfPage(index: WikiIndex, rel: string): string[] {
  const page = index.byRel.get(rel)
  if (!page || !isKnowledgeType(page.type)) return []
  const linked = new Set([...page.outLinks, ...(index.backlinks.get(rel) ?? [])])
  const summaries = index.byType.output
  const related = new Set([...summaries.filter((summary) => linked.has(summary.rel)), page].flatMap(citedBookIds))
  // The sources come in the order in which the wiki's summaries cite them.
  return [...new Set([...summaries, page].flatMap(citedBookIds))].filter((id) => related.has(id))
}

export function linkingPages(index: WikiIndex, rel: string): WikiPageEntry[] {
  return (index.backlinks.get(rel) ?? []).flatMap((linkingRel) => index.byRel.get(linkingRel) ?? [])
}
