// Commits the wiki folder with the user's own `git`. The pages are already on the disk, so nothing else fails with a
// commit: its outcome reports the failure, and the next commit includes its changes.

import { existsSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import type { BothLanguages } from '../../language.ts'
import { messageOf } from '../../messageOf.ts'
import { serialQueue } from '../../serialQueue.ts'
import type { HistoryState } from '../folderProtocol.ts'
import { WikiFailure } from './failure.ts'
import { type GitIndex, readGitIndex } from './gitIndex.ts'
import { clearLocksOfKilledRun, needsRepository } from './gitLocks.ts'
import { canonicalRoot } from './pathGuard.ts'
import { unfitForWiki } from './rootChoice.ts'
import { pipeGit, runGit, SilentGitError } from './runGit.ts'
import { CONFLICTS, openUserOperation } from './userOperation.ts'

/** A hook or a network drive can make git hang. After this time the caller no longer waits, and the commit runs on. */
const COMMIT_WAIT_MS = 10_000
/** The user's git, or an editor that shows the folder's changes, may hold the lock for a moment. */
const [LOCK_WAIT_MS, LOCK_WAITS] = [100, 4]
/** The paths can be too many for arguments, and need not be text. `core.safecrlf` would refuse our line ends. */
const STAGE = ['-c', 'core.safecrlf=false', 'add', '--all', '--pathspec-from-file=-', '--pathspec-file-nul']
const DEFAULT_EMAIL = 'wiki@quillmere.example'

/** The result of committing the whole folder. It is a success if there was nothing to commit. */
export type CommitOutcome = HistoryState<BothLanguages>

const NO_REASON = { zh: '', en: '' }
export const COMMITTED: CommitOutcome = { state: 'committed', reason: NO_REASON }
const NO_REPOSITORY: CommitOutcome = { state: 'none', reason: NO_REASON }
const HANGS = {
  zh: 'git 还没有结束，可能是要记录的文件很多，也可能是它的一个钩子在等待',
  en: 'git has not finished yet; it may have many files to record, or one of its hooks is waiting',
}
/** In every language, git's message has the lock's path in quotation marks. */
const LOCK_IN_THE_WAY = /'([^'\n]+\.lock)'/
const SILENT = {
  zh: 'git 拒绝了提交，没有说明原因，可能是它的一个钩子',
  en: 'git refused the commit without a reason; it may be one of its hooks',
}

const commitQueues = new Map<string, ReturnType<typeof serialQueue>>()
/** The folders in which a git hangs: nobody waits for it any more, but it has not ended. */
const hangingRoots = new Set<string>()
const lastOutcomes = new Map<string, CommitOutcome>()
const lastIndexes = new Map<string, GitIndex>()
const listeners = new Set<(outcome: CommitOutcome) => void>()

/** Calls `listener` after every commit, of whichever folder. */
export function onCommit(listener: (outcome: CommitOutcome) => void): void {
  listeners.add(listener)
}

/** Commits the whole folder; `rel` only goes into the message. */
export async function wikiCommit(root: string, rel?: string | null, message?: string | null): Promise<CommitOutcome> {
  return gitCommit(await canonicalRoot(root), message?.trim() || (rel ? `wiki: 更新 ${rel}` : 'wiki: 更新'))
}

/** Returns undefined before the first commit since the application's start. `root` must be canonical. */
export function lastCommitOutcome(root: string): CommitOutcome | undefined {
  return lastOutcomes.get(root)
}

/** Returns what the last commit was to record. `root` must be canonical. */
export function lastGitIndex(root: string): GitIndex | undefined {
  return lastIndexes.get(root)
}

/**
 * Commits the whole folder, and never rejects. `root` must be canonical, since the commits of one folder take turns by
 * that path. If git hangs, only the first caller waits for it: the user may be saving or deleting one page after
 * another.
 */
export function gitCommit(root: string, message: string, waitMs = COMMIT_WAIT_MS): Promise<CommitOutcome> {
  const enqueue = commitQueues.get(root) ?? serialQueue()
  commitQueues.set(root, enqueue)
  return new Promise((resolve) => {
    function settle(outcome: CommitOutcome): void {
      lastOutcomes.set(root, outcome)
      for (const listener of listeners) listener(outcome)
      resolve(outcome)
    }
    function giveUp(): void {
      hangingRoots.add(root)
      settle({ state: 'failed', reason: HANGS })
    }
    const timer = setTimeout(giveUp, hangingRoots.has(root) ? 0 : waitMs)
    enqueue(() => commitAll(root, message))
      .catch(outcomeOfFailure)
      .then((outcome) => {
        clearTimeout(timer)
        hangingRoots.delete(root)
        settle(outcome)
      })
  })
}

async function commitAll(root: string, message: string): Promise<CommitOutcome> {
  const unfit = unfitForWiki(root)
  if (unfit) return skipped({ state: 'failed', reason: unfit })
  clearLocksOfKilledRun(root)
  if (needsRepository(root)) await runGit(root, ['init'])
  const index = await readGitIndex(root)
  lastIndexes.set(root, index)
  const operation = (await openUserOperation(root)) ?? (index.hasConflicts ? CONFLICTS : null)
  if (operation) return skipped({ state: 'paused', reason: pausedBy(operation) })
  await outlastLock(() => pipeGit(root, STAGE, index.paths))
  // With nothing to commit, `git commit` fails, and runs programs of the repositories that it records.
  if (await isAllCommitted(root)) return COMMITTED
  const email = process.env.QUILLMERE_WIKI_EMAIL?.trim() || DEFAULT_EMAIL
  // Git would pack after 6700 objects, and each save of a page with photographs adds one of several megabytes. The
  // owner's own number counts: packing also deletes old versions that no branch holds.
  const packAfter = await runGit(root, ['config', 'gc.auto']).catch(() => '500')
  // The user's key cannot sign for this identity, and would ask for its passphrase at every save.
  const settings = ['user.name=wiki', `user.email=${email}`, 'commit.gpgsign=false', `gc.auto=${packAfter}`]
  const commit = [...settings.flatMap((setting) => ['-c', setting]), 'commit', '-m', message]
  await outlastLock(() => runGit(root, commit)).catch(async (error) => {
    // Another git may have committed the pages at the same moment.
    if (!(await isAllCommitted(root))) throw error
  })
  return COMMITTED
}

function isAllCommitted(root: string): Promise<boolean> {
  return runGit(root, ['diff', '--cached', '--quiet']).then(
    () => true,
    () => false,
  )
}

async function outlastLock<T>(run: () => Promise<T>): Promise<T> {
  for (let waits = 0; ; waits++) {
    try {
      return await run()
    } catch (error) {
      if (waits === LOCK_WAITS || !messageOf(error).includes('index.lock')) throw error
      await wait(LOCK_WAIT_MS)
    }
  }
}

function outcomeOfFailure(error: unknown): CommitOutcome {
  warnOfSkippedCommit(error)
  if (error instanceof WikiFailure) return { state: 'failed', reason: error.texts }
  if (error instanceof SilentGitError) return { state: 'failed', reason: SILENT }
  // If git exists but cannot be started, for example because of too many processes, the commit has failed.
  if (isGitMissing(error)) return NO_REPOSITORY
  const words = messageOf(error)
  const [, lock] = words.match(LOCK_IN_THE_WAY) ?? []
  return { state: 'failed', reason: lock && existsSync(lock) ? lockedBy(lock) : { zh: words, en: words } }
}

function isGitMissing(error: unknown): boolean {
  const { code, syscall } = error as NodeJS.ErrnoException
  return code === 'ENOENT' && syscall?.startsWith('spawn') === true
}

function lockedBy(lock: string): BothLanguages {
  return {
    zh: `git 的锁文件 ${lock} 挡住了提交。如果没有别的 git 程序在运行，请删除它`,
    en: `The lock file ${lock} keeps git from committing. If no other git is running, delete it`,
  }
}

function pausedBy(operation: BothLanguages): BothLanguages {
  return {
    zh: `这个目录里还有没完成的 git 操作：${operation.zh}`,
    en: `This folder's git repository is in the middle of ${operation.en}`,
  }
}

function skipped(outcome: CommitOutcome): CommitOutcome {
  warnOfSkippedCommit(outcome.reason.en)
  return outcome
}

function warnOfSkippedCommit(error: unknown): void {
  console.warn(`[wiki] git commit skipped: ${messageOf(error)}`)
}
