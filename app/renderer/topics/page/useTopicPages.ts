// Makes the summaries, concepts and entities of a topic and opens them in its shell, with Undo; renames its summaries.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { useRef } from 'react'
import { toast } from 'sonner'
import type { ShellActions } from '../../documents/shellProps.ts'
import { i18n } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import { createKnowledgePage, KNOWLEDGE_LABEL, type KnowledgeKind } from '../../wiki/pages/knowledgePages.ts'
import { withPagesHeld } from '../../wiki/pageWriteHolds.ts'
import { refreshWikiTreeAndIndex } from '../../wiki/refreshWiki.ts'
import { caseOnlyRenameMessage, renameOutput, validateKnowledgeName } from '../../wiki/rename/renamePage.ts'
import { createTopicOutput } from '../../wiki/topics/topicOutputs.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { deleteFile } from '../../wiki/wikiService.ts'

/**
 * Shortens knowledge names in the creation notice. The full name still goes into the page.
 */
const NOTICE_TITLE_LENGTH = 12

export type TopicPages = ReturnType<typeof useTopicPages>

/**
 * The actions read the wiki stores when they are called, not when the component renders, so they
 * see the current root and tree. The notices are kept in a ref, so they outlast renders and do not
 * cause any.
 */
export function useTopicPages(topicTitle: string) {
  /** The notices that still offer to delete a new summary, by its path. */
  const undoNotices = useRef(new Map<string, string | number>())

  // Creates a summary, opens it with the focus in its title and offers an Undo. Without an open
  // wiki it does nothing.
  async function onNewOutput(actions: ShellActions): Promise<void> {
    const { root, tree } = useWikiStore.getState()
    if (root === null) return
    try {
      // Paths from the index and from the file tree are both passed as taken, so a file that only
      // one of them lists is respected too.
      const takenRels = [...useWikiIndexStore.getState().index.byRel.keys(), ...tree.map(({ relPath }) => relPath)]
      const rel = await createTopicOutput(root, topicTitle, takenRels)
      // Refreshed before the page opens, so that the stores can already list it.
      await refreshWikiTreeAndIndex()
      actions.openPeek(rel, { focusTitle: true })
      // Remembered by path, because a rename has to close this notice.
      undoNotices.current.set(rel, offerUndo(i18n.t('page:topic.summaryCreated'), root, rel, actions))
    } catch (error) {
      toast.error(errorMessageOr(error, i18n.t('page:topic.createSummaryFailed')))
    }
  }

  // Works like `onNewOutput`, but the name is given, so the page opens for editing its text.
  // Errors are shown as a toast and do not reach the caller.
  async function onNewKnowledge(actions: ShellActions, kind: KnowledgeKind, name: string): Promise<void> {
    const { root } = useWikiStore.getState()
    if (root === null) return
    const label = KNOWLEDGE_LABEL[kind].toLowerCase()
    try {
      const rel = await createKnowledgePage(root, { kind, name, topicTitle })
      await refreshWikiTreeAndIndex()
      actions.openPeek(rel, { editing: true })
      const title = shortened(name, NOTICE_TITLE_LENGTH)
      // This notice is not remembered, since the rename below looks up summaries only.
      offerUndo(i18n.t('page:topic.knowledgeCreated', { kind: label, title }), root, rel, actions)
    } catch (error) {
      toast.error(errorMessageOr(error, i18n.t('page:topic.knowledgeCreateFailed', { kind: label })))
    }
  }

  /** Its tab follows the new path by itself. */
  async function onRenameOutput(rel: string, input: string, flush: () => Promise<boolean>): Promise<string | null> {
    const { root, tree } = useWikiStore.getState()
    if (root === null) return null
    // An unchanged name counts as success and returns the old path. The other verdicts except
    // "rename" show their reason and return null, before anything is saved or moved.
    const verdict = validateKnowledgeName({ index: useWikiIndexStore.getState().index, tree, rel, input })
    if (verdict.kind === 'same') return rel
    if (verdict.kind === 'case') toast.info(caseOnlyRenameMessage())
    if (verdict.kind === 'invalid') toast.error(verdict.message)
    if (verdict.kind === 'taken') toast.error(i18n.t('page:topic.pageNameTaken', { title: verdict.title }))
    if (verdict.kind !== 'rename') return null

    try {
      // Unsaved text must reach the file before its path changes. When saving fails, the error
      // goes to the catch below, and the file keeps its name.
      if (!(await flush())) throw new Error(i18n.t('page:topic.saveFailed'))
      const newRel = await renameOutput(root, rel, verdict.title)
      // The notice's Undo would delete by the old path, where the summary no longer is.
      const notice = undoNotices.current.get(rel)
      if (notice !== undefined) toast.dismiss(notice)
      return newRel
    } catch (error) {
      toast.error(i18n.t('page:topic.renameFailed', { error: errorMessageOr(error, i18n.t('page:topic.tryAgain')) }))
      return null
    }
  }

  return { onNewOutput, onNewKnowledge, onRenameOutput }
}

/**
 * Returns the notice's id, by which it can be dismissed later.
 */
function offerUndo(message: string, root: string, rel: string, actions: ShellActions): string | number {
  async function undo(): Promise<void> {
    // The tab is closed first. When it stays open, the Undo stops here and the file is kept.
    if (!(await actions.closeRel(rel))) return
    // Writes to the page are held during the deletion, so that a late save does not bring the file
    // back.
    await withPagesHeld(root, [rel], () => deleteFile(root, rel))
    await refreshWikiTreeAndIndex()
  }
  return showUndoNotice({ message, undo, failureText: i18n.t('page:topic.undoFailedManual') })
}
