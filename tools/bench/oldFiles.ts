// Every scan of the wiki folder reads files again that were written a moment ago, which would fall into the figures.

import { utimesSync } from 'node:fs'
import { join } from 'node:path'

const DAY_MS = 86_400_000

/** Dates files of the wiki folder back by a day. */
export function makeFilesOld(root: string, rels: readonly string[]): void {
  const yesterday = new Date(Date.now() - DAY_MS)
  for (const rel of rels) utimesSync(join(root, rel), yesterday, yesterday)
}
