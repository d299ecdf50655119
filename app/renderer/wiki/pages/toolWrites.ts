// Changes pages for the assistant's tools. Unlike the writes of pageWrites.ts these leave the review state alone, so
// they count as the assistant's, and show for review in a page that the user has edited.

import { type ChangeOptions, changeOrCreatePage, pageWriteKey } from '../changePage.ts'
import { useWikiStore } from '../useWikiStore.ts'

/** The last text that a tool wrote to each page. */
const toolTexts = new Map<string, string>()

/**
 * `change` gets the file's text, or null for a missing page. An open view merges its unsaved text into the new one.
 * A caller that is to see that text saves it first (`saveOpenPages`).
 */
export async function changePageForTool(
  root: string,
  rel: string,
  change: (text: string | null) => string | null | Promise<string | null>,
  { commit }: Pick<ChangeOptions, 'commit'> = {},
): Promise<void> {
  function onWritten({ after }: { after: string }): void {
    toolTexts.set(pageWriteKey(root, rel), after)
    useWikiStore.getState().noteExternalWrite(rel)
  }
  await changeOrCreatePage(root, rel, change, { commit, onWritten })
}

export function wasWrittenByTool(root: string, rel: string, text: string): boolean {
  return toolTexts.get(pageWriteKey(root, rel)) === text
}
