// Moves sources into topics and shows a notice with Undo.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { toast } from 'sonner'
import { i18n } from '../i18n/index.ts'
import { NOTICE_TITLE_LENGTH, shortened } from '../i18n/shortened.ts'
import { showUndoNotice } from '../widgets/undoNotice.ts'
import { titleOfRel } from '../wiki/paths.ts'
import { moveBooksToTopic, revertBooksTopics } from '../wiki/topics/bookTopics.ts'
import { createTopicPage } from '../wiki/topics/topicActions.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'

/** The texts of the notices. The table of sources and the dialog word them differently. */
export interface FilingWords {
  added(title: string): string
  movedFrom(title: string): string
  detached: string
  failed: string
  /** The notice of a move that changes nothing. If it is missing, no notice is shown. */
  unchanged?: string
}

/**
 * Moves the sources into the topic `targetRel`, or out of all topics when that is null. Returns false after a failure,
 * which the user has been told.
 */
export async function moveMaterials(
  root: string,
  bookIds: readonly string[],
  targetRel: string | null,
  words = tableWords(),
): Promise<boolean> {
  try {
    const changes = await moveBooksToTopic(root, bookIds, targetRel)
    if (changes.length === 0) {
      if (words.unchanged) toast(words.unchanged)
      return true
    }
    const hasLeftAnother = changes.some(({ rel, removed }) => rel !== targetRel && removed.length > 0)
    const filedIn = hasLeftAnother ? words.movedFrom : words.added
    showUndoNotice({
      message:
        targetRel === null ? words.detached : filedIn(shortened(titleOfRel(targetRel), NOTICE_TITLE_LENGTH.short)),
      undo: () => revertBooksTopics(root, changes),
      failureText: i18n.t('topics:undoFailed'),
    })
    return true
  } catch (error) {
    toast.error(errorMessageOr(error, words.failed))
    return false
  }
}

/** Moves the sources into the topic that has this title already, or else into a new one. */
export async function createTopicAndMove(root: string, typed: string, bookIds: readonly string[]): Promise<boolean> {
  const title = typed.trim()
  const existing = useWikiIndexStore.getState().index.byType.question.find((topic) => topic.title === title)
  if (existing) return moveMaterials(root, bookIds, existing.rel)
  const created = await createTopicPage(root, { title, status: '未解答', bookIds })
  if (created === null) return false
  showUndoNotice({
    message: i18n.t('materials:move.created', { title: shortened(title, NOTICE_TITLE_LENGTH.short) }),
    undo: created.undo,
    failureText: i18n.t('materials:move.undoFailedManual'),
  })
  return true
}

function tableWords(): FilingWords {
  return {
    added: (title) => i18n.t('materials:move.moved', { title }),
    movedFrom: (title) => i18n.t('materials:move.movedFrom', { title }),
    detached: i18n.t('materials:move.detached'),
    failed: i18n.t('materials:move.failed'),
  }
}
