// The wiki folder and its index as a tool needs them: a call may come before any screen has asked for either.

import { McpToolError, toolError } from '@quillmere/core/tools/toolError.ts'
import type { RemovedPart } from '@quillmere/core/wiki/folderProtocol.ts'
import { currentUiLanguage, i18n } from '../../i18n/index.ts'
import type { ChangeOptions } from '../../wiki/changePage.ts'
import { changePageForTool } from '../../wiki/pages/toolWrites.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { freshWikiIndex } from '../../wiki/refreshWiki.ts'
import { newRelOf } from '../../wiki/rename/newNames.ts'
import { renamesEnded } from '../../wiki/rename/renameTurns.ts'
import { topicRelOf } from '../../wiki/topics/topicFiles.ts'
import { isIndexYoungerThan, refreshWikiPageNow, useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { emptyWikiIndex, mayHoldPages, pageTypeOfRel, type WikiIndex } from '../../wiki/wikiIndex.ts'
import { listTree, readFileIfPresent } from '../../wiki/wikiService.ts'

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

/**
 * Runs `work` on pages that were looked up before. If it fails because one of them was renamed or deleted meanwhile,
 * the error says so, and what the model can do.
 */
export async function withFoundPages<T>(rels: readonly string[], work: (root: string) => Promise<T>): Promise<T> {
  const root = await requireWikiRoot()
  try {
    return await work(root)
  } catch (error) {
    await renamesEnded()
    for (const rel of rels) {
      // A page that exists and cannot be read has an error of its own.
      if ((await readFileIfPresent(root, rel).catch(() => '')) === null) throw pageGoneError(root, rel)
    }
    throw error
  }
}

/** Fails for a topic that was renamed since it was looked up: pages filed under its old name would be lost. */
export async function checkTopicName(root: string, title: string): Promise<void> {
  const rel = topicRelOf(title)
  if (newRelOf(root, rel) === undefined) return
  const { byType } = await loadWikiIndex(0)
  if (!byType.question.some((topic) => topic.title === title)) throw pageGoneError(root, rel)
}

function pageGoneError(root: string, rel: string): McpToolError {
  const [title, newRel] = [titleOfRel(rel), newRelOf(root, rel)]
  if (newRel !== undefined) {
    const newTitle = titleOfRel(newRel)
    return toolError(currentUiLanguage(), {
      zh: `「${title}」刚改名为「${newTitle}」，这一步没有执行。用新名字再试一次。`,
      en: `"${title}" has just been renamed to "${newTitle}", so this was not done. Try again with the new name.`,
    })
  }
  return toolError(currentUiLanguage(), {
    zh: `「${title}」（${rel}）已经不在了，刚被删除或移走，这一步没有执行。先用 browse_topics 的 list 看看现在有哪些页面。`,
    en: `"${title}" (${rel}) is no longer there: it has just been deleted or moved, so this was not done. See which pages there are with browse_topics list first.`,
  })
}

/** Changes a page that exists, and shows that in its views and in the index. */
export async function changeAndReindexPage(
  rel: string,
  removed: RemovedPart,
  change: (text: string) => string,
): Promise<void> {
  await withFoundPages([rel], async (root) => {
    await changePresentPage(root, rel, removed, change)
    await refreshWikiPageNow(root, rel)
  })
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
