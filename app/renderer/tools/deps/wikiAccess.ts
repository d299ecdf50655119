// The wiki folder and its index as a tool needs them: a call may come before any screen has asked for either.

import { McpToolError } from '@quillmere/core/tools/toolError.ts'
import type { RemovedPart } from '@quillmere/core/wiki/folderProtocol.ts'
import { currentUiLanguage, i18n } from '../../i18n/index.ts'
import type { ChangeOptions } from '../../wiki/changePage.ts'
import { changePageForTool } from '../../wiki/pages/toolWrites.ts'
import { freshWikiIndex } from '../../wiki/refreshWiki.ts'
import { renamesEnded } from '../../wiki/rename/renameTurns.ts'
import { isIndexYoungerThan, refreshWikiPageNow, useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { emptyWikiIndex, mayHoldPages, pageTypeOfRel, type WikiIndex } from '../../wiki/wikiIndex.ts'
import { listTree } from '../../wiki/wikiService.ts'

/** An outside client never gives the window the focus, at which the screens read the folder again. */
const INDEX_AGE_MAX_MS = 2000

export async function requireWikiRoot(): Promise<string> {
  const root = await chosenRoot()
  if (root === null) throw new McpToolError('还没有设置知识库目录，请用户先在 app 里选一个 wiki 根目录。')
  return root
}

/**
 * Returns the index with all that other programs wrote until `ageMs` ago; with 0, until now. It is empty without a
 * folder. A folder that cannot be read fails, so that no tool takes it for an empty one.
 */
export async function loadWikiIndex(ageMs = INDEX_AGE_MAX_MS): Promise<WikiIndex> {
  const root = await chosenRoot()
  if (root === null) return emptyWikiIndex()
  await scansEnded()
  const { index, error } = useWikiIndexStore.getState()
  const current = error === null && isIndexYoungerThan(ageMs) ? index : await freshWikiIndex(root)
  if (current.readFailures.some((rel) => pageTypeOfRel(rel) === null)) await failForUnlistedFolder(root)
  return current
}

async function failForUnlistedFolder(root: string): Promise<void> {
  const unlisted = (await listTree(root)).find(({ relPath, failure }) => failure && mayHoldPages(relPath))
  if (unlisted?.failure) throw new Error(unlisted.failure[currentUiLanguage()])
}

/** Changes a page that exists, and shows that in its views and in the index. */
export async function changeAndReindexPage(
  rel: string,
  removed: RemovedPart,
  change: (text: string) => string,
): Promise<void> {
  const root = await requireWikiRoot()
  await changePresentPage(root, rel, removed, change)
  await refreshWikiPageNow(root, rel)
}

/** Changes a page, and fails if it is missing. The caller must refresh the index. */
export function changePresentPage(
  root: string,
  rel: string,
  removed: RemovedPart,
  change: (text: string) => string,
  options?: Pick<ChangeOptions, 'commit'>,
): Promise<void> {
  function changeIfPresent(text: string | null): string {
    if (text === null) throw new Error(`${i18n.t('editor:common.readFailed')}: ${rel}`)
    return change(text)
  }
  return changePageForTool(root, rel, removed, changeIfPresent, options)
}

async function chosenRoot(): Promise<string | null> {
  // While a rename runs, the index may still lead to the old file.
  await renamesEnded()
  if (!useWikiStore.getState().isRootKnown) await useWikiStore.getState().loadRoot()
  return useWikiStore.getState().root
}

function scansEnded(): Promise<void> {
  return new Promise((resolve) => {
    if (!useWikiIndexStore.getState().loading) return resolve()
    const stop = useWikiIndexStore.subscribe(({ loading }) => {
      if (loading) return
      stop()
      resolve()
    })
  })
}
