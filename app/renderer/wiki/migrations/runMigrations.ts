// Runs the three migrations of a whole folder one after the other, and tells the user how each went.

import { singleFlight } from '@quillmere/core/singleFlight.ts'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { pageWriteKey } from '../changePage.ts'
import { refreshWikiTreeAndIndex } from '../refreshWiki.ts'
import { useWikiStore } from '../useWikiStore.ts'
import { commitWiki, historyOf } from '../wikiService.ts'
import {
  failedKnowledgeMigrations,
  failedRelationsMigrations,
  failedSourceMigrations,
  type IndexedFolder,
  indexedFolder,
  knowledgeTopicCandidates,
  legacySourcePages,
  type PageFailure,
  relationsMigrationCandidates,
} from './candidates.ts'
import { migrateKnowledgeTopics } from './knowledgeTopics.ts'
import { migratePageRelations } from './pageRelations.ts'
import { migrateSourcePages } from './sourcePages.ts'

const RELATIONS_MIGRATION_COMMIT_MESSAGE = 'wiki: 页头去掉页面关系（迁移）'

/** Runs the migrations. A call during a run causes one more run. */
export const runMigrations = singleFlight(async () => {
  // The order matters: each migration finishes before the next one looks for its pages, so a later
  // one meets what an earlier one has moved or rewritten.
  for (const [candidatesIn, run] of [
    [legacySourcePages, runSourceMigration],
    [knowledgeTopicCandidates, runKnowledgeTopicMigration],
    [relationsMigrationCandidates, runRelationsMigration],
  ] as const) {
    // Looked up again in every turn, because the migration before may have refreshed the index and
    // the user may have chosen another folder meanwhile.
    const folder = indexedFolder()
    const rels = folder ? candidatesIn(folder) : []
    // A turn without candidates ends here, so a folder with nothing to migrate gets no commit
    // either.
    if (!folder || rels.length === 0) continue
    // The folder is committed first: pages that were never committed would be gone for good.
    await commitWiki(folder.root).catch((error) => console.warn('[wiki] commit before a migration failed:', error))
    // In the middle of a merge or a rebase the pages may be older ones, and not ours to move. A later scan tries again.
    if ((await historyOf(folder.root, []).catch(() => null))?.state === 'paused') return
    // Pages that fail come back in the result, and the next migration still runs. An error thrown
    // here ends the whole run.
    await run(folder, rels)
  }
})

async function runSourceMigration(folder: IndexedFolder, rels: string[]): Promise<void> {
  const { root } = folder
  const { moves, failures } = await migrateSourcePages(folder, rels)
  const log = '[sourceMigration] failed to convert legacy content summary, old file kept:'
  setAside(root, failures, failedSourceMigrations, log)
  // The awaits above leave time to choose another folder, and the store must not take moves that
  // belong to this one. The moves are noted before the refresh replaces the tree.
  if (isChosen(root)) {
    useWikiStore.getState().noteRelMoves(root, moves)
    await refreshWikiTreeAndIndex()
  }
  // Both messages can appear: with three pages of which one fails, two moves and one failure are
  // reported.
  if (moves.length > 0) toast.success(i18n.t('reader:migration.done'))
  if (failures.length > 0) toast.error(i18n.t('reader:migration.failed'))
}

async function runKnowledgeTopicMigration(folder: IndexedFolder, rels: string[]): Promise<void> {
  const { root } = folder
  const { changed, topicsChanged, failures } = await migrateKnowledgeTopics(folder, rels)
  const log = '[knowledgeTopicMigration] failed to migrate concept/entity page, skipped:'
  setAside(root, failures, failedKnowledgeMigrations, log)
  // Any changed page calls for a refresh, but the success message below depends on `topicsChanged`
  // alone.
  if (changed.length > 0 && isChosen(root)) await refreshWikiTreeAndIndex()
  if (topicsChanged.length > 0) toast.success(i18n.t('topics:knowledgeMigration.done'))
  if (failures.length > 0) toast.error(i18n.t('topics:knowledgeMigration.failed'))
}

async function runRelationsMigration(folder: IndexedFolder, rels: string[]): Promise<void> {
  const { root } = folder
  const { changed, failures } = await migratePageRelations(folder, rels)
  setAside(root, failures, failedRelationsMigrations, '[relationsMigration] failed to migrate page, skipped:')
  // The pages were written without a commit, so this one takes them all together. If it fails, the
  // changes stay on disk and the refresh still follows.
  if (changed.length > 0) {
    await commitWiki(root, null, RELATIONS_MIGRATION_COMMIT_MESSAGE).catch((error) =>
      console.warn('[relationsMigration] commit failed:', error),
    )
    if (isChosen(root)) await refreshWikiTreeAndIndex()
  }
  if (failures.length > 0) toast.error(i18n.t('topics:relationsMigration.failed'))
}

/**
 * Adds to the caller's set, which outlives the run. The key is built from root and path together,
 * since one path can occur in several folders.
 */
function setAside(root: string, failures: readonly PageFailure[], failed: Set<string>, log: string): void {
  for (const { rel, error } of failures) {
    failed.add(pageWriteKey(root, rel))
    console.warn(log, rel, error)
  }
}

/**
 * Reads the store at the moment of the call, so it has to be asked after the awaits and not once
 * at the start.
 */
function isChosen(root: string): boolean {
  return useWikiStore.getState().root === root
}
