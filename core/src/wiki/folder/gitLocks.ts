// A git that is killed, or loses its power, leaves lock files behind, and every later commit fails on them. Those of
// our own runs are cleared. Any other lock stays: the user's git may be holding it, for hours while an editor is open.
//
// To tell the two apart, each of our runs that locks leaves a note in the repository for as long as it lasts.

import * as fs from 'node:fs'
import { uptime } from 'node:os'
import { join } from 'node:path'
import { WikiFailure } from './failure.ts'
import { present } from './pathGuard.ts'

const NOTE = '.git/quillmere-run'
const LOCKS = ['.git/*.lock', '.git/refs/heads/**/*.lock']
/** Git takes its locks right after it has started. */
const LOCKING_MS = 10_000

/** Notes a run in the repository, if there is one. The former note stays until the new one replaces it whole. */
export function noteGitRun(root: string, pid: number): void {
  const [note, draft] = [join(root, NOTE), join(root, `${NOTE}.new`)]
  try {
    fs.rmSync(draft, { force: true })
    fs.writeFileSync(draft, String(pid), { flag: 'wx' })
    fs.renameSync(draft, note)
  } catch {
    // There is no repository yet, the folder is read-only, or the disk is full. Then git is about to fail too.
  }
}

/** Call this after a run that ended normally, and so has removed its locks. */
export function forgetGitRun(root: string): void {
  try {
    fs.rmSync(join(root, NOTE))
  } catch {
    // A note that cannot be removed could not be written either.
  }
}

/** Throws while the earlier run may still hold a lock: a new run would replace its note, and the lock would stay. */
export function clearLocksOfKilledRun(root: string): void {
  const run = notedRun(root)
  if (!run) return
  for (const lock of locksIn(root)) {
    if (Math.abs(fs.lstatSync(lock).mtimeMs - run.startedAt) >= LOCKING_MS) continue
    if (isRunning(run)) {
      throw new WikiFailure(`还有 git 在使用 ${lock}`, `Another git is still using ${lock}`)
    }
    fs.rmSync(lock)
  }
}

/**
 * Returns true if the folder needs a `git init`, also where an earlier one was killed or met a full disk. Then its locks
 * are removed.
 */
export function needsRepository(root: string): boolean {
  const entry = fs.lstatSync(join(root, '.git'), { throwIfNoEntry: false })
  // The folder "objects" is created last. Without it there is no history that could be damaged.
  if (entry && (!entry.isDirectory() || present(join(root, '.git/objects')))) return false
  for (const lock of locksIn(root)) fs.rmSync(lock)
  return true
}

function locksIn(root: string): string[] {
  return fs.globSync(LOCKS, { cwd: root }).map((rel) => join(root, rel))
}

interface GitRun {
  pid: number
  startedAt: number
}

function notedRun(root: string): GitRun | null {
  const note = join(root, NOTE)
  if (!fs.existsSync(note)) return null
  return { pid: Number(fs.readFileSync(note, 'utf8')), startedAt: fs.statSync(note).mtimeMs }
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

/** A killed process keeps its id until its parent collects it, which in a container may never happen. */
function isZombie(pid: number): boolean {
  return process.platform === 'linux' && fs.readFileSync(`/proc/${pid}/stat`, 'latin1').includes(') Z ')
}
