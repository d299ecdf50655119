// Tells which file a tool's path means, and whether the assistant may read it.

import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { liesBelow } from '@quillmere/core/files/liesBelow.ts'
import { realPathOf } from '@quillmere/core/files/realPathOf.ts'
import { wikiRefusal } from '@quillmere/core/wiki/folder/pathGuard.ts'

/** Returns the absolute path, for every spelling that the runtime accepts. */
export function expandToAbsolute(raw: string, cwd: string): string {
  const path = raw.trim().replace(/^@/, '')
  if (path === '~' || path.startsWith('~/')) return join(homedir(), path.slice(1))
  try {
    if (path.startsWith('file://')) return resolve(fileURLToPath(path))
  } catch {
    // The text is no valid address, so it is read as a file's name.
  }
  return resolve(cwd, path)
}

/** The folders whose files the assistant may read. */
export interface ReadableFolders {
  /** The real path of the wiki folder. */
  cwd: string
  /** Those beside the wiki: our skills and the attachments. */
  readRoots: readonly string[]
}

export function isReadable(absolutePath: string, { cwd, readRoots }: ReadableFolders): boolean {
  const real = realPathOf(absolutePath)
  return (
    readRoots.map(realPathOf).some((root) => real === root || liesBelow(root, real)) || wikiRefusal(cwd, real) === null
  )
}
