// Changes and deletes pages for the assistant's tools. Unlike the writes of pageWrites.ts these leave the review state
// alone, so they count as the assistant's, and show for review in a page that the user has edited. Nobody is asked
// first, so every one of them says what it removes, and the history must hold that before it goes.

import type { RemovedPart } from '@quillmere/core/wiki/folderProtocol.ts'
import { type ChangeOptions, changeOrCreatePage, pageWriteKey } from '../changePage.ts'
import { renamesEnded } from '../rename/renameTurns.ts'
import { useWikiStore } from '../useWikiStore.ts'
import { keepInHistory } from '../wikiService.ts'
import { deletePage } from './pageWrites.ts'

/** The last text that a tool wrote to each page. */
const toolTexts = new Map<string, string>()

/**
 * Changes a page. `change` gets the file's text, or null for a missing page. An open view merges its unsaved text into
 * the new one. A caller that is to see that text saves it first (`saveOpenPages`).
 */
export async function changePageForTool(
  root: string,
  rel: string,
  removed: RemovedPart,
  change: (text: string | null) => string | null,
  { commit }: Pick<ChangeOptions, 'commit'> = {},
): Promise<void> {
  async function changeKept(before: string | null): Promise<string | null> {
    const after = change(before)
    // The write that follows succeeds only if the page still holds `before`, so those are the words in the history.
    if (before !== null && after !== before) await keepInHistory(root, [rel], removed)
    return after
  }
  function onWritten({ after }: { after: string }): void {
    toolTexts.set(pageWriteKey(root, rel), after)
    useWikiStore.getState().noteExternalWrite(rel)
  }
  // The page may have been looked up just before. Its old file must not be written while it is on its way to another.
  await renamesEnded()
  await changeOrCreatePage(root, rel, changeKept, { commit, onWritten })
}

/** Deletes a page that may be open. */
export async function deletePageForTool(root: string, rel: string): Promise<void> {
  await renamesEnded()
  await deletePage(root, rel, () => keepInHistory(root, [rel], 'all'))
}

export function wasWrittenByTool(root: string, rel: string, text: string): boolean {
  return toolTexts.get(pageWriteKey(root, rel)) === text
}
