// Keeps the to-do list on the chosen folder and fresh, and checks off a topic's to-dos when the topic is answered.

import { useEffect } from 'react'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { NOTICE_TITLE_LENGTH, shortened } from '../../i18n/shortened.ts'
import { onReturnToWindow } from '../../platform/windowFocus.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import { useWikiIndexStore } from '../useWikiIndexStore.ts'
import { useWikiStore } from '../useWikiStore.ts'
import type { TopicStatus, WikiIndex, WikiPageEntry } from '../wikiIndex.ts'
import { useTodoStore } from './useTodoStore.ts'

/**
 * This is the value as it stands in a topic page's `status` field, so it must not follow the
 * language of the interface.
 */
const ANSWERED: TopicStatus = '已回答'
const FOCUS_RELOAD_GAP_MS = 2000

/**
 * The statuses of one folder at one moment, by topic path. The root belongs to them because the
 * same path can exist in two folders.
 */
export interface TopicStatusBaseline {
  root: string
  statuses: ReadonlyMap<string, TopicStatus>
}

/** Keeps the list in step. Use this once, for the life of the window. */
export function useTodoTopicSync(): void {
  // Each of the three functions returns its own unsubscribe function, which React calls on
  // unmounting.
  useEffect(followRoot, [])
  useEffect(reloadOnFocus, [])
  useEffect(completeAnsweredTopics, [])
}

/**
 * Compares the topics' statuses with those of the baseline. `jumped` holds the topics that the baseline knew as not
 * answered: a new or renamed topic never counts.
 */
export function diffTopicStatuses(
  before: TopicStatusBaseline | null,
  root: string,
  index: WikiIndex,
): { baseline: TopicStatusBaseline; jumped: WikiPageEntry[] } {
  const topics = index.byType.question
  // A topic missing from the baseline is treated as answered before, so it cannot jump. The same
  // holds for every topic when there is no baseline or it belongs to another folder.
  const wasOpen = (rel: string) => before?.root === root && (before.statuses.get(rel) ?? ANSWERED) !== ANSWERED
  return {
    baseline: { root, statuses: new Map(topics.map(({ rel, status }) => [rel, status])) },
    jumped: topics.filter(({ rel, status }) => status === ANSWERED && wasOpen(rel)),
  }
}

/**
 * Catches its own errors, because `completeAnsweredTopics` drops the promise.
 */
export async function autoCompleteTopicTodos(root: string, topic: Pick<WikiPageEntry, 'rel' | 'title'>): Promise<void> {
  const todos = useTodoStore.getState()
  // `completeByTopic` changes the list of the store's current folder, so a topic of another folder
  // must not reach it.
  if (todos.root !== root) return
  try {
    const receipt = await todos.completeByTopic(topic.rel)
    if (!receipt) return
    showUndoNotice({
      message: i18n.t('workbench:todo.autoCompleted', { title: shortened(topic.title, NOTICE_TITLE_LENGTH.medium) }),
      // `restore` gives false when the list has changed since; the user is then told, and the
      // newer text stays.
      undo: async () => (await todos.restore(receipt)) || toast.error(i18n.t('workbench:todo.undoConflict')),
      failureText: i18n.t('workbench:todo.undoFailed'),
    })
  } catch (error) {
    console.warn('[todos] failed to auto-complete to-dos for topic:', topic.rel, error)
  }
}

function followRoot(): () => void {
  // Runs on every change of the wiki store, which is harmless: `setRoot` returns at once when the
  // root is the same.
  const follow = () => useTodoStore.getState().setRoot(useWikiStore.getState().root)
  follow()
  return useWikiStore.subscribe(follow)
}

function reloadOnFocus(): () => void {
  let lastAt = Number.NEGATIVE_INFINITY
  function reload(): void {
    // A skipped return does not move `lastAt`. With returns at 0, 1500 and 2500 ms, the first and
    // the third reload.
    if (Date.now() - lastAt < FOCUS_RELOAD_GAP_MS) return
    lastAt = Date.now()
    void useTodoStore.getState().reload()
  }
  return onReturnToWindow(reload)
}

function completeAnsweredTopics(): () => void {
  let baseline: TopicStatusBaseline | null = null
  function compare(): void {
    const { index, indexedRoot } = useWikiIndexStore.getState()
    // Without an indexed folder the baseline is dropped, so the next index is only recorded and
    // completes nothing.
    if (indexedRoot === null) {
      baseline = null
      return
    }
    const diff = diffTopicStatuses(baseline, indexedRoot, index)
    // Replaced before the to-dos are completed, so that the next comparison does not report the
    // same jump again.
    baseline = diff.baseline
    for (const topic of diff.jumped) void autoCompleteTopicTodos(indexedRoot, topic)
  }
  compare()
  return useWikiIndexStore.subscribe((now, before) => {
    // The index store also changes for other reasons; only a new index or folder is worth
    // comparing.
    if (now.index !== before.index || now.indexedRoot !== before.indexedRoot) compare()
  })
}
