// Creates, changes and deletes pages on the user's behalf, and records that in the page's review state. A failure to
// record never fails the write: the page is on the disk, and the next scan puts its state right.

import { type ChangeOptions, changePage, commitChange, inPageQueue, type PageChange } from '../changePage.ts'
import { withPagesHeld } from '../pageWriteHolds.ts'
import { forgetDeletedPage, markUserEdited, markUserRewrite } from '../review/pageState.ts'
import { commitWiki, createFile, deleteFile, readFile } from '../wikiService.ts'

/** The number of names that are tried for a new page. */
const FREE_NAME_ATTEMPTS = 6

/** The author of a new page. "none" leaves the page to the next scan, which takes it for the assistant's. */
export type NewPageAttribution = 'user' | 'none'

export interface NewPage {
  content: string
  attribution?: NewPageAttribution | undefined
}

/** Creates a page. Fails when it exists. */
export function createPage(root: string, rel: string, { content, attribution }: NewPage): Promise<void> {
  // Writing and recording share one turn of the page's queue: a scan in between would take the page for the
  // assistant's.
  return inPageQueue(root, rel, async () => {
    await createFile(root, rel, content)
    await forgetDeletedPage(root, rel).catch(() => {})
    if (attribution !== 'none') await markUserEdited(root, rel, content).catch(() => {})
  })
}

/**
 * Creates a page and returns its path. The caller's list of taken names may be out of date, so a failed creation is
 * tried again under another path: `freeRel` gets the paths that have failed so far.
 */
export async function createPageUnderFreeName(
  root: string,
  freeRel: (failedRels: readonly string[]) => string,
  page: NewPage & { failureMessage: string },
): Promise<string> {
  const failedRels: string[] = []
  for (;;) {
    const rel = freeRel(failedRels)
    try {
      await createPage(root, rel, page)
      return rel
    } catch (error) {
      failedRels.push(rel)
      if (failedRels.length === FREE_NAME_ATTEMPTS)
        throw error instanceof Error ? error : new Error(page.failureMessage)
    }
  }
}

/**
 * Does what `changePage` does for a page that may be open: what is typed there is saved first, and the view shows the
 * result. Changes that wait for review stay pending, so `change` should touch only what a review ignores, such as the
 * header.
 */
export async function changePageForUser(
  root: string,
  rel: string,
  change: (text: string) => string,
  { commit = true }: Pick<ChangeOptions, 'commit'> = {},
): Promise<PageChange> {
  const onWritten = (texts: PageChange) => markUserRewrite(root, rel, texts).catch(() => {})
  const result = await withPagesHeld(root, [rel], () => changePage(root, rel, change, { commit: false, onWritten }))
  // The commit comes after the hold, which is kept short: words that the user types before the view has the new text
  // conflict with it.
  if (commit) await commitChange(root, rel, result)
  return result
}

/** Deletes a page that may be open. Returns the text that it had, with all that was typed there. */
export function deletePageForUser(root: string, rel: string): Promise<string> {
  return deletePage(root, rel, () => commitWiki(root))
}

/**
 * Deletes a page. `keepText` puts its last words into the history, which may soon be all that holds them: saves are
 * committed late. The page stays if it fails.
 */
export function deletePage(root: string, rel: string, keepText: () => Promise<void>): Promise<string> {
  return withPagesHeld(root, [rel], () =>
    inPageQueue(root, rel, async () => {
      const text = await readFile(root, rel)
      await keepText()
      await deleteFile(root, rel, { base: text })
      return text
    }),
  )
}
