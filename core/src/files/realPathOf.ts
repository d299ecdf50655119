// Tells where a path really leads.

import { realpathSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'

/** Returns the path with its links resolved. If nothing is there yet, resolves those in the part that exists. */
export function realPathOf(path: string): string {
  try {
    return realpathSync.native(path)
  } catch {
    const parent = dirname(path)
    return parent === path ? path : join(realPathOf(parent), basename(path))
  }
}
