import { expect, test } from 'vitest'
import { testIndex } from '../../wiki/testing/testIndex.ts'
import { sourcesByTopic, topicFilesOf } from '../../wiki/testing/testTopics.ts'
import { resetWiki } from '../../wiki/testing/testWiki.ts'
import { deleteTopics, renameTopicPage } from '../../wiki/topics/topicActions.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { hasGroupsToConvert, migrateLegacyGroups } from './legacyGroups.ts'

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
])('beside a topic "Lakes", the groups %j are offered: %s', (groups, expected) => {
  expect(hasGroupsToConvert('/wiki', groupsOf(groups), testIndex('questions/Lakes.md'))).toBe(expected)
})

test('the group of a topic is not offered for conversion after the topic is renamed or deleted', async () => {
  const { root } = await resetWiki(topicFilesOf({ Lakes: ['a'], Birds: ['b'] }))
  await renameTopicPage(root, 'questions/Lakes.md', 'Ponds')
  await deleteTopics(root, ['questions/Birds.md'])
  const isOffered = (name: string) =>
    hasGroupsToConvert(root, groupsOf({ [name]: ['a'] }), useWikiIndexStore.getState().index)
  expect(['Lakes', 'Birds', 'Moss'].filter(isOffered)).toEqual(['Moss'])
})
