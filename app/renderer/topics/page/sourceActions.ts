// What the topic page does with sources: add, remove, move. Either the files of all topics concerned are changed or
// none, and the open page follows its file. Each action tells the user its outcome and never rejects.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import { bookTabRel } from '../../wiki/tabs/tabsState.ts'
import {
  moveBooksToTopic,
  revertBooksTopics,
  setBooksTopics,
  type TopicSourcesChange,
} from '../../wiki/topics/bookTopics.ts'
import { type MoveTarget, moveOutOfTopic } from './moveTargets.ts'
import { quotedSource, shortTopicName } from './noticeNames.ts'
import { closeTab, type TopicRef } from './shownTopic.ts'

/** Moves the sources to this topic, out of all others that list them. */
export async function addSources(topic: TopicRef, bookIds: readonly string[], message?: string): Promise<void> {
  // A failure is told here and turned into an empty list, which ends the action at the count below
  // without a second notice.
  const changes = await moveBooksToTopic(topic.root, bookIds, topic.rel).catch((error) => {
    toast.error(errorMessageOr(error, i18n.t('page:topic.moveOutFailed')))
    return []
  })
  // Counts what was added to this topic's own file. At 0 there is no success notice and no Undo.
  const count = changes.find(({ rel }) => rel === topic.rel)?.added.length ?? 0
  if (count === 0) return
  // A change in any other topic's file means that sources were taken out of it, which the notice
  // then mentions.
  const text = changes.some(({ rel }) => rel !== topic.rel) ? 'page:topic.booksAddedMoved' : 'page:topic.booksAdded'
  offerUndo(topic, changes, message ?? i18n.t(text, { count }))
}

/**
 * Adds one source by the same path as several, but with a notice that names it in place of a
 * count.
 */
export function addSource(topic: TopicRef, bookId: string): Promise<void> {
  const names = { item: quotedSource(bookId), topic: shortTopicName(topic.rel) }
  return addSources(topic, [bookId], i18n.t('page:topic.bookAddedTo', names))
}

export async function removeSource(topic: TopicRef, bookId: string): Promise<void> {
  try {
    // The empty list adds the source to no topic; the last one takes it out of this topic.
    const changes = await setBooksTopics(topic.root, [bookId], [], [topic.rel])
    // Closed only after the files have changed, so a failed removal leaves the source open.
    await closeTab(topic, bookTabRel(bookId))
    // The source was not listed here, so there is nothing to undo.
    if (changes.length === 0) return
    const names = { item: quotedSource(bookId), topic: shortTopicName(topic.rel) }
    offerUndo(topic, changes, i18n.t('page:topic.bookRemoved', names))
  } catch (error) {
    toast.error(errorMessageOr(error, i18n.t('page:topic.moveFailed')))
  }
}

/**
 * `moveOutOfTopic` finds or creates the target, shows the notice and reports errors. This part
 * only changes the files and supplies the way back.
 */
export function moveSource(topic: TopicRef, bookId: string, target: MoveTarget): Promise<void> {
  return moveOutOfTopic(topic, target, {
    item: quotedSource(bookId),
    // A rejected change leaves before the tab is closed, and the caller then takes back a topic it
    // has just created.
    async moveTo(targetRel) {
      const changes = await setBooksTopics(topic.root, [bookId], [targetRel], [topic.rel])
      await closeTab(topic, bookTabRel(bookId))
      // The Undo works from the recorded changes, so it covers both the target and the topic that
      // the source left.
      return () => revertBooksTopics(topic.root, changes)
    },
    failureText: i18n.t('page:topic.moveIntoTargetFailed'),
    undoFailureText: i18n.t('page:topic.undoFailed'),
  })
}

/**
 * Reverts the recorded changes of all topics together, so moved sources also return to the topics
 * they came from.
 */
function offerUndo({ root }: TopicRef, changes: readonly TopicSourcesChange[], message: string): void {
  showUndoNotice({
    message,
    undo: () => revertBooksTopics(root, changes),
    failureText: i18n.t('page:topic.undoFailed'),
  })
}
