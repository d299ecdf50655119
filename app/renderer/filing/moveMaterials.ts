// Files sources into topics, says what happened, and offers a way back.

import { toast } from 'sonner'
import { i18n } from '../i18n/index.ts'
import { shortened } from '../i18n/shortened.ts'
import { moveBooksToTopic, revertBooksTopics } from '../wiki/topics/bookTopics.ts'
import {
  createTopicFile,
  deleteFile,
  isValidTopicTitle,
  refreshWikiTreeAndIndex,
  titleRuleMessage,
} from '../wiki/topics/topicFiles.ts'
import { useTopicPinsStore } from '../wiki/topics/useTopicPinsStore.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'

const TITLE_LENGTH = 12

/** Without a target the sources end up in no topic. Answers false after a failure, which the reader has been told. */
export async function moveMaterials(
  root: string,
  bookIds: readonly string[],
  targetRel: string | null,
): Promise<boolean> {
  const { index } = useWikiIndexStore.getState()
  try {
    const changes = await moveBooksToTopic(root, bookIds, targetRel)
    if (changes.length === 0) return true
    const undo = () => revertBooksTopics(root, changes)
    if (targetRel === null) {
      toastWithUndo(i18n.t('materials:move.detached'), undo, i18n.t('materials:move.undoFailed'))
      return true
    }
    const title = shortened(index.byRel.get(targetRel)?.title ?? targetRel, TITLE_LENGTH)
    const hasLeftAnother = changes.some(({ rel, removed }) => rel !== targetRel && removed.length > 0)
    const text = hasLeftAnother
      ? i18n.t('materials:move.movedFrom', { title })
      : i18n.t('materials:move.moved', { title })
    toastWithUndo(text, undo, i18n.t('materials:move.undoFailed'))
    return true
  } catch (error) {
    toast.error(errorMessageOr(error, i18n.t('materials:move.failed')))
    return false
  }
}

/** A topic that has this title already takes the sources in. */
export async function createTopicAndMove(root: string, typed: string, bookIds: readonly string[]): Promise<boolean> {
  const title = typed.trim()
  if (!isValidTopicTitle(title)) {
    toast.error(titleRuleMessage())
    return false
  }
  const existing = useWikiIndexStore.getState().index.byType.question.find((topic) => topic.title === title)
  if (existing) return moveMaterials(root, bookIds, existing.rel)
  try {
    const rel = await createTopicFile(root, title, '未解答', bookIds)
    const changes = await moveBooksToTopic(root, bookIds, rel)
    await refreshWikiTreeAndIndex()
    toastWithUndo(
      i18n.t('materials:move.created', { title: shortened(title, TITLE_LENGTH) }),
      async () => {
        await deleteFile(root, rel)
        if (changes.length > 0) await revertBooksTopics(root, changes)
        useTopicPinsStore.getState().removeRel(root, rel)
        await refreshWikiTreeAndIndex()
      },
      i18n.t('materials:move.undoFailedManual'),
    )
    return true
  } catch (error) {
    toast.error(errorMessageOr(error, i18n.t('materials:move.createFailed')))
    return false
  }
}

export function errorMessageOr(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback
}

function toastWithUndo(text: string, undo: () => Promise<void>, failure: string): void {
  const onClick = () => undo().catch((error) => toast.error(errorMessageOr(error, failure)))
  toast.success(text, { action: { label: i18n.t('materials:move.undo'), onClick } })
}
