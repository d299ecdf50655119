// Replaces a file whole or not at all: whoever reads it, even after a power cut, finds the old text or the new one.

import { randomUUID } from 'node:crypto'
import { renameSync } from 'node:fs'
import { open, realpath, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'

/** Matches the name of every draft, for whoever must pass them over. */
export const DRAFT_GLOB = '.????????-????-????-????-????????????.tmp'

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
  const draft = join(dirname(target), `.${randomUUID()}.tmp`)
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
