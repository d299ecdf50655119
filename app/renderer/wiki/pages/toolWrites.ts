// Changes and deletes pages for the assistant's tools. Unlike the writes of pageWrites.ts these leave the review state
// alone, so they count as the assistant's, and show for review in a page that the user has edited. Nobody is asked
// first, so every one of them says what it removes, and the history must hold that before it goes.

import { DIGEST_DIR } from '@quillmere/core/tools/briefing/digest.ts'
import { type McpToolError, toolError } from '@quillmere/core/tools/toolError.ts'
import type { RemovedPart } from '@quillmere/core/wiki/folderProtocol.ts'
import { currentUiLanguage } from '../../i18n/index.ts'
import { type ChangeOptions, changeOrCreatePage, pageWriteKey } from '../changePage.ts'
import { titleOfRel } from '../paths.ts'
import { renamesEnded } from '../rename/renameTurns.ts'
import { markDeletedByTool } from '../review/pageState.ts'
import { useWikiStore } from '../useWikiStore.ts'
import { keepInHistory } from '../wikiService.ts'
import { deletePage } from './pageWrites.ts'
import { hasTypedSinceRead, notePageRead, noteUserSave, withTypedWords } from './typedWords.ts'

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
  let wanted: string | null = null
  async function changeKept(before: string | null): Promise<string | null> {
    wanted = change(before)
    if (before === null || wanted === null || wanted === before) return wanted
    // A briefing is written anew with other news, whatever stood there.
    const isMerged = removed === 'all' && !rel.startsWith(`${DIGEST_DIR}/`)
    const merged = isMerged ? await withTypedWords(root, rel, before, wanted) : wanted
    // Where the user's words have prevailed everywhere, the tool must not report that it has changed the page.
    if (merged === null || merged === before) throw unreadPage(titleOfRel(rel))
    // The write that follows succeeds only if the page still holds `before`, so those are the words in the history.
    await keepInHistory(root, [rel], removed)
    return merged
  }
  function onWritten({ after }: { after: string }): void {
    toolTexts.set(pageWriteKey(root, rel), after)
    // The assistant knows the page as it wanted it, without the words that were merged in.
    if (removed === 'all') notePageRead(rel)
    if (wanted !== null && wanted !== after) noteUserSave(root, rel, { before: wanted, after })
    useWikiStore.getState().noteExternalWrite(rel)
  }
  // The page may have been looked up just before. Its old file must not be written while it is on its way to another.
  await renamesEnded()
  await changeOrCreatePage(root, rel, changeKept, { commit, onWritten })
}

/**
 * Deletes a page that may be open. Refuses if the user has typed there since the assistant read it: the assistant may
 * have put the page's words into another one, without these.
 */
export async function deletePageForTool(root: string, rel: string): Promise<void> {
  await renamesEnded()
  await deletePage(root, rel, async () => {
    if (hasTypedSinceRead(root, rel)) throw unreadPage(titleOfRel(rel))
    await keepInHistory(root, [rel], 'all')
  })
  await markDeletedByTool(root, rel).catch(() => {})
  notePageRead(rel)
}

export function wasWrittenByTool(root: string, rel: string, text: string): boolean {
  return toolTexts.get(pageWriteKey(root, rel)) === text
}

function unreadPage(title: string): McpToolError {
  const read = `browse_topics(action="read", title="${title}")`
  return toolError(currentUiLanguage(), {
    zh: `用户在「${title}」里写了新内容，你还没有读到，整页重写会丢掉用户写的字。本次没有改任何东西。先用 ${read} 重新读一遍，一直读到末尾，在用户的这一版上改好再试。`,
    en: `The user has written in "${title}", and you have not read that version: rewriting the whole page would lose what they wrote. Nothing was changed. Read it again with ${read}, to its end, make your change in the user's version and retry.`,
  })
}
