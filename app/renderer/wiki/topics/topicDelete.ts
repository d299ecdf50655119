// Deletes a topic together with the pages that exist only for it, and puts all of it back for Undo. Links, to-dos, pins
// and open tabs are the caller's to update.

import { TOPIC_INTRO_REL } from '@quillmere/core/wiki/folders.ts'
import { awaitedByEnding } from '../../platform/ending.ts'
import { inPageQueue } from '../changePage.ts'
import { withPagesHeld } from '../pageWriteHolds.ts'
import { titleOfRel } from '../paths.ts'
import { freshWikiIndex } from '../refreshWiki.ts'
import { markUserRewrite } from '../review/pageState.ts'
import { commitWiki, createFile, deleteFile, ensureFolderOf, readFile } from '../wikiService.ts'
import type { RemovedIntro } from './introLines.ts'
import { dropTopicIntros, restoreTopicIntros } from './topicIntro.ts'
import { exclusiveTopicOutputs } from './topicRelations.ts'

export interface PageBackup {
  rel: string
  text: string
  /** The older markdown file that lay beside a topic's native document. */
  olderMarkdown?: Uint8Array | undefined
}

export interface DeletedTopic {
  /** The deleted pages, in the order of deletion. Null when a page could not be read: there is no Undo then. */
  backups: PageBackup[] | null
  intros: RemovedIntro[]
}

/**
 * Commits the last words of these pages before they are deleted: saves are committed late, and only the history holds
 * the words once Undo is no longer offered. If this fails, no page is deleted.
 */
export type KeepPages = (root: string, rels: string[]) => Promise<void>

const commitPending: KeepPages = (root) => commitWiki(root)

/**
 * Deletes the topic with its pages, which it looks up in a fresh index: by an older one it would delete a page that has
 * moved to another topic. When one deletion fails, the pages that had gone are put back.
 */
export function deleteTopicFiles(root: string, rel: string, keepPages = commitPending): Promise<DeletedTopic> {
  return awaitedByEnding(deleteWithIntro(root, rel, keepPages))
}

async function deleteWithIntro(root: string, rel: string, keepPages: KeepPages): Promise<DeletedTopic> {
  const index = await freshWikiIndex(root)
  const rels = [rel, ...exclusiveTopicOutputs(index, rel).map((page) => page.rel)]
  const backups = await withPagesHeld(root, rels, () => deletePages(root, rels, keepPages))
  const title = titleOfRel(rel)
  // The introduction belongs to the title: another topic with this title still needs it.
  if (index.byType.question.some((other) => other.title === title && other.rel !== rel)) return { backups, intros: [] }
  const intros = await dropTopicIntros(root, [title]).catch((error) => {
    console.warn('[deleteTopic] failed to remove topic intro line, skipped:', title, error)
    return []
  })
  return { backups, intros }
}

/**
 * Restores the files, as many as it can before it throws a failure. A page whose path has been taken again stays as it
 * is now.
 */
export async function restoreTopicFiles(
  root: string,
  backups: readonly PageBackup[],
  intros: readonly RemovedIntro[] = [],
): Promise<void> {
  const failures = await recreatePages(root, backups)
  await restoreTopicIntros(root, intros).catch((error) =>
    console.warn('[deleteTopic] failed to restore topic intro line, skipped:', error),
  )
  if (failures.length > 0) throw failures[0]
}

async function deletePages(root: string, rels: readonly string[], keepPages: KeepPages): Promise<PageBackup[] | null> {
  const texts = await Promise.all(rels.map((rel) => readFile(root, rel).catch(() => undefined)))
  // The topic-intro file is kept too, since the topic's line in it is deleted.
  await keepPages(root, [...rels, TOPIC_INTRO_REL])
  const deleted: PageBackup[] = []
  try {
    for (const [at, rel] of rels.entries()) {
      const text = texts[at]
      const olderMarkdown = await inPageQueue(root, rel, () => deleteFile(root, rel, { commit: false, base: text }))
      if (text !== undefined) deleted.push({ rel, text, olderMarkdown: olderMarkdown ?? undefined })
    }
  } catch (error) {
    for (const failure of await recreatePages(root, deleted)) console.warn('[deleteTopic] could not put back:', failure)
    throw error
  }
  // All pages share one commit: a commit for each of some hundred pages takes a minute.
  await commitPages(root, `wiki: 删除 ${rels[0]}`)
  return deleted.length === rels.length ? deleted : null
}

/** Creates the pages again, and returns the failures. */
async function recreatePages(root: string, backups: readonly PageBackup[]): Promise<unknown[]> {
  const failures: unknown[] = []
  for (const { rel, text, olderMarkdown } of backups) {
    // Writing and recording share one turn of the page's queue: a scan in between would take the page for the
    // assistant's.
    await inPageQueue(root, rel, async () => {
      await ensureFolderOf(root, rel)
      await createFile(root, rel, text, { commit: false, olderMarkdown })
      // The page's review state outlived it: what was pending is pending again.
      await markUserRewrite(root, rel, { before: text, after: text }).catch(() => {})
    }).catch(async (error) => {
      // An earlier attempt may have restored this page and failed at another.
      if ((await readFile(root, rel).catch(() => null)) !== text) failures.push(error)
    })
  }
  if (backups[0]) await commitPages(root, `wiki: 新建 ${backups[0].rel}`)
  return failures
}

function commitPages(root: string, message: string): Promise<void> {
  // After a failure the folder's next commit carries the change.
  return commitWiki(root, null, message).catch(() => {})
}
