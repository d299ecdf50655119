// Turns the groups of an older library into topics. The groups stay in the database as they are: one is done when the
// wiki folder has, or has had, a topic of its name.

import { ILLEGAL_TITLE_CHARS } from '@quillmere/core/wiki/titleRules.ts'
import type { LegacyGroup } from '../../filing/MigrateGroupsDialog.tsx'
import { getAllTopics, isRowOfTopicPage } from '../../library/topicGroups.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { readStoredRecord, store } from '../../platform/pageStorage.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { freshWikiIndex } from '../../wiki/refreshWiki.ts'
import { formerTopicTitles, noteFormerTopics } from '../../wiki/topics/formerTopics.ts'
import { createTopicFile, topicNameTaken, topicRelOf, topicTitleObjection } from '../../wiki/topics/topicFiles.ts'
import { pageTypeOfRel, type WikiIndex } from '../../wiki/wikiIndex.ts'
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

export function groupsWithoutTopic(root: string, groups: readonly LegacyGroup[], index: WikiIndex): LegacyGroup[] {
  const titles = new Set([...topicTitlesIn(index), ...formerTopicTitles(root)])
  return groups.filter(({ name }) => !titles.has(cleanGroupName(name)))
}

/**
 * Remembers which groups have a topic. The index can lack that topic for a while: its file is half synced, or an earlier
 * state of the folder was checked out.
 */
export function noteTopicsOfGroups(root: string, groups: readonly LegacyGroup[], index: WikiIndex): void {
  const titles = groups.map(({ name }) => cleanGroupName(name))
  noteFormerTopics(root, [...new Set(titles).intersection(topicTitlesIn(index))])
}

/** Returns false when only groups are left that are empty or whose names no topic can have. */
export function canConvertAny(groups: readonly LegacyGroup[], index: WikiIndex): boolean {
  return groups.some(({ name, bookIds }) => bookIds.length > 0 && objectionTo(cleanGroupName(name), index) === null)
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
    if (objectionTo(title, index) !== null || titles.has(title)) {
      result.skipped++
      continue
    }
    titles.add(title)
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

/** Includes the topics whose files cannot be read. */
function topicTitlesIn({ byType, readFailures }: WikiIndex): Set<string> {
  const unread = readFailures.filter((rel) => pageTypeOfRel(rel) === 'question')
  return new Set([...byType.question.map(({ title }) => title), ...unread.map(titleOfRel)])
}

/** Returns why the group cannot become a topic of this title, or null when it can. */
function objectionTo(title: string, index: WikiIndex): string | null {
  return topicTitleObjection(title) ?? topicNameTaken(index, title, topicRelOf(title))
}
