// Turns the groups of an older library into topics. The groups stay in the database as they are: one is done when the
// wiki folder has a topic of its name.

import { ILLEGAL_TITLE_CHARS, pageNameKey } from '@quillmere/core/wiki/titleRules.ts'
import type { LegacyGroup } from '../../filing/MigrateGroupsDialog.tsx'
import { getAllTopics, isRowOfTopicPage } from '../../library/topicGroups.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { readStoredRecord, store } from '../../platform/pageStorage.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { createTopicFile, topicTitleObjection } from '../../wiki/topics/topicFiles.ts'
import type { WikiIndex } from '../../wiki/wikiIndex.ts'
import { listTree, seedWiki } from '../../wiki/wikiService.ts'

const LEGACY_GROUPS_KEY = 'velto.legacyGroups'

/** Earlier versions also stored "migrated", which says nothing of the groups that were left. */
export type LegacyGroupsState = 'dismissed'

export interface LegacyMigrationResult {
  createdRels: string[]
  /** The sources that the new topics list. */
  coveredBookIds: Set<string>
  /** How many groups did not become a topic. */
  skipped: number
}

/** Returns the groups, newest first, without the rows that were made for a topic's page. */
export async function loadLegacyGroups(): Promise<LegacyGroup[]> {
  const rows = (await getAllTopics()).filter((row) => !isRowOfTopicPage(row))
  const booksOf = Map.groupBy(useBookStore.getState().books, ({ topicId }) => topicId)
  return rows.map(({ id, name }) => ({ id, name, bookIds: booksOf.get(id)?.map((book) => book.id) ?? [] }))
}

export function groupsWithoutTopic(groups: readonly LegacyGroup[], index: WikiIndex): LegacyGroup[] {
  const titles = new Set(index.byType.question.map(({ title }) => title))
  return groups.filter(({ name }) => !titles.has(cleanGroupName(name)))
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
  // The tree also has the damaged pages, which the index leaves out.
  const files = (await listTree(root)).filter(({ isDir }) => !isDir)
  const taken = new Set(files.map(({ relPath }) => pageNameKey(titleOfRel(relPath))))
  await seedWiki(root)
  const result: LegacyMigrationResult = { createdRels: [], coveredBookIds: new Set(), skipped: 0 }
  for (const { name, bookIds } of groups) {
    const title = cleanGroupName(name)
    if (topicTitleObjection(title) !== null || taken.has(pageNameKey(title))) {
      result.skipped++
      continue
    }
    taken.add(pageNameKey(title))
    result.createdRels.push(await createTopicFile(root, title, '未解答', bookIds, { seed: false }))
    for (const id of bookIds) result.coveredBookIds.add(id)
  }
  return result
}

/** Returns null unless the user has answered "Not now" in this wiki folder. */
export function getLegacyGroupState(root: string): LegacyGroupsState | null {
  return readLegacyGroupStates()[root] === 'dismissed' ? 'dismissed' : null
}

export function setLegacyGroupState(root: string, state: LegacyGroupsState | null): void {
  const { [root]: _, ...others } = readLegacyGroupStates()
  store(LEGACY_GROUPS_KEY, JSON.stringify(state ? { ...others, [root]: state } : others))
}

const readLegacyGroupStates = () => readStoredRecord(LEGACY_GROUPS_KEY)
