// Checks whether the history holds the current text of pages. Tools act without asking, so text that a tool is about to
// remove must be in a commit first: every such change calls `wikiKeepInHistory`.

import { realpath } from 'node:fs/promises'
import { dirname, join, relative, sep } from 'node:path'
import type { BothLanguages } from '../../language.ts'
import type { RemovedPart } from '../folderProtocol.ts'
import { topicNativeRel } from '../folders.ts'
import { WikiFailure } from './failure.ts'
import { COMMITTED, type CommitOutcome, gitCommit, lastCommitOutcome, lastGitIndex, wikiCommit } from './git.ts'
import { canonicalRoot, present } from './pathGuard.ts'

/**
 * Tells whether a commit holds the pages' text. Call this after a write, which has waited for its commit. Commits only
 * if there was no commit since the application's start.
 */
export async function wikiHistory(root: string, rels: readonly string[]): Promise<CommitOutcome> {
  const folder = await canonicalRoot(root)
  return withIgnored(folder, rels, lastCommitOutcome(folder) ?? (await gitCommit(folder, 'wiki: 更新')))
}

/**
 * Commits pending changes. Throws if the folder has a repository that does not hold the pages' text after that. A tool
 * may remove a part of a page that git ignores, but neither delete nor completely replace it.
 */
export async function wikiKeepInHistory(root: string, rels: readonly string[], removed: RemovedPart): Promise<void> {
  if (removed === 'nothing') return
  const { state, reason } = await withIgnored(await canonicalRoot(root), rels, await wikiCommit(root, rels[0]))
  if (state === 'committed' || state === 'none' || (state === 'ignored' && removed === 'a part')) return
  throw new WikiFailure(
    `没有改动任何内容：要删掉或覆盖的文字进不了 git 历史，之后就找不回来了。原因：${withoutStop(reason.zh)}。请告诉用户。`,
    `Nothing was changed: the words to be removed could not be put into the git history, so they would be lost for good. Reason: ${withoutStop(reason.en)}. Tell the user.`,
  )
}

/** Removes the full stop with which git or a hook may end its message. */
function withoutStop(reason: string): string {
  return reason.replace(/[.。]$/, '')
}

async function withIgnored(folder: string, rels: readonly string[], outcome: CommitOutcome): Promise<CommitOutcome> {
  if (outcome.state !== 'committed') return outcome
  const ignored = await ignoredFiles(folder, rels)
  return ignored.length === 0 ? COMMITTED : { state: 'ignored', reason: ignoredReason(folder, ignored) }
}

/**
 * Returns the files that git does not record, among them those in a repository inside the folder, of which it records
 * only the commit.
 */
async function ignoredFiles(folder: string, rels: readonly string[]): Promise<string[]> {
  const files = (
    await Promise.all(rels.flatMap((rel) => [rel, topicNativeRel(rel) ?? []].flat()).map(trackedName))
  ).filter((file) => file !== null)
  return files.filter((file) => !lastGitIndex(folder)?.records(file))

  /** Returns the file's path as git knows it, or null when there is no such file. */
  function trackedName(rel: string): Promise<string | null> {
    return realpath(join(folder, rel)).then(
      (path) => relative(folder, path).replaceAll(sep, '/'),
      () => null,
    )
  }
}

function ignoredReason(folder: string, files: readonly string[]): BothLanguages {
  const foreign = files.filter((file) => liesInInnerRepository(folder, file))
  if (foreign.length > 0) {
    return {
      zh: `wiki 的历史不记录目录里的其他 git 仓库，因此没有 ${foreign.join('、')}`,
      en: `the wiki's history leaves out other git repositories inside the folder, and so ${foreign.join(', ')}`,
    }
  }
  return { zh: `git 忽略了 ${files.join('、')}`, en: `git ignores ${files.join(', ')}` }
}

function liesInInnerRepository(folder: string, file: string): boolean {
  for (let dir = dirname(file); dir !== '.'; dir = dirname(dir)) {
    if (present(join(folder, dir, '.git'))) return true
  }
  return false
}
