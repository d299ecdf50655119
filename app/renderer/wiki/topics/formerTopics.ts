// Remembers the titles of topics that a wiki folder has had, whether or not it has them now. An older release and the
// assistant's tools leave a library group of the same title behind each topic, which must not be taken for a group
// without one.

import { readStoredRecord, store } from '../../platform/pageStorage.ts'
import { titleOfRel } from '../paths.ts'

const FORMER_TOPICS_KEY = 'velto.formerTopics'

export function formerTopicTitles(root: string): string[] {
  const titles = readStoredRecord(FORMER_TOPICS_KEY)[root]
  return Array.isArray(titles) ? titles : []
}

export function noteFormerTopics(root: string, titles: readonly string[]): void {
  const noted = new Set(formerTopicTitles(root))
  if (titles.some((title) => !noted.has(title))) write(root, [...noted.union(new Set(titles))])
}

/** Forgets a topic whose creation the user has undone. */
export function forgetFormerTopic(root: string, rel: string): void {
  const titles = formerTopicTitles(root)
  const others = titles.filter((title) => title !== titleOfRel(rel))
  if (others.length < titles.length) write(root, others)
}

function write(root: string, titles: readonly string[]): void {
  store(FORMER_TOPICS_KEY, JSON.stringify({ ...readStoredRecord(FORMER_TOPICS_KEY), [root]: titles }))
}
