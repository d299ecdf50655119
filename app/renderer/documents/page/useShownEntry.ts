// The index entry that a view goes by. The index may lose a page while the view must go on showing it: during a
// rename, while unsaved text is on the screen, and until a page that was written again has been indexed.

import { useState } from 'react'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'
import type { PageDocument } from './usePageDocument.ts'

export function useShownEntry(
  entry: WikiPageEntry | null | undefined,
  page: PageDocument,
  isRenaming = false,
): WikiPageEntry | null {
  const [last, setLast] = useState(entry ?? null)
  if (entry && entry !== last) setLast(entry)
  if (entry) return entry
  const isStillThere = last?.rel === page.rel && page.error === null && (page.unsaved || !page.isFileGone)
  return isRenaming || isStillThere ? last : null
}
