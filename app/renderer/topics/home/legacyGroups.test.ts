/*
 * Runs the move of older groups into topics against a test wiki and a test database. The first two
 * tests hand in groups built by `groupsOf`, while the last one has them read from the database.
 */
import { expect, test } from 'vitest'
import { topicDeps } from '../../tools/deps/topicDeps.ts'
import { testIndex } from '../../wiki/testing/testIndex.ts'
import { sourcesByTopic, topicFilesOf } from '../../wiki/testing/testTopics.ts'
import { database, resetWiki } from '../../wiki/testing/testWiki.ts'
import { groupsWithoutTopic, loadLegacyGroups, migrateLegacyGroups } from './legacyGroups.ts'

const groupsOf = (groups: Record<string, string[]>) =>
  Object.entries(groups).map(([name, bookIds]) => ({ id: name, name, bookIds }))

test('a group becomes a topic unless its cleaned name is empty or taken', async () => {
  const wiki = await resetWiki({ ...topicFilesOf({ 'old/Moss': ['a'] }), 'concepts/Peat.md': '' })
  // 'a/b' and 'a:b' both clean to "a b", so the first takes the name and the second is skipped.
  // '???' cleans to nothing, Moss is taken by a page in a subfolder, and peat by Peat in
  // `concepts`, whatever the case: 4 skipped.
  const groups = groupsOf({ 'a/b': ['a', 'b'], 'a:b': ['c'], '???': ['d'], Moss: ['e'], peat: ['f'], ' ..notes ': [] })
  expect([await migrateLegacyGroups(wiki.root, groups), sourcesByTopic(wiki)]).toEqual([
    { createdRels: ['questions/a b.md', 'questions/notes.md'], coveredBookIds: new Set(['a', 'b']), skipped: 4 },
    { 'a b': ['a', 'b'], notes: [], 'old/Moss': ['a'] },
  ])
})

test('groups that have a topic of their name are not offered', () => {
  const groups = groupsOf({ 'Lakes?': ['a'], Moss: ['b'] })
  expect(groupsWithoutTopic(groups, testIndex('questions/Lakes.md')).map(({ name }) => name)).toEqual(['Moss'])
})

test('a group that a tool made for its new topic is never offered, not even in another wiki folder', async () => {
  await resetWiki({})
  // Inserted directly, without a page, so this row stands for a group of an older library.
  await database.insert('topics', [{ id: 'old', name: 'Moss', created_at: 1, updated_at: 1 }])
  await topicDeps.createTopic?.('Lakes', '未解答', 'About lakes')
  expect((await loadLegacyGroups()).map(({ name }) => name)).toEqual(['Moss'])
})
