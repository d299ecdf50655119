// The titles of the topics that the user has renamed or deleted, for each wiki folder. A topic that the assistant made
// leaves a library group of its title behind, which must not be taken for a group of an older library.

import { readStoredRecord, store } from '../../platform/pageStorage.ts'
import { titleOfRel } from '../paths.ts'

const FORMER_TOPICS_KEY = 'velto.formerTopics'

export function formerTopicTitles(root: string): string[] {
  const titles = readStoredRecord(FORMER_TOPICS_KEY)[root]
  return Array.isArray(titles) ? titles : []
}

export function noteFormerTopic(root: string, rel: string): void {
  const titles = [...new Set([...formerTopicTitles(root), titleOfRel(rel)])]
  store(FORMER_TOPICS_KEY, JSON.stringify({ ...readStoredRecord(FORMER_TOPICS_KEY), [root]: titles }))
}
