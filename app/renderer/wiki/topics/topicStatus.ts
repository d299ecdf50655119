// The labels and the order in which the interface shows the status of topics.

import { i18n } from '../../i18n/index.ts'
import type { TopicStatus, WikiIndex, WikiPageEntry } from '../wikiIndex.ts'

/** The order of menus, radio groups and the bands of folders. */
export const TOPIC_STATUS_ORDER: readonly TopicStatus[] = ['部分回答', '未解答', '已回答']

/** The labels are looked up at each use, so that they follow the language. */
export const TOPIC_STATUS_LABELS: Readonly<Record<TopicStatus, string>> = {
  get 未解答() {
    return i18n.t('page:status.open')
  },
  get 部分回答() {
    return i18n.t('page:status.partial')
  },
  get 已回答() {
    return i18n.t('page:status.answered')
  },
}

export const TOPIC_STATUS_DOT_CLASSES: Readonly<Record<TopicStatus, string>> = {
  未解答: 'bg-warn',
  部分回答: 'bg-type-epub',
  已回答: 'bg-ok',
}

export const TOPIC_STATUS_BAND_CLASSES: Readonly<Record<TopicStatus, string>> = {
  未解答: 'bg-warn/10',
  部分回答: 'bg-type-epub/10',
  已回答: 'bg-ok/10',
}

/** Returns the topics whose title holds what was typed, in groups by status. Empty groups are left out. */
export function findTopicsByStatus(
  index: WikiIndex,
  typed: string,
): Array<{ status: TopicStatus; topics: WikiPageEntry[] }> {
  const query = typed.trim().toLowerCase()
  const found = index.byType.question.filter(({ title }) => title.toLowerCase().includes(query))
  const groups = TOPIC_STATUS_ORDER.map((status) => ({
    status,
    topics: found.filter((topic) => topic.status === status),
  }))
  return groups.filter(({ topics }) => topics.length > 0)
}
