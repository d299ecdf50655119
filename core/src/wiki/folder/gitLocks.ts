// A git that is killed, or loses its power, leaves lock files behind, and every later commit fails on them. Those of
// our own runs are cleared. Any other lock stays: the user's git may be holding it, for hours while an editor is open.
//
// To tell the two apart, each of our runs that locks leaves a note in the repository for as long as it lasts.
//
// Somebody else may have made the repository. No link in it is followed: files outside it would be written or deleted.

import {
  globSync,
  lstatSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { uptime } from 'node:os'
import { dirname, join } from 'node:path'
import { WikiFailure } from './failure.ts'
import { present, within } from './pathGuard.ts'

const NOTE = '.git/quillmere-run'
const LOCKS = ['.git/*.lock', '.git/refs/heads/**/*.lock']
/** Git takes its locks right after it has started. */
const LOCKING_MS = 10_000

/** Notes a run in the repository, unless there is none yet or it lies elsewhere. */
export function noteGitRun(root: string, pid: number): void {
  try {
    if (!hasOwnRepository(root)) return
    // Only a new file is certain to be no link.
    rmSync(join(root, NOTE), { force: true })
    writeFileSync(join(root, NOTE), String(pid), { flag: 'wx' })
  } catch {
    // The folder is read-only, or the disk is full. Git is about to fail for the same reason.
  }
}

/** Call this after a run that ended normally, and so has removed its locks. */
export function forgetGitRun(root: string): void {
  try {
    if (hasOwnRepository(root)) rmSync(join(root, NOTE))
  } catch {
    // A note that cannot be removed could not be written either.
  }
}

/** Throws while the earlier run may still hold a lock: a new run would replace its note, and the lock would stay. */
export function clearLocksOfKilledRun(root: string): void {
  const run = notedRun(root)
  if (!run) return
  for (const lock of locksIn(root)) {
    if (Math.abs(lstatSync(lock).mtimeMs - run.startedAt) >= LOCKING_MS) continue
    if (isRunning(run) || isGitAtWorkIn(root)) {
      throw new WikiFailure(`还有 git 在使用 ${lock}`, `Another git is still using ${lock}`)
    }
    rmSync(lock)
  }
}

/**
 * Returns true if a `git init` was killed or met a full disk: run it again to complete the repository. Git would
 * ignore such a repository, and commit to one in a folder above the wiki.
 */
export function clearHalfMadeRepository(root: string): boolean {
  // The folder "objects" is created last. Without it there is no history that could be damaged.
  if (!hasOwnRepository(root) || present(join(root, '.git/objects'))) return false
  for (const lock of locksIn(root)) rmSync(lock)
  return true
}

/** Returns false if `.git` is a link to a repository elsewhere, or a file that names one. */
function hasOwnRepository(root: string): boolean {
  return lstatSync(join(root, '.git'), { throwIfNoEntry: false })?.isDirectory() ?? false
}

function locksIn(root: string): string[] {
  const locks = globSync(LOCKS, { cwd: root }).map((rel) => join(root, rel))
  return locks.filter((lock) => within(realpathSync(dirname(lock)), join(root, '.git')))
}

interface GitRun {
  pid: number
  startedAt: number
}

function notedRun(root: string): GitRun | null {
  const note = join(root, NOTE)
  const found = hasOwnRepository(root) ? lstatSync(note, { throwIfNoEntry: false }) : undefined
  return found?.isFile() ? { pid: Number(readFileSync(note, 'utf8')), startedAt: found.mtimeMs } : null
}

/**
 * Returns true if the run's git still works: it may run on after the application was killed. After a restart of the
 * system, another program has its id.
 */
function isRunning({ pid, startedAt }: GitRun): boolean {
  if (startedAt < Date.now() - uptime() * 1000) return false
  try {
    return pid > 0 && process.kill(pid, 0) && !isZombie(pid)
  } catch {
    return false
  }
}

/**
 * The user may have started a commit right after our run was killed. Only Linux shows in which folder a program runs;
 * on other systems only the times are compared.
 */
function isGitAtWorkIn(root: string): boolean {
  if (process.platform !== 'linux') return false
  return readdirSync('/proc').some((pid) => {
    try {
      return readFileSync(`/proc/${pid}/comm`, 'utf8') === 'git\n' && within(readlinkSync(`/proc/${pid}/cwd`), root)
    } catch {
      return false // Not a process, or one that has ended or belongs to another user.
    }
  })
}

/** A killed process keeps its id until its parent collects it, which in a container may never happen. */
function isZombie(pid: number): boolean {
  return process.platform === 'linux' && readFileSync(`/proc/${pid}/stat`, 'latin1').includes(') Z ')
}
