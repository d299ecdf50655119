// Tells whether a path lies inside a folder. It compares only the texts: resolve links first if they matter.

import { isAbsolute, relative } from 'node:path'

/** Also returns false for a name that begins with two dots. */
export function liesBelow(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way !== '' && !way.startsWith('..') && !isAbsolute(way)
}
