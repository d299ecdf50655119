// Turns the older summaries of single sources, under "sources", into summaries of the source's topic. The old file is
// deleted last, and an interrupted run can be repeated: a summary with the same body is reused.

import { OUTPUTS_DIR } from '@quillmere/core/wiki/folders.ts'
import { pageNameKey } from '@quillmere/core/wiki/titleRules.ts'
import { i18n } from '../../i18n/index.ts'
import { inPageQueue } from '../changePage.ts'
import { dropFrontmatterKey, readPageMeta } from '../format/frontmatter.ts'
import { buildTitleIndex, resolveWikiLink } from '../links.ts'
import { holdPageWrites, releasePageWrites, saveOpenPages } from '../pageWriteHolds.ts'
import { titleOfRel } from '../paths.ts'
import { renameRecentEntry } from '../recentEntries.ts'
import { rewriteTopicLinksInText } from '../rename/rewriteLinks.ts'
import { movePageState } from '../review/pageState.ts'
import { indexWithLegacySources } from '../scan/scanWiki.ts'
import { renameStoredTabs } from '../tabs/storedTabs.ts'
import { useTodoStore } from '../todos/useTodoStore.ts'
import { topicRelsByBook } from '../topics/topicRelations.ts'
import { useTopicPinsStore } from '../topics/useTopicPinsStore.ts'
import type { RelMove } from '../useWikiStore.ts'
import type { WikiIndex, WikiPageType } from '../wikiIndex.ts'
import { createFile, deleteFile, ensureDir, readFile } from '../wikiService.ts'
import { type IndexedFolder, legacySourceRels, type PageFailure } from './candidates.ts'
import { migratePage } from './migratePage.ts'
import { insertBookReferences, parentNamesOf, sameBodyText, withAddressesMoved, withParents } from './pageEdits.ts'

const MAX_NAME_SUFFIX = 50
const LOG_PREFIX = '[migrateSourcePages]'

interface Run {
  root: string
  /** The folder's index from before the run, with its source pages. */
  index: WikiIndex
  /** The paths of all files, by the path in lower case. */
  existing: Map<string, string>
  moves: RelMove[]
}

interface NewSummary {
  contentAt(rel: string): string
  /**
   * Records the new summary as the user's. Runs in the turn of the page's queue that made or found the file, so that no
   * scan takes it for the assistant's.
   */
  record(rel: string, text: string): Promise<void>
}

export async function migrateSourcePages(
  { root, index, tree }: IndexedFolder,
  sourceRels: readonly string[],
): Promise<{ moves: RelMove[]; failures: PageFailure[] }> {
  try {
    await ensureDir(root, OUTPUTS_DIR)
  } catch (error) {
    return { moves: [], failures: sourceRels.map((rel) => ({ rel, error })) }
  }
  const sources: Array<{ rel: string; text: string }> = []
  for (const rel of legacySourceRels(tree)) {
    // A page that cannot be read fails again in its turn below, and is reported there.
    const text = await readFile(root, rel).catch(() => null)
    if (text !== null) sources.push({ rel, text })
  }
  const wider = indexWithLegacySources(index, sources)
  const rels = [...tree.map(({ relPath }) => relPath), ...wider.byRel.keys()]
  const run: Run = { root, index: wider, existing: new Map(rels.map((rel) => [rel.toLowerCase(), rel])), moves: [] }

  const failures: PageFailure[] = []
  for (const rel of sourceRels) {
    await saveOpenPages(root, [rel])
    try {
      await holdPageWrites(root, rel)
      run.moves.push({ from: rel, to: await moveSourcePage(run, rel) })
    } catch (error) {
      failures.push({ rel, error })
    } finally {
      releasePageWrites(root, rel)
    }
  }
  return { moves: run.moves, failures }
}

export function convertSourcePageText(
  text: string,
  page: { bookId: string | null; parents: readonly string[] },
): string {
  if (page.bookId === null) return withParents(text, page.parents)
  return insertBookReferences(withParents(dropFrontmatterKey(text, 'book_id'), page.parents), [page.bookId])
}

async function moveSourcePage(run: Run, rel: string): Promise<string> {
  const { root, index } = run
  const rewriteFor = (type: WikiPageType, newRel: string) => (text: string) =>
    rewriteTopicLinksInText(text, buildTitleIndex(index), type, rel, newRel)

  const before = await readFile(root, rel)
  const { bookId } = readPageMeta(before)
  const converted = convertSourcePageText(before, { bookId, parents: sourcePageParents(index, before, bookId) })
  const summary = await placeSummary(run, titleOfRel(rel), {
    contentAt: (newRel) => rewriteFor('source', newRel)(withAddressesMoved(converted, rel, newRel)),
    record: (newRel, text) =>
      movePageState(root, rel, newRel, { from: before, to: text }).catch((error) =>
        console.warn(`${LOG_PREFIX} failed to sync fingerprint, skipped:`, rel, error),
      ),
  })
  run.existing.set(summary.rel.toLowerCase(), summary.rel)

  for (const linking of index.backlinks.get(rel) ?? []) {
    const type = index.byRel.get(linking)?.type ?? 'source'
    const now = run.moves.find(({ from }) => from === linking)?.to ?? linking
    await migratePage(root, now, rewriteFor(type, summary.rel), { logPrefix: LOG_PREFIX })
  }
  await useTodoStore
    .getState()
    .rewriteText(root, rewriteFor('question', summary.rel))
    .catch((error) => console.warn(`${LOG_PREFIX} failed to rewrite to-do links, skipped:`, error))

  renameStoredTabs(rel, summary.rel)
  renameRecentEntry(root, rel, { kind: 'outputDoc', key: summary.rel })
  useTopicPinsStore.getState().renameRel(root, rel, summary.rel)
  await deleteFile(root, rel, { base: before })
  return summary.rel
}

/** Returns the parents of the new summary. The source decides the topic; parents that are other topics are dropped. */
function sourcePageParents(index: WikiIndex, text: string, bookId: string | null): string[] {
  const topicRel = bookId === null ? undefined : topicRelsByBook(index).get(bookId)?.[0]
  const isTopic = (name: string) => resolveWikiLink(buildTitleIndex(index), name, 'source')?.type === 'question'
  const others = parentNamesOf(text).filter((name) => !isTopic(name))
  return [...new Set(topicRel === undefined ? others : [titleOfRel(topicRel), ...others])]
}

async function placeSummary(
  { root, index, existing }: Run,
  baseName: string,
  { contentAt, record }: NewSummary,
): Promise<{ rel: string; text: string }> {
  // A numbered name must not take that of a source page either, whose links are still to be rewritten.
  const isOwnName = (type: WikiPageType, title: string) =>
    type === 'source' && pageNameKey(title) === pageNameKey(baseName)
  const titles = new Set(
    [...index.byRel.values()].flatMap(({ type, title }) => (isOwnName(type, title) ? [] : pageNameKey(title))),
  )
  for (let number = 1; number <= MAX_NAME_SUFFIX; number++) {
    const name = number === 1 ? baseName : `${baseName} ${number}`
    const wanted = `${OUTPUTS_DIR}/${name}.md`
    const found = existing.get(wanted.toLowerCase())
    if (found === undefined && titles.has(pageNameKey(name))) continue
    const rel = found ?? wanted
    const text = await inPageQueue(root, rel, async () => {
      const placed = await createOrReuse(root, rel, contentAt(wanted))
      if (placed !== null) await record(rel, placed)
      return placed
    })
    if (text !== null) return { rel, text }
  }
  throw new Error(i18n.t('topics:errors.noFreeFileName', { title: baseName }))
}

/** Returns the file's text; null when the path is taken by another body, or cannot be written. */
async function createOrReuse(root: string, rel: string, content: string): Promise<string | null> {
  try {
    await createFile(root, rel, content)
    return content
  } catch {
    const text = await readFile(root, rel).catch(() => null)
    return text !== null && sameBodyText(text, content) ? text : null
  }
}
