// The renaming of the topic that is shown, with the dialog that asks for its new title.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { useState } from 'react'
import { toast } from 'sonner'
import type { PageDocument } from '../../documents/page/usePageDocument.ts'
import { i18n } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { renameTopicPage } from '../../wiki/topics/topicActions.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'

const NOTICE_TITLE_LENGTH = 14

/** `dialog` is for `RenameTopicDialogHost`. The route and the stored tabs follow the new path by themselves. */
export function useTopicRename({ rel, flush }: PageDocument) {
  const [isOpen, setIsOpen] = useState(false)
  const title = titleOfRel(rel)

  async function onRename(newTitle: string): Promise<string | undefined> {
    const { root } = useWikiStore.getState()
    if (root !== null && newTitle !== title) {
      if (!(await flush())) return i18n.t('page:topic.saveFailedBeforeRename')
      try {
        await renameTopicPage(root, rel, newTitle)
      } catch (error) {
        return errorMessageOr(error, i18n.t('page:topic.renameTopicFailed'))
      }
      toast.success(i18n.t('page:topic.renamed', { title: shortened(newTitle, NOTICE_TITLE_LENGTH) }))
    }
    setIsOpen(false)
  }

  return { open: () => setIsOpen(true), dialog: { title: isOpen ? title : null, onOpenChange: setIsOpen, onRename } }
}
