// Files sources into topics, and takes them out again. Topic pages are still to come: until then the index lists none,
// and no screen has a topic to ask this for.

import { i18n } from '../../i18n/index.ts'

/** What one operation did to one topic page; handed back to undo it. */
export interface TopicSourcesChange {
  rel: string
  added: readonly string[]
  removed: readonly string[]
}

/** Takes the sources out of every other topic. Without a target they end up in none. */
export async function moveBooksToTopic(
  _root: string,
  _bookIds: readonly string[],
  _targetRel: string | null,
): Promise<TopicSourcesChange[]> {
  throw new Error(i18n.t('app:notYet.topics'))
}

export async function revertBooksTopics(_root: string, _changes: readonly TopicSourcesChange[]): Promise<void> {
  throw new Error(i18n.t('app:notYet.topics'))
}
