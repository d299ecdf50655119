// Turns the retired `relations` block of a header into the page's topic and a line of related links in its body.

import { ownedByTopic } from '@quillmere/core/wiki/pageTypes.ts'
import { pageNameKey } from '@quillmere/core/wiki/titleRules.ts'
import { dropFrontmatterKey, legacyRelations, setPageTopic } from '../format/frontmatter.ts'
import { buildTitleIndex, resolveWikiLink, unwrapLinkName } from '../links.ts'
import type { WikiPageType } from '../wikiIndex.ts'
import type { IndexedFolder, PageFailure } from './candidates.ts'
import { migratePage } from './migratePage.ts'
import { appendRelatedLine, headerDataOf } from './pageEdits.ts'

/** Migrates one page. Commits nothing: the caller does that once for the run. */
export async function migratePageRelations(
  { root, index }: IndexedFolder,
  rels: readonly string[],
): Promise<{ changed: string[]; failures: PageFailure[] }> {
  const isTopic = (name: string) => resolveWikiLink(buildTitleIndex(index), name, 'question')?.type === 'question'
  const changed: string[] = []
  const failures: PageFailure[] = []
  for (const { rel, type } of rels.flatMap((rel) => index.byRel.get(rel) ?? [])) {
    try {
      const transform = (text: string) => moveRelationsIntoBody(text, type, isTopic)
      if (await migratePage(root, rel, transform, { logPrefix: '[migratePageRelations]', commit: false }))
        changed.push(rel)
    } catch (error) {
      failures.push({ rel, error })
    }
  }
  return { changed, failures }
}

export function moveRelationsIntoBody(text: string, type: WikiPageType, isTopic: (name: string) => boolean): string {
  const known = legacyRelations(text)
  if (!known) return text
  const { topic: ownTopic, relations = [] } = headerDataOf(text)
  const parents = known.parent.map(unwrapLinkName).filter(Boolean)
  const topic = ownedByTopic({ type })
    ? (typeof ownTopic === 'string' && unwrapLinkName(ownTopic)) || (parents.find(isTopic) ?? parents[0])
    : undefined

  // The five known keys come first, then whatever else the block holds, since it is about to be deleted.
  const all = typeof relations === 'string' ? [relations] : Object.values(relations).flat()
  const related = new Map<string, string>()
  for (const name of [...Object.values(known).flat(), ...all].map(unwrapLinkName)) {
    if (!related.has(pageNameKey(name))) related.set(pageNameKey(name), name)
  }
  const rest = dropFrontmatterKey(text, 'relations')
  if (topic === undefined) return appendRelatedLine(rest, [...related.values()])
  related.delete(pageNameKey(topic))
  return appendRelatedLine(setPageTopic(rest, topic), [...related.values()])
}
