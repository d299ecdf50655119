// Turns the groups of an older library into topics. The groups stay in the database as they are; a note for each wiki
// folder keeps the offer from coming back.

import { ILLEGAL_TITLE_CHARS } from '@quillmere/core/wiki/titleRules.ts'
import type { LegacyGroup } from '../../filing/MigrateGroupsDialog.tsx'
import { getAllTopics } from '../../library/topicGroups.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { readStoredRecord, store } from '../../platform/pageStorage.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { freshWikiIndex } from '../../wiki/refreshWiki.ts'
import { formerTopicTitles } from '../../wiki/topics/formerTopics.ts'
import { createTopicFile, topicNameTaken, topicRelOf, topicTitleObjection } from '../../wiki/topics/topicFiles.ts'
import { pageTypeOfRel, type WikiIndex } from '../../wiki/wikiIndex.ts'
import { listTree, seedWiki } from '../../wiki/wikiService.ts'

const LEGACY_GROUPS_KEY = 'velto.legacyGroups'

export type LegacyGroupsState = 'migrated' | 'dismissed'

export interface LegacyMigrationResult {
  createdRels: string[]
  /** The sources that the new topics list. */
  coveredBookIds: Set<string>
  /** How many groups did not become a topic. */
  skipped: number
}

/** Newest first. */
export async function loadLegacyGroups(): Promise<LegacyGroup[]> {
  const rows = await getAllTopics()
  const booksOf = Map.groupBy(useBookStore.getState().books, ({ topicId }) => topicId)
  return rows.map(({ id, name }) => ({ id, name, bookIds: booksOf.get(id)?.map((book) => book.id) ?? [] }))
}

/** Leaves out groups named like a topic, present or former: the assistant's tools create a group for each new topic. */
export function hasGroupsToConvert(root: string, groups: readonly LegacyGroup[], index: WikiIndex): boolean {
  const titles = new Set([...index.byType.question.map(({ title }) => title), ...formerTopicTitles(root)])
  return groups.some(({ name, bookIds }) => bookIds.length > 0 && !titles.has(cleanGroupName(name)))
}

/** Makes a topic's title of a group's name; empty when no valid character is left. */
export function cleanGroupName(name: string): string {
  return name.split(ILLEGAL_TITLE_CHARS).join(' ').trim().replace(/^\.+/, '').trim()
}

/** Stops at the first failure; the topics made until then stay. */
export async function migrateLegacyGroups(
  root: string,
  groups: readonly LegacyGroup[],
): Promise<LegacyMigrationResult> {
  const topicFiles = (await listTree(root)).filter(
    ({ isDir, relPath }) => !isDir && pageTypeOfRel(relPath) === 'question',
  )
  // Includes the damaged topics, which the index leaves out.
  const titles = new Set(topicFiles.map(({ relPath }) => titleOfRel(relPath)))
  const index = await freshWikiIndex(root)
  await seedWiki(root)
  const result: LegacyMigrationResult = { createdRels: [], coveredBookIds: new Set(), skipped: 0 }
  for (const { name, bookIds } of groups) {
    const title = cleanGroupName(name)
    const objection = topicTitleObjection(title) ?? topicNameTaken(index, title, topicRelOf(title))
    if (objection !== null || titles.has(title)) {
      result.skipped++
      continue
    }
    titles.add(title)
    result.createdRels.push(await createTopicFile(root, title, '未解答', bookIds, { seed: false }))
    for (const id of bookIds) result.coveredBookIds.add(id)
  }
  return result
}

export function getLegacyGroupState(root: string): LegacyGroupsState | null {
  return readLegacyGroupStates().get(root) ?? null
}

export function setLegacyGroupState(root: string, state: LegacyGroupsState | null): void {
  const states = readLegacyGroupStates()
  if (state === null) states.delete(root)
  else states.set(root, state)
  store(LEGACY_GROUPS_KEY, JSON.stringify(Object.fromEntries(states)))
}

function readLegacyGroupStates(): Map<string, LegacyGroupsState> {
  const stored = Object.entries(readStoredRecord(LEGACY_GROUPS_KEY))
  return new Map(
    stored.flatMap(([root, state]) => (state === 'migrated' || state === 'dismissed' ? [[root, state]] : [])),
  )
}
