// A page can be deleted while it has unsaved text. It cannot be opened any more then, so the next start offers the text.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { toast } from 'sonner'
import { i18n } from '../i18n/index.ts'
import { NOTICE_TITLE_LENGTH, shortened } from '../i18n/shortened.ts'
import { forgetFoundText, type KeptText, keptTextsIn } from './keptTexts.ts'
import { createPage } from './pages/pageWrites.ts'
import { titleOfRel } from './paths.ts'
import { refreshWikiTreeAndIndex } from './refreshWiki.ts'
import { useWikiStore } from './useWikiStore.ts'
import { ensureFolderOf, listTree } from './wikiService.ts'

/** Offers to make these pages again. Fails while the folder cannot be read; the next start then tries again. */
export async function offerTextsOfDeletedPages(): Promise<void> {
  if (!useWikiStore.getState().isRootKnown) await useWikiStore.getState().loadRoot()
  const { root } = useWikiStore.getState()
  const texts = root === null ? [] : await keptTextsIn(root)
  if (root === null || texts.length === 0) return
  const entries = await listTree(root)
  // A page in a folder that cannot be read now is not gone.
  const mayExist = (rel: string) =>
    entries.some(({ relPath, failure }) => relPath === rel || (failure && rel.startsWith(`${relPath}/`)))
  for (const kept of texts) if (!mayExist(kept.rel)) offer(kept)
}

function offer(kept: KeptText): void {
  const { root, rel, text } = kept
  async function restore(): Promise<void> {
    try {
      await ensureFolderOf(root, rel)
      await createPage(root, rel, { content: text })
      await forgetFoundText(kept)
    } catch (error) {
      toast.error(errorMessageOr(error, i18n.t('editor:common.saveFailed')))
      offer(kept)
    }
    await refreshWikiTreeAndIndex()
  }
  toast.warning(shortened(titleOfRel(rel), NOTICE_TITLE_LENGTH.long), {
    description: i18n.t('page:deletedPage.notice'),
    duration: Infinity,
    // At the top it would cover what the open page says about its own unsaved text.
    position: 'bottom-center',
    action: { label: i18n.t('page:deletedPage.restore'), onClick: restore },
    cancel: { label: i18n.t('page:deletedPage.discard'), onClick: () => forgetFoundText(kept) },
  })
}
