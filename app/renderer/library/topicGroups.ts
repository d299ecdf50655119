// The older topics table, which grouped sources before there were topic pages. The assistant's tools still make a row
// for each topic page that they create.

import { listTopicsFromDb } from '@quillmere/core/tools/libraryQueries.ts'
import type { TopicRow } from '@quillmere/core/tools/records.ts'
import { execute, select } from '../db/query.ts'
import { i18n } from '../i18n/index.ts'
import { invoke, isDesktop } from '../platform/index.ts'
import type { Book } from './book.ts'

/** Begins the ids of the rows that were made for a topic page, which tells them from an older library's groups. */
const PAGE_ROW_PREFIX = 'topic-page:'

export function isRowOfTopicPage({ id }: Pick<TopicRow, 'id'>): boolean {
  return id.startsWith(PAGE_ROW_PREFIX)
}

/** Returns the rows, newest first. */
export function getAllTopics(): Promise<TopicRow[]> {
  return listTopicsFromDb({ select })
}

/** Makes the row for a topic page of this name. */
export async function createTopic(name: string): Promise<TopicRow> {
  const topic: TopicRow = { id: PAGE_ROW_PREFIX + crypto.randomUUID(), name: await freeName(name), source: 'user' }
  await execute('INSERT INTO topics (id, name, source, created_at, updated_at) VALUES (?1, ?2, ?3, ?4, ?4)', [
    topic.id,
    topic.name,
    topic.source,
    Date.now(),
  ])
  return topic
}

/** Renames the topic, whose `source` becomes "user". */
export async function renameTopic(topicId: string, name: string): Promise<void> {
  await execute("UPDATE topics SET name = ?, source = 'user', updated_at = ? WHERE id = ?", [
    await freeName(name, topicId),
    Date.now(),
    topicId,
  ])
}

/** Deletes the topic. Its sources stay in the library. */
export async function deleteTopic(topicId: string): Promise<void> {
  if (isDesktop()) await invoke('delete_topic_with_degrade', { topicId })
}

/** A `topicId` of null takes the source out of its topic. */
export async function moveBookToTopic(
  bookId: string,
  topicId: string | null,
  source: Book['topicSource'] = 'user',
): Promise<void> {
  if (isDesktop()) await invoke('move_book_to_topic', { input: { bookId, topicId, source } })
}

/** Returns the trimmed name. Fails when it is empty or belongs to another topic. */
async function freeName(name: string, ownId = ''): Promise<string> {
  const trimmed = name.trim()
  if (!trimmed) throw new Error(i18n.t('import:topic.nameEmpty'))
  const [taken] = await select('SELECT 1 FROM topics WHERE name = ? COLLATE NOCASE AND id <> ? LIMIT 1', [
    trimmed,
    ownId,
  ])
  if (taken) throw new Error(i18n.t('import:topic.nameExists', { name: trimmed }))
  return trimmed
}
