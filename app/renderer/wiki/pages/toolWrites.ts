// Changes pages for the assistant's tools. Unlike the writes of pageWrites.ts these leave the review state alone, so
// they count as the assistant's, and show for review in a page that the user has edited.

import { changeOrCreatePage, commitChange, pageWriteKey } from '../changePage.ts'
import { isPageOpen, withPagesHeld } from '../pageWriteHolds.ts'

/** The last text that a tool wrote to each page that was open then. */
const toolTexts = new Map<string, string>()

/**
 * What is typed in the page is saved first, so `change` sees it; it gets null for a missing page. What the user types
 * until the view has the new text is merged into that. The change is committed.
 */
export async function changePageForTool(
  root: string,
  rel: string,
  change: (text: string | null) => string | null | Promise<string | null>,
): Promise<void> {
  function onWritten({ after }: { after: string }): void {
    if (isPageOpen(root, rel)) toolTexts.set(pageWriteKey(root, rel), after)
  }
  const result = await withPagesHeld(root, [rel], () =>
    changeOrCreatePage(root, rel, change, { commit: false, onWritten }),
  )
  await commitChange(root, rel, result)
}

export function wasWrittenByTool(root: string, rel: string, text: string): boolean {
  return toolTexts.get(pageWriteKey(root, rel)) === text
}
