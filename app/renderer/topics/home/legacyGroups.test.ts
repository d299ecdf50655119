import { expect, test } from 'vitest'
import { topicDeps } from '../../tools/deps/topicDeps.ts'
import { testIndex } from '../../wiki/testing/testIndex.ts'
import { sourcesByTopic, topicFilesOf } from '../../wiki/testing/testTopics.ts'
import { database, resetWiki } from '../../wiki/testing/testWiki.ts'
import { deleteTopics, discardTopicFile, renameTopicPage } from '../../wiki/topics/topicActions.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import {
  canConvertAny,
  groupsWithoutTopic,
  loadLegacyGroups,
  migrateLegacyGroups,
  noteTopicsOfGroups,
} from './legacyGroups.ts'

const groupsOf = (groups: Record<string, string[]>) =>
  Object.entries(groups).map(([name, bookIds]) => ({ id: name, name, bookIds }))

test('a group becomes a topic unless its cleaned name is empty or taken', async () => {
  const wiki = await resetWiki({ ...topicFilesOf({ 'old/Moss': ['a'] }), 'concepts/Peat.md': '' })
  const groups = groupsOf({ 'a/b': ['a', 'b'], 'a:b': ['c'], '???': ['d'], Moss: ['e'], peat: ['f'], ' ..notes ': [] })
  expect([await migrateLegacyGroups(wiki.root, groups), sourcesByTopic(wiki)]).toEqual([
    { createdRels: ['questions/a b.md', 'questions/notes.md'], coveredBookIds: new Set(['a', 'b']), skipped: 4 },
    { 'a b': ['a', 'b'], notes: [], 'old/Moss': ['a'] },
  ])
})

test.each<[Record<string, string[]>, boolean]>([
  [{ Birds: ['a'], Lakes: ['b'] }, true],
  [{ Birds: [] }, false],
  [{ 'Lakes?': ['a'] }, false],
  [{ '???': ['a'], peat: ['b'], Unsorted: ['c'] }, false],
  [{ Damaged: ['a'] }, false],
])(
  'the groups %j are offered beside the topics "Lakes" and "Damaged" and the concept "Peat": %s',
  (groups, expected) => {
    const index = { ...testIndex('questions/Lakes.md', 'concepts/Peat.md'), readFailures: ['questions/Damaged.md'] }
    expect(canConvertAny(groupsWithoutTopic('/wiki', groupsOf(groups), index), index)).toBe(expected)
  },
)

const offeredOf = (root: string, names: string[], index = useWikiIndexStore.getState().index) =>
  groupsWithoutTopic(root, groupsOf(Object.fromEntries(names.map((name) => [name, ['a']]))), index).map(({ id }) => id)

test('the group of a topic is not offered for conversion after the topic is renamed or deleted', async () => {
  const { root } = await resetWiki(topicFilesOf({ Lakes: ['a'], Birds: ['b'] }))
  await renameTopicPage(root, 'questions/Lakes.md', 'Ponds')
  await deleteTopics(root, ['questions/Birds.md'])
  expect(offeredOf(root, ['Lakes', 'Birds', 'Moss'])).toEqual(['Moss'])
})

test('a group is not offered while its topic is missing, but again after Undo of its conversion', async () => {
  const { root } = await resetWiki({})
  const groups = groupsOf({ Lakes: ['a'], Moss: ['b'] })
  const { createdRels } = await migrateLegacyGroups(root, groups.slice(0, 1))
  noteTopicsOfGroups(root, groups, testIndex(...createdRels))
  const afterCheckout = testIndex()
  expect(offeredOf(root, ['Lakes', 'Moss'], afterCheckout)).toEqual(['Moss'])
  for (const rel of createdRels) await discardTopicFile(root, rel)
  expect(offeredOf(root, ['Lakes', 'Moss'], afterCheckout)).toEqual(['Lakes', 'Moss'])
})

test('a group that a tool made for its new topic is never offered, not even in another wiki folder', async () => {
  await resetWiki({})
  await database.insert('topics', [{ id: 'old', name: 'Moss', created_at: 1, updated_at: 1 }])
  await topicDeps.createTopic?.('Lakes', '未解答', 'About lakes')
  expect((await loadLegacyGroups()).map(({ name }) => name)).toEqual(['Moss'])
})
