// The question before a page is left with text that is not in its file. A view that goes away without it loses
// nothing either (see `keptTexts.ts`), but the user should know.

import { i18n } from '../i18n/index.ts'
import { askBeforeClosing, leaveField } from '../platform/ending.ts'
import { confirmAction } from '../widgets/confirmAction.ts'
import { isKeptTextInMemoryOnly } from './keptTexts.ts'
import { saveReleasedPages } from './pageWriteHolds.ts'
import { useWikiStore } from './useWikiStore.ts'

/** Saves these pages before a tab is closed or a link in it is followed, and asks only when that fails. */
export async function canClosePages(rels: readonly string[]): Promise<boolean> {
  await leaveField()
  const { root } = useWikiStore.getState()
  return root === null || (await saveReleasedPages(root, rels)) || askToLeave()
}

/** Saves all pages before the user leaves the whole screen, and asks only when that fails. */
export async function canLeavePage(): Promise<boolean> {
  await leaveField()
  const isSaved = await saveReleasedPages()
  return (isSaved && !useWikiStore.getState().dirty) || askToLeave()
}

/**
 * Asks before the window closes over unsaved text. By then the ending has tried to save every page. Returns the
 * function that stops this.
 */
export function askBeforeClosingUnsaved(): () => void {
  return askBeforeClosing(() => !(useWikiStore.getState().dirty || isKeptTextInMemoryOnly()) || askToLeave())
}

export function askToLeave(): Promise<boolean> {
  return confirmAction(i18n.t('app:unsavedLeaveConfirm'))
}
