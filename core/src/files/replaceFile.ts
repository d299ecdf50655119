// Replaces a file completely or not at all: even after a power cut it holds either the old text or the new one.

import { randomUUID } from 'node:crypto'
import { renameSync } from 'node:fs'
import { open, realpath, rm, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

/** Matches the names of all drafts, so that other code can leave them out. */
export const DRAFT_GLOB = '.quillmere-*.tmp'
const DRAFT_NAME = /^\.quillmere-[\da-f-]{36}\.tmp$/
/** An older draft is abandoned: no write takes this long, even if the computer sleeps in the middle of it. */
const DRAFT_LIFE_MS = 7 * 86_400_000
/** Windows replaces no file that another program has open, even if that only reads it, as a virus scanner does. */
const IN_USE = ['EPERM', 'EACCES', 'EBUSY']
const [IN_USE_WAIT_MS, IN_USE_WAITS] = [100, 10]

export interface ReplaceOptions {
  /** The file's new permissions. Without `mode` the file keeps its own. */
  mode?: number
  /** Runs synchronously right before each attempt to replace the file. Throw an error to cancel it. */
  lastCheck?(): void
}

export async function replaceFile(
  path: string,
  content: string | Uint8Array | AsyncIterable<Uint8Array>,
  { mode, lastCheck }: ReplaceOptions = {},
): Promise<void> {
  const existing = await stat(path).catch(() => null)
  const target = existing ? await realpath(path) : path // a link stays a link
  // The draft's name does not contain the file's, which may already be as long as the disk allows.
  const draft = join(dirname(target), `.quillmere-${randomUUID()}.tmp`)
  try {
    const file = await open(draft, 'wx', mode)
    try {
      if (existing && mode === undefined) await file.chmod(existing.mode)
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    await outlastOtherPrograms(() => {
      lastCheck?.()
      renameSync(draft, target)
    })
  } catch (error) {
    await rm(draft, { force: true })
    throw error
  }
}

async function outlastOtherPrograms(replace: () => void): Promise<void> {
  for (let waits = 0; ; waits++) {
    try {
      replace()
      return
    } catch (error) {
      const isInUse = process.platform === 'win32' && IN_USE.includes((error as NodeJS.ErrnoException).code ?? '')
      if (!isInUse || waits === IN_USE_WAITS) throw error
      await wait(IN_USE_WAIT_MS)
    }
  }
}

/** Removes the file if it is a draft that a killed process left behind. Never fails. */
export async function removeIfAbandonedDraft(path: string): Promise<void> {
  if (!DRAFT_NAME.test(basename(path))) return
  try {
    if (Date.now() - (await stat(path)).mtimeMs > DRAFT_LIFE_MS) await rm(path)
  } catch {
    // The draft has just replaced its file, or the folder is read-only.
  }
}
