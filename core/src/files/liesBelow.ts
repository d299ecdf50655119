// The one test of whether a path stays inside a folder. It compares texts: resolve links first where they matter.

import { isAbsolute, relative } from 'node:path'

/** A name that begins with two dots is refused as well. */
export function liesBelow(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way !== '' && !way.startsWith('..') && !isAbsolute(way)
}
