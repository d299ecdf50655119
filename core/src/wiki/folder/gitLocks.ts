// A git that is killed, or loses its power, leaves lock files behind, and every later commit fails on them. Those of
// our own runs are cleared. Any other lock stays: the user's git may be holding it, for hours while an editor is open.
//
// To tell the two apart, each of our runs leaves a note in the repository for as long as it lasts.

import { globSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { uptime } from 'node:os'
import { join } from 'node:path'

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

export function clearLocksOfKilledRun(root: string): void {
  const run = notedRun(root)
  if (!run || isRunning(run)) return
  for (const lock of globSync(LOCKS, { cwd: root }).map((rel) => join(root, rel))) {
    if (Math.abs(statSync(lock).mtimeMs - run.startedAt) < LOCKING_MS) rmSync(lock)
  }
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
    return pid > 0 && process.kill(pid, 0)
  } catch {
    return false
  }
}
