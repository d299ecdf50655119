// Files sources into topics, says what happened, and offers a way back.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { toast } from 'sonner'
import { i18n } from '../i18n/index.ts'
import { shortened } from '../i18n/shortened.ts'
import { showUndoNotice } from '../widgets/undoNotice.ts'
import { moveBooksToTopic, revertBooksTopics } from '../wiki/topics/bookTopics.ts'
import { createTopicPage } from '../wiki/topics/topicActions.ts'
import { isValidTopicTitle, titleRuleMessage } from '../wiki/topics/topicFiles.ts'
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
      showUndoNotice({
        message: i18n.t('materials:move.detached'),
        undo,
        failureText: i18n.t('materials:move.undoFailed'),
      })
      return true
    }
    const title = shortened(index.byRel.get(targetRel)?.title ?? targetRel, TITLE_LENGTH)
    const hasLeftAnother = changes.some(({ rel, removed }) => rel !== targetRel && removed.length > 0)
    const text = hasLeftAnother
      ? i18n.t('materials:move.movedFrom', { title })
      : i18n.t('materials:move.moved', { title })
    showUndoNotice({ message: text, undo, failureText: i18n.t('materials:move.undoFailed') })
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
  const created = await createTopicPage(root, { title, status: '未解答', bookIds })
  if (created === null) return false
  showUndoNotice({
    message: i18n.t('materials:move.created', { title: shortened(title, TITLE_LENGTH) }),
    undo: created.undo,
    failureText: i18n.t('materials:move.undoFailedManual'),
  })
  return true
}
