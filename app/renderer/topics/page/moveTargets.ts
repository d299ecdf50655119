// The common part of moving a source and moving a page to another topic: creating the topic if needed, the notice, and
// its Undo.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import { freshWikiIndex } from '../../wiki/refreshWiki.ts'
import { type CreatedTopic, createTopicPage } from '../../wiki/topics/topicActions.ts'
import { exclusiveTopicOutputs } from '../../wiki/topics/topicRelations.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { shortTopicName } from './noticeNames.ts'
import type { TopicRef } from './shownTopic.ts'

/** When a topic has the title `newTitle` already, that topic is the target and nothing is created. */
export type MoveTarget = { rel: string } | { newTitle: string }

interface Move {
  /** The name of the moved thing for the notice. */
  item: string
  /** Returns the function that moves it back. When it rejects, nothing was changed. */
  moveTo(targetRel: string): Promise<() => Promise<void>>
  failureText: string
  undoFailureText: string
}

export async function moveOutOfTopic(topic: TopicRef, target: MoveTarget, move: Move): Promise<void> {
  const { root } = topic
  const found = await findOrCreate(root, target)
  if (found === null || found.rel === topic.rel) return
  const { rel } = found
  const discardTarget = async () => 'undo' in found && (await isUnused(root, rel)) && found.undo()

  try {
    const moveBack = await move.moveTo(rel)
    const names = { item: move.item, topic: shortTopicName(rel) }
    showUndoNotice({
      message: 'undo' in found ? i18n.t('page:topic.movedToNewTopic', names) : i18n.t('page:topic.movedTo', names),
      undo: () => moveBack().then(discardTarget),
      failureText: move.undoFailureText,
    })
  } catch (error) {
    toast.error(errorMessageOr(error, move.failureText))
    await discardTarget().catch((failure) => console.warn('[wiki] could not take back the new topic:', rel, failure))
  }
}

/** Returns null after a failure, which the user has been told. */
async function findOrCreate(root: string, target: MoveTarget): Promise<{ rel: string } | CreatedTopic | null> {
  if ('rel' in target) return target
  const title = target.newTitle.trim()
  const existing = useWikiIndexStore.getState().index.byType.question.find((topic) => topic.title === title)
  return existing ?? createTopicPage(root, { title, status: '未解答' })
}

/** Returns false once the new topic holds a source or a summary. It then stays after an Undo. */
async function isUnused(root: string, rel: string): Promise<boolean> {
  const index = await freshWikiIndex(root)
  return index.byRel.get(rel)?.bookIds.length === 0 && exclusiveTopicOutputs(index, rel).length === 0
}
