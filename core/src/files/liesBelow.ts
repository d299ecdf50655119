// Tells whether a path lies inside a folder. It compares only the texts: resolve links first if they matter.

import { isAbsolute, relative } from 'node:path'

/** Returns false for the folder itself, and for a name that begins with two dots. */
export function liesBelow(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way !== '' && !way.startsWith('..') && !isAbsolute(way)
}
