// Pins and unpins a topic where the user sees it, with a way back.

import { i18n } from '../../i18n/index.ts'
import { NOTICE_TITLE_LENGTH, shortened } from '../../i18n/shortened.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import type { WikiIndex } from '../wikiIndex.ts'
import { type TopicPins, useTopicPinsStore } from './useTopicPinsStore.ts'

/** The kind of drag data that topic cards carry and the sidebar pins: the path of the topic's page. */
export const TOPIC_DRAG_MIME = 'application/x-velto-topic'

/** Returns the pins whose topics still exist. The others stay stored, in case the page comes back. */
export function pinnedTopicRels(pins: TopicPins, root: string | null, index: WikiIndex): string[] {
  return (root === null ? [] : (pins[root] ?? [])).filter((rel) => index.byRel.get(rel)?.type === 'question')
}

/** Pins a topic. Without a position a new pin goes to the end, and an old one stays where it is. */
export function pinTopic(root: string, rel: string, title: string, position?: number): void {
  const { pins, topicsOpen, pinnedOpen, setTopicsOpen, setPinnedOpen, pin, move } = useTopicPinsStore.getState()
  if (!topicsOpen) setTopicsOpen(true)
  if (!pinnedOpen) setPinnedOpen(true)
  const before = pins[root] ?? []
  pin(root, rel)
  if (position !== undefined) move(root, rel, position)
  if (before.includes(rel)) return
  toastWithUndo(i18n.t('page:pins.pinned', { title: shortened(title, NOTICE_TITLE_LENGTH.medium) }), root, before)
}

export function unpinTopic(root: string, rel: string): void {
  const { pins, unpin } = useTopicPinsStore.getState()
  const before = pins[root] ?? []
  if (!before.includes(rel)) return
  unpin(root, rel)
  toastWithUndo(i18n.t('page:pins.unpinned'), root, before)
}

export function toggleTopicPin(root: string, rel: string, title: string): void {
  if (useTopicPinsStore.getState().pins[root]?.includes(rel)) unpinTopic(root, rel)
  else pinTopic(root, rel, title)
}

function toastWithUndo(text: string, root: string, before: readonly string[]): void {
  showUndoNotice({ message: text, undo: () => useTopicPinsStore.getState().setRels(root, before) })
}
