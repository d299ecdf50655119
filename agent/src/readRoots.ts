// Tells where a path really leads, and whether that is inside the folders that the assistant may read.

import { realpathSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, join, relative, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { liesBelow } from '@quillmere/core/files/liesBelow.ts'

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

/** Returns the path with its links resolved, or the absolute path where that fails. */
export function realOr(path: string): string {
  return realPathOrNull(path) ?? resolve(path)
}

/** Returns the real path. If the file does not exist, resolves the links in the part of the path that does. */
export function realPathLoose(path: string): string {
  const parent = dirname(path)
  return realPathOrNull(path) ?? (parent === path ? path : join(realPathLoose(parent), basename(path)))
}

/** Returns whether the path lies inside the root or is the root. Compares only the texts. */
export function isInside(target: string, root: string): boolean {
  return relative(root, target) === '' || liesBelow(root, target)
}

export function isReadable(absolutePath: string, readRoots: readonly string[]): boolean {
  const real = realPathLoose(absolutePath)
  return readRoots.some((root) => isInside(real, realPathLoose(root)))
}

function realPathOrNull(path: string): string | null {
  try {
    return realpathSync.native(path)
  } catch {
    // The file is missing, or closed to us.
    return null
  }
}
