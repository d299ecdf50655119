// A git that is killed, or loses its power, leaves lock files behind, and every later commit fails on them. Those of
// our own runs are cleared. Any other lock stays: the user's git may be holding it, for hours while an editor is open.
//
// To tell the two apart, each of our runs that locks leaves a note in the repository for as long as it lasts.

import { globSync, lstatSync, readdirSync, readFileSync, readlinkSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { uptime } from 'node:os'
import { join } from 'node:path'
import { WikiFailure } from './failure.ts'
import { present, within } from './pathGuard.ts'

const NOTE = '.git/quillmere-run'
const LOCKS = ['.git/*.lock', '.git/refs/heads/**/*.lock']
/** Git takes its locks right after it has started. */
const LOCKING_MS = 10_000

export function noteGitRun(root: string, pid: number): void {
  try {
    writeFileSync(join(root, NOTE), String(pid))
  } catch {
    // There is no repository yet, or it lies elsewhere. The run does without its note.
  }
}

/** For a run that has ended by itself, and so has given its locks back. */
export function forgetGitRun(root: string): void {
  try {
    rmSync(join(root, NOTE))
  } catch {
    // It could not be written either.
  }
}

/** Fails while that run may still hold a lock: a new run would replace its note, and the lock could never be cleared. */
export function clearLocksOfKilledRun(root: string): void {
  const run = notedRun(root)
  if (!run) return
  for (const lock of globSync(LOCKS, { cwd: root }).map((rel) => join(root, rel))) {
    if (Math.abs(statSync(lock).mtimeMs - run.startedAt) >= LOCKING_MS) continue
    if (isRunning(run) || isGitAtWorkIn(root)) {
      throw new WikiFailure(`还有 git 在使用 ${lock}`, `Another git is still using ${lock}`)
    }
    rmSync(lock)
  }
}

/**
 * True for what a `git init` leaves that met a kill or a full disk; it is then ready for another one. Git would pass
 * over such a folder, and commit to whatever repository lies above the wiki.
 */
export function clearHalfMadeRepository(root: string): boolean {
  // The objects' folder is made last, and without it there is no history to harm.
  if (!lstatSync(join(root, '.git')).isDirectory() || present(join(root, '.git/objects'))) return false
  for (const lock of globSync(LOCKS, { cwd: root })) rmSync(join(root, lock))
  return true
}

interface GitRun {
  pid: number
  startedAt: number
}

function notedRun(root: string): GitRun | null {
  const note = join(root, NOTE)
  try {
    return { pid: Number(readFileSync(note, 'utf8')), startedAt: statSync(note).mtimeMs }
  } catch {
    return null
  }
}

/** Git outlives an application that is killed alone. After a restart of the system, its id is another program's. */
function isRunning({ pid, startedAt }: GitRun): boolean {
  if (startedAt < Date.now() - uptime() * 1000) return false
  try {
    return pid > 0 && process.kill(pid, 0) && !isZombie(pid)
  } catch {
    return false
  }
}

/**
 * The user may have begun a commit of their own just after our run was cut off. Only Linux shows where a program works;
 * elsewhere the times have to do.
 */
function isGitAtWorkIn(root: string): boolean {
  if (process.platform !== 'linux') return false
  return readdirSync('/proc').some((pid) => {
    try {
      return readFileSync(`/proc/${pid}/comm`, 'utf8') === 'git\n' && within(readlinkSync(`/proc/${pid}/cwd`), root)
    } catch {
      return false // It is no process, has ended, or is another user's.
    }
  })
}

/** A killed process keeps its id until the system has collected it, which in a container may never happen. */
function isZombie(pid: number): boolean {
  return process.platform === 'linux' && readFileSync(`/proc/${pid}/stat`, 'latin1').includes(') Z ')
}
