// Replaces a file whole or not at all: whoever reads it, even after a power cut, finds the old text or the new one.

import { randomUUID } from 'node:crypto'
import { renameSync } from 'node:fs'
import { open, realpath, rm, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

/** Matches the name of every draft, for whoever must pass them over. */
export const DRAFT_GLOB = '.quillmere-*.tmp'
const DRAFT_NAME = /^\.quillmere-[\da-f-]{36}\.tmp$/
/** No write takes this long, even on a machine that fell asleep in the middle of it. */
const DRAFT_LIFE_MS = 7 * 86_400_000

export interface ReplaceOptions {
  /** New permissions; without it the file keeps its own. */
  mode?: number
  /** Runs at the last moment, with nothing of this process between it and the replacement. Throws to call that off. */
  lastCheck?(): void
}

export async function replaceFile(
  path: string,
  content: string | Uint8Array | AsyncIterable<Uint8Array>,
  { mode, lastCheck }: ReplaceOptions = {},
): Promise<void> {
  const existing = await stat(path).catch(() => null)
  const target = existing ? await realpath(path) : path // a link stays a link
  // A short name of its own: the file's name may already be as long as the disk allows.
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
    lastCheck?.()
    renameSync(draft, target)
  } catch (error) {
    await rm(draft, { force: true })
    throw error
  }
}

/** Removes the file if it is a draft that a killed process left behind. Never fails. */
export async function removeIfAbandonedDraft(path: string): Promise<void> {
  if (!DRAFT_NAME.test(basename(path))) return
  try {
    if (Date.now() - (await stat(path)).mtimeMs > DRAFT_LIFE_MS) await rm(path)
  } catch {
    // It has just taken its file's place, or the folder is read-only.
  }
}
