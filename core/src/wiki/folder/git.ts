// The wiki folder's history, kept with the user's own `git`. It is best effort: the pages are already on the disk, so a
// commit that fails is only logged and noted, and the next one carries its changes.

import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { DRAFT_GLOB } from '../../files/replaceFile.ts'
import { messageOf } from '../../messageOf.ts'
import { serialQueue } from '../../serialQueue.ts'
import { clearHalfMadeRepository, clearLocksOfKilledRun, forgetGitRun, noteGitRun } from './gitLocks.ts'
import { canonicalRoot, present } from './pathGuard.ts'

/** A hook or a network drive can make git hang. The command then answers, and the commit runs on. */
const COMMIT_WAIT_MS = 10_000
const DEFAULT_EMAIL = 'wiki@quillmere.example'

const commitQueues = new Map<string, ReturnType<typeof serialQueue>>()
/** By folder: when a commit last left changes out of the history. */
const lastFailures = new Map<string, number>()

/** Commits the whole folder; `rel` only goes into the message. */
export async function wikiCommit(root: string, rel?: string | null, message?: string | null): Promise<void> {
  await gitCommit(await canonicalRoot(root), message?.trim() || (rel ? `wiki: 更新 ${rel}` : 'wiki: 更新'))
}

/** `since` is a time by `Date.now`. A commit that hangs has failed; one that finds nothing to commit has not. */
export async function wikiCommitFailedSince(root: string, since: number): Promise<boolean> {
  return (lastFailures.get(await canonicalRoot(root)) ?? -1) >= since
}

/** `root` must be canonical: the commits of one folder take turns. Never fails. */
export function gitCommit(root: string, message: string, waitMs = COMMIT_WAIT_MS): Promise<void> {
  const enqueue = commitQueues.get(root) ?? serialQueue()
  commitQueues.set(root, enqueue)
  return new Promise((resolve) => {
    const timer = setTimeout(() => {
      lastFailures.set(root, Date.now())
      resolve()
    }, waitMs)
    enqueue(() => commitAll(root, message))
      .catch((error) => {
        lastFailures.set(root, Date.now())
        warnOfSkippedCommit(error)
      })
      .finally(() => {
        clearTimeout(timer)
        resolve()
      })
  })
}

async function commitAll(root: string, message: string): Promise<void> {
  clearLocksOfKilledRun(root)
  if (!present(join(root, '.git')) || clearHalfMadeRepository(root)) await runGit(root, ['init'])
  // A page that is being replaced at this moment has a draft beside it.
  await runGit(root, ['add', '-A', '--', '.', `:(exclude,glob)**/${DRAFT_GLOB}`])
  const email = process.env.QUILLMERE_WIKI_EMAIL?.trim() || DEFAULT_EMAIL
  // The user's key cannot sign for this identity, and would ask for its passphrase at every save.
  const settings = ['user.name=wiki', `user.email=${email}`, 'commit.gpgsign=false']
  try {
    await runGit(root, [...settings.flatMap((setting) => ['-c', setting]), 'commit', '-m', message])
  } catch (error) {
    // Git fails in the same way when there is nothing to commit and when a hook refuses without a word.
    await runGit(root, ['diff', '--cached', '--quiet']).catch(() => Promise.reject(error))
    warnOfSkippedCommit(error)
  }
}

function warnOfSkippedCommit(error: unknown): void {
  console.warn(`[wiki] git commit skipped: ${messageOf(error)}`)
}

/** Answers what git printed, trimmed. */
export function runGit(root: string, args: readonly string[]): Promise<string> {
  return new Promise((resolve, reject) => {
    // Git may take its lock before we learn its id.
    noteGitRun(root, process.pid)
    const git = spawn('git', args, { cwd: root, env: gitEnv(), stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true })
    if (git.pid !== undefined) noteGitRun(root, git.pid)
    const [output, complaints]: [Buffer[], Buffer[]] = [[], []]
    const textOf = (chunks: Buffer[]) => Buffer.concat(chunks).toString().trim()
    git.on('error', reject)
    git.stdout.on('data', (chunk) => output.push(chunk))
    git.stderr.on('data', (chunk) => complaints.push(chunk))
    git.on('close', (status, signal) => {
      if (signal === null) forgetGitRun(root)
      if (status === 0) resolve(textOf(output))
      else reject(new Error(textOf(complaints) || `git ${args.join(' ')} failed`))
    })
  })
}

/** Variables such as GIT_DIR would send the commit to another repository. */
function gitEnv(): NodeJS.ProcessEnv {
  return Object.fromEntries(Object.entries(process.env).filter(([name]) => !name.startsWith('GIT_')))
}
