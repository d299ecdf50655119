// Makes the summaries, concepts and entities of a topic, opens them in its shell, and offers to take that back.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { useRef } from 'react'
import { toast } from 'sonner'
import type { ShellActions } from '../../documents/shellProps.ts'
import { i18n } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import { createKnowledgePage, KNOWLEDGE_LABEL, type KnowledgeKind } from '../../wiki/pages/knowledgePages.ts'
import { withPagesHeld } from '../../wiki/pageWriteHolds.ts'
import { createTopicOutput } from '../../wiki/topics/topicOutputs.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { deleteFile } from '../../wiki/wikiService.ts'

const NOTICE_TITLE_LENGTH = 12

export type TopicPages = ReturnType<typeof useTopicPages>

export function useTopicPages(topicTitle: string) {
  /** The notices that still offer to delete a new summary, by its path. */
  const undoNotices = useRef(new Map<string, string | number>())

  async function onNewOutput(actions: ShellActions): Promise<void> {
    const { root, tree } = useWikiStore.getState()
    if (root === null) return
    try {
      const takenRels = [...useWikiIndexStore.getState().index.byRel.keys(), ...tree.map(({ relPath }) => relPath)]
      const rel = await createTopicOutput(root, topicTitle, takenRels)
      await refreshWiki()
      actions.openPeek(rel, { focusTitle: true })
      undoNotices.current.set(rel, offerUndo(i18n.t('page:topic.summaryCreated'), root, rel, actions))
    } catch (error) {
      toast.error(errorMessageOr(error, i18n.t('page:topic.createSummaryFailed')))
    }
  }

  async function onNewKnowledge(actions: ShellActions, kind: KnowledgeKind, name: string): Promise<void> {
    const { root } = useWikiStore.getState()
    if (root === null) return
    const label = KNOWLEDGE_LABEL[kind].toLowerCase()
    try {
      const rel = await createKnowledgePage(root, { kind, name, topicTitle })
      await refreshWiki()
      actions.openPeek(rel, { editing: true })
      const title = shortened(name, NOTICE_TITLE_LENGTH)
      offerUndo(i18n.t('page:topic.knowledgeCreated', { kind: label, title }), root, rel, actions)
    } catch (error) {
      toast.error(errorMessageOr(error, i18n.t('page:topic.knowledgeCreateFailed', { kind: label })))
    }
  }

  return { onNewOutput, onNewKnowledge }
}

function offerUndo(message: string, root: string, rel: string, actions: ShellActions): string | number {
  async function undo(): Promise<void> {
    if (!(await actions.closeRel(rel))) return
    await withPagesHeld(root, [rel], () => deleteFile(root, rel))
    await refreshWiki()
  }
  return showUndoNotice({ message, undo, failureText: i18n.t('page:topic.undoFailedManual') })
}

async function refreshWiki(): Promise<void> {
  await useWikiStore.getState().refreshTree()
  await useWikiIndexStore.getState().refresh()
}
