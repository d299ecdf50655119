// The step that every migration takes for a page: one mechanical change, which the page's review state follows, so that
// it shows neither as the assistant's edit nor as something to confirm.

import { commitChange } from '../changePage.ts'
import { rewritePage } from '../pages/pageRewrites.ts'
import { rewritePageState } from '../review/pageState.ts'

/** Returns whether the page changed. `transform` also runs on the review snapshot. */
export async function migratePage(
  root: string,
  rel: string,
  transform: (text: string) => string,
  { logPrefix, commit = true }: { logPrefix: string; commit?: boolean },
): Promise<boolean> {
  const change = await rewritePage(root, rel, transform, (texts) =>
    rewritePageState(root, rel, texts, transform).catch((error) =>
      console.warn(`${logPrefix} failed to sync fingerprint, skipped:`, rel, error),
    ),
  )
  if (commit) await commitChange(root, rel, change)
  return change.after !== change.before
}
