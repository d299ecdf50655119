// Finds the pages of a folder that are still in an older form. The three migrations run in this order, and each waits
// until the one before has nothing left. This is asked after every scan, so it reads no file and needs no editor.

import type { WikiTreeEntry } from '@quillmere/core/wiki/folderProtocol.ts'
import { readStored, store } from '../../platform/pageStorage.ts'
import { pageWriteKey } from '../changePage.ts'
import { pageTopicRels } from '../topics/topicRelations.ts'
import { useWikiIndexStore } from '../useWikiIndexStore.ts'
import { useWikiStore } from '../useWikiStore.ts'
import { isLegacySourceRel, type WikiIndex, type WikiPageEntry } from '../wikiIndex.ts'

const KNOWLEDGE_TOPIC_MIGRATED_PREFIX = 'velto.knowledgeTopicMigrated:'

export interface IndexedFolder {
  root: string
  index: WikiIndex
  tree: readonly WikiTreeEntry[]
}

export interface PageFailure {
  rel: string
  error: unknown
}

/** The pages that failed, by `pageWriteKey`. They are not tried again until the application starts anew. */
export const failedSourceMigrations = new Set<string>()
export const failedKnowledgeMigrations = new Set<string>()
export const failedRelationsMigrations = new Set<string>()

/** Returns the chosen folder; null while its index is missing or being read. */
export function indexedFolder(): IndexedFolder | null {
  const { root, tree } = useWikiStore.getState()
  const { index, indexedRoot, loading } = useWikiIndexStore.getState()
  return root !== null && root === indexedRoot && !loading ? { root, index, tree } : null
}

export function hasPagesToMigrate(folder: IndexedFolder): boolean {
  return [legacySourcePages, knowledgeTopicCandidates, relationsMigrationCandidates].some(
    (candidates) => candidates(folder).length > 0,
  )
}

export function legacySourcePages({ root, tree }: IndexedFolder): string[] {
  return withoutFailed(root, legacySourceRels(tree), failedSourceMigrations)
}

export function knowledgeTopicCandidates(folder: IndexedFolder): string[] {
  if (legacySourcePages(folder).length > 0) return []
  return withoutFailed(folder.root, pagesNeedingTopic(folder), failedKnowledgeMigrations)
}

/**
 * Returns the pages with the retired `relations`. A concept that failed holds this back until the next start: its
 * `relations` may still name its topic.
 */
export function relationsMigrationCandidates(folder: IndexedFolder): string[] {
  if (legacySourcePages(folder).length > 0 || pagesNeedingTopic(folder).length > 0) return []
  return withoutFailed(folder.root, legacyRelationPages(folder.index), failedRelationsMigrations)
}

export function legacySourceRels(tree: IndexedFolder['tree']): string[] {
  return tree.flatMap(({ isDir, relPath }) => (!isDir && isLegacySourceRel(relPath) ? relPath : [])).sort()
}

export function legacyRelationPages(index: WikiIndex): string[] {
  return sortedRels([...index.byRel.values()].filter(({ legacyRelations }) => legacyRelations))
}

/**
 * Returns the pages that still need a topic. A page without one counts on the first run only: after that, the user may
 * want it so.
 */
export function pagesNeedingTopic({ root, index }: Omit<IndexedFolder, 'tree'>): string[] {
  const isFirstRun = !isKnowledgeTopicMigrated(root)
  const needsKnowledgeTopic = (page: WikiPageEntry) =>
    page.bookIds.length > 0 || (isFirstRun && lacksTopic(page, index))
  return sortedRels([...index.byType.concept, ...index.byType.entity].filter(needsKnowledgeTopic))
}

/**
 * Returns whether a topic may be guessed for the page. A topic that the header names but the index lacks may be a file
 * that a synchroniser has yet to bring. Only the older `relations` also named parents that are no topics.
 */
export function lacksTopic(page: { topic: string | null; legacyRelations?: boolean }, index: WikiIndex): boolean {
  return (!page.topic || page.legacyRelations === true) && pageTopicRels(page, index).length === 0
}

export function isKnowledgeTopicMigrated(root: string): boolean {
  return readStored(KNOWLEDGE_TOPIC_MIGRATED_PREFIX + root) !== null
}

export function markKnowledgeTopicMigrated(root: string): void {
  store(KNOWLEDGE_TOPIC_MIGRATED_PREFIX + root, String(Date.now()))
}

function withoutFailed(root: string, rels: string[], failed: ReadonlySet<string>): string[] {
  return rels.filter((rel) => !failed.has(pageWriteKey(root, rel)))
}

function sortedRels(pages: readonly WikiPageEntry[]): string[] {
  return pages.map(({ rel }) => rel).sort()
}
