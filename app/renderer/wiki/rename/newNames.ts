// The new paths of pages that were renamed since the start, for whoever looked a page up just before.

import { pageWriteKey } from '../changePage.ts'

const newRels = new Map<string, string>()

export function noteNewName(root: string, rel: string, newRel: string): void {
  newRels.delete(pageWriteKey(root, newRel))
  newRels.set(pageWriteKey(root, rel), newRel)
}

/** Returns the present path of a page that was renamed, maybe several times; undefined for any other. */
export function newRelOf(root: string, rel: string): string | undefined {
  const newRel = newRels.get(pageWriteKey(root, rel))
  return newRel === undefined ? undefined : (newRelOf(root, newRel) ?? newRel)
}
