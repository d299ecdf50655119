// Whether the history holds what pages hold now. The tools act without asking, so words that one of them is to remove
// must be in a commit first: every such change passes `wikiKeepInHistory`.

import { realpath } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import type { BothLanguages } from '../../language.ts'
import type { RemovedPart } from '../folderProtocol.ts'
import { topicNativeRel } from '../folders.ts'
import { WikiFailure } from './failure.ts'
import { type CommitOutcome, gitCommit, HELD, lastCommitOutcome, lastGitIndex, runGit, wikiCommit } from './git.ts'
import { readGitIndex } from './gitIndex.ts'
import { canonicalRoot } from './pathGuard.ts'

/** For after a write, which has waited for its commit: makes none of its own unless there has been none yet. */
export async function wikiHistory(root: string, rels: readonly string[]): Promise<CommitOutcome> {
  const folder = await canonicalRoot(root)
  return withIgnored(folder, rels, lastCommitOutcome(folder) ?? (await gitCommit(folder, 'wiki: 更新')))
}

/**
 * Commits what is pending. Fails where the folder has a repository that does not hold the pages' words after that. A
 * page that git ignores may lose a part, but is neither deleted nor replaced whole.
 */
export async function wikiKeepInHistory(root: string, rels: readonly string[], removed: RemovedPart): Promise<void> {
  if (removed === 'nothing') return
  const { state, reason } = await withIgnored(await canonicalRoot(root), rels, await wikiCommit(root, rels[0]))
  if (state === 'held' || state === 'none' || (state === 'ignored' && removed === 'a part')) return
  throw new WikiFailure(
    `没有改动任何内容：要删掉或覆盖的文字进不了 git 历史，之后就找不回来了。原因：${withoutStop(reason.zh)}。请告诉用户。`,
    `Nothing was changed: the words to be removed could not be put into the git history, so they would be lost for good. Reason: ${withoutStop(reason.en)}. Tell the user.`,
  )
}

/** Git and its hooks may end their words like a sentence. */
function withoutStop(reason: string): string {
  return reason.replace(/[.。]$/, '')
}

async function withIgnored(folder: string, rels: readonly string[], outcome: CommitOutcome): Promise<CommitOutcome> {
  if (outcome.state !== 'held') return outcome
  const ignored = await ignoredFiles(folder, rels)
  return ignored.length === 0 ? HELD : { state: 'ignored', reason: ignoredReason(ignored) }
}

/** Also those in a repository of their own below the folder, of which git records only that they exist. */
async function ignoredFiles(folder: string, rels: readonly string[]): Promise<string[]> {
  const files = (
    await Promise.all(rels.flatMap((rel) => [rel, topicNativeRel(rel) ?? []].flat()).map(trackedName))
  ).filter((file) => file !== null)
  // The last commit has listed what git records, all but the files that were new then.
  if (files.every((file) => lastGitIndex(folder)?.records(file))) return []
  const index = await readGitIndex(folder, runGit)
  return files.filter((file) => !index.records(file))

  /** Null when there is no such file. */
  function trackedName(rel: string): Promise<string | null> {
    return realpath(join(folder, rel)).then(
      (path) => relative(folder, path).replaceAll(sep, '/'),
      () => null,
    )
  }
}

function ignoredReason(files: readonly string[]): BothLanguages {
  return { zh: `git 忽略了 ${files.join('、')}`, en: `git ignores ${files.join(', ')}` }
}
