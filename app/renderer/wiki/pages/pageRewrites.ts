// A rewrite is a mechanical change that fits any text of its page, such as the links after a rename. So it never
// conflicts with typing: an open view applies it to what the user has typed meanwhile.

import { changePage, type PageChange, pageWriteKey } from '../changePage.ts'
import { isPageOpen, withPagesHeld } from '../pageWriteHolds.ts'

export type Transform = (text: string) => string

interface Rewrite extends PageChange {
  transform: Transform
}

/** The last rewrite of each page that was open then. */
const rewrites = new Map<string, Rewrite>()

/** Rewrites the page, and commits nothing. `record` follows a write, and is the place for the page's review state. */
export function rewritePage(
  root: string,
  rel: string,
  transform: Transform,
  record: (change: PageChange) => Promise<void>,
): Promise<PageChange> {
  function onWritten(change: PageChange): Promise<void> {
    if (isPageOpen(root, rel)) noteRewrite(root, rel, { ...change, transform })
    return record(change)
  }
  return withPagesHeld(root, [rel], () => changePage(root, rel, transform, { commit: false, onWritten }))
}

export function noteRewrite(root: string, rel: string, rewrite: Rewrite): void {
  rewrites.set(pageWriteKey(root, rel), rewrite)
}

/** Returns the rewrite that alone has made `after` out of `before`, or null if there is none. */
export function rewriteBetween(root: string, rel: string, before: string | null, after: string): Transform | null {
  const rewrite = rewrites.get(pageWriteKey(root, rel))
  return rewrite?.before === before && rewrite.after === after ? rewrite.transform : null
}
