// Finishes a rename that a kill has cut off. Otherwise the page would be there twice, with some of its links and
// summaries under each name, and deleting either one would take those along.

import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { titleOfRel } from '../paths.ts'
import { useWikiStore } from '../useWikiStore.ts'
import { pageTypeOfRel } from '../wikiIndex.ts'
import { listTree } from '../wikiService.ts'
import { noteBegunRename, readBegunRename } from './begunRename.ts'

const NOTICE_MS = 20_000

/**
 * Finishes the rename at the application's start. Fails while the folder cannot be read; the next start then tries
 * again.
 */
export async function finishCutOffRename(): Promise<void> {
  const begun = await readBegunRename()
  if (!begun) return
  await useWikiStore.getState().loadRoot()
  if (begun.root !== useWikiStore.getState().root) return
  const { root, rel, newRel } = begun
  // Only the listing has a page's name as written: a disk that ignores capitals reads one file under both names.
  const rels = new Set((await listTree(root)).map(({ relPath }) => relPath))
  try {
    if (!rels.has(rel) || !rels.has(newRel)) return
    const rename =
      pageTypeOfRel(rel) === 'question'
        ? (await import('../topics/topicActions.ts')).renameTopicPage
        : (await import('./renamePage.ts')).renameOutput
    await rename(root, rel, titleOfRel(newRel))
  } catch (error) {
    console.warn('[wiki] could not finish a rename:', error)
    const titles = { from: titleOfRel(rel), to: titleOfRel(newRel) }
    toast.warning(i18n.t('topics:errors.renameCutOff', titles), { duration: NOTICE_MS })
  } finally {
    await noteBegunRename(null)
  }
}
