// Files older concept and entity pages under a topic, and moves their sources from the header into the body.

import { dropFrontmatterKey, readPageMeta } from '../format/frontmatter.ts'
import { buildTitleIndex, resolveWikiLink } from '../links.ts'
import { pageTopicRels } from '../topics/topicRelations.ts'
import { compareTitles, type WikiIndex } from '../wikiIndex.ts'
import {
  type IndexedFolder,
  isKnowledgeTopicMigrated,
  lacksTopic,
  markKnowledgeTopicMigrated,
  type PageFailure,
  pagesNeedingTopic,
} from './candidates.ts'
import { migratePage } from './migratePage.ts'
import { headerDataOf, insertBookReferences, parentNamesOf, withParents } from './pageEdits.ts'

export async function migrateKnowledgeTopics(
  folder: IndexedFolder,
  rels: readonly string[],
): Promise<{ changed: string[]; topicsChanged: string[]; failures: PageFailure[] }> {
  const { root, index } = folder
  const isFirstRun = !isKnowledgeTopicMigrated(root)
  const isWholeFolder = rels.length === pagesNeedingTopic(folder).length
  const result = { changed: [] as string[], topicsChanged: [] as string[], failures: [] as PageFailure[] }
  for (const rel of rels) {
    let getsTopic = false
    function transform(text: string): string {
      const { bookIds } = readPageMeta(text)
      const parents = newParents(index, text, () => (isFirstRun ? inferKnowledgeTopic(index, rel, bookIds) : null))
      getsTopic ||= parents.length > 0
      return convertKnowledgePageText(text, { bookIds, parents })
    }
    try {
      if (!(await migratePage(root, rel, transform, { logPrefix: '[migrateKnowledgeTopics]' }))) continue
      result.changed.push(rel)
      if (getsTopic) result.topicsChanged.push(rel)
    } catch (error) {
      result.failures.push({ rel, error })
    }
  }
  if (isFirstRun && isWholeFolder && result.failures.length === 0) markKnowledgeTopicMigrated(root)
  return result
}

export function convertKnowledgePageText(
  text: string,
  { bookIds, parents }: { bookIds: readonly string[]; parents: readonly string[] },
): string {
  // A `book_ids` that is not a list cannot be moved into the body, so it stays.
  const withoutBooks = Array.isArray(headerDataOf(text).book_ids) ? dropFrontmatterKey(text, 'book_ids') : text
  return insertBookReferences(withParents(withoutBooks, parents), bookIds)
}

/**
 * Returns the title of the topic that has most to do with the page: by its links, its summaries' links, and its
 * sources.
 */
export function inferKnowledgeTopic(index: WikiIndex, rel: string, bookIds: readonly string[]): string | null {
  const votes = (index.backlinks.get(rel) ?? []).flatMap((linking) => {
    const page = index.byRel.get(linking)
    return page?.type === 'output' ? pageTopicRels(page, index) : linking
  })
  const books = [...new Set(bookIds)]
  const scored = index.byType.question.map((topic) => ({
    title: topic.title,
    score: votes.filter((vote) => vote === topic.rel).length + books.filter((id) => topic.bookIds.includes(id)).length,
  }))
  const [best] = scored
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || compareTitles(a.title, b.title))
  return best?.title ?? null
}

/** Returns the page's new parents, the topic first; an empty list when the parents stay as they are. */
function newParents(index: WikiIndex, text: string, infer: () => string | null): string[] {
  const names = parentNamesOf(text)
  const isTopic = (name: string) => resolveWikiLink(buildTitleIndex(index), name, 'question')?.type === 'question'
  const topic = names.find(isTopic) ?? (lacksTopic(readPageMeta(text), index) ? infer() : null)
  const parents = topic === null ? [] : [topic, ...names.filter((name) => !isTopic(name))]
  return parents.join('\n') === names.join('\n') ? [] : parents
}
