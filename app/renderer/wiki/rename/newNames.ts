// The new paths of pages that were renamed since the start, for whoever knows one by its old name.

import { pageWriteKey } from '../changePage.ts'

interface Renamed {
  root: string
  rel: string
  newRel: string
}

const renames = new Map<string, Renamed>()

export function noteNewName(root: string, rel: string, newRel: string): void {
  renames.delete(pageWriteKey(root, newRel))
  renames.set(pageWriteKey(root, rel), { root, rel, newRel })
}

/** Returns the present path of a page that was renamed, maybe several times; undefined for any other. */
export function newRelOf(root: string, rel: string): string | undefined {
  const newRel = renames.get(pageWriteKey(root, rel))?.newRel
  return newRel === undefined ? undefined : (newRelOf(root, newRel) ?? newRel)
}

export function formerRels(root: string): string[] {
  return [...renames.values()].filter((renamed) => renamed.root === root).map(({ rel }) => rel)
}
