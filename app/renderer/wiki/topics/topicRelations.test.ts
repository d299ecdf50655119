/*
 * Checks which topic a page or a source belongs to, on small indexes built from paths and entries.
 * Pages are tied to a topic by the name in their `topic` field, sources by the ids that the topic
 * lists.
 */
import { expect, test } from 'vitest'
import { testEntry, testIndex } from '../testing/testIndex.ts'
import {
  exclusiveBookIdsForTopics,
  exclusiveTopicOutputs,
  pagesNamingTopic,
  pageTopicRels,
  topicMaterialBookIds,
  unclassifiedBooks,
} from './topicRelations.ts'

const titlesOf = (pages: ReadonlyArray<{ title: string }>) => pages.map(({ title }) => title)

// In plain text "#" belongs to the name, so a lost "C# …" topic does not fall back to C; inside a
// link it may start a heading. A name that leads to a concept, such as Light, gives no topic.
test.each([
  ['T', ['questions/T.md']],
  ['[[T|alias]]', ['questions/T.md']],
  ['t', []],
  ['Light', []],
  ['C# basics', ['questions/C# basics.md']],
  ['[[C#Heading]]', ['questions/C.md']],
  ['C# of a topic that is gone', []],
])('the topic "%s" in the header of a concept that is called T itself means the topic page', (topic, rels) => {
  const page = testEntry('concepts/T.md', { topic })
  const index = testIndex(page, 'questions/T.md', 'questions/C.md', 'questions/C# basics.md', 'concepts/Light.md')
  expect(pageTopicRels(page, index)).toEqual(rels)
})

test('a topic lists its summaries, then concepts and entities, each newest first', () => {
  const page = (rel: string, mtimeMs: number | null, topic = 'T') => testEntry(rel, { topic, mtimeMs })
  const index = testIndex(
    'questions/T.md',
    page('输出/a timeless.md', null),
    page('输出/old.md', 1),
    page('输出/young.md', 2),
    page('concepts/concept.md', 3),
    page('entities/entity.md', 4),
    page('excerpts/excerpt.md', 5),
    page('输出/stray.md', 6, ' [[t|gone]] '),
  )
  // A page without a time sorts as -1, below every dated one. The excerpt is not among the types
  // that count as members, and "t" does not resolve to T.
  const members = ['young', 'old', 'a timeless', 'entity', 'concept']
  expect(titlesOf(exclusiveTopicOutputs(index, 'questions/T.md'))).toEqual(members)
  // This comparison ignores case and page type, so both of them are found here.
  expect(new Set(titlesOf(pagesNamingTopic(index, 'T')))).toEqual(new Set([...members, 'excerpt', 'stray']))
})

test('only topics file sources, and sources that are no longer in the library are left out', () => {
  const first = testEntry('questions/First.md', { bookIds: ['b', 'a', 'b', 'deleted'] })
  const second = testEntry('questions/Second.md', { bookIds: ['c', 'a'] })
  const index = testIndex(first, second, testEntry('输出/Summary.md', { bookIds: ['d'] }))
  const books = ['a', 'b', 'c', 'd'].map((id) => ({ id }))
  // The repeated b counts once and "deleted" is not in the library. Given alone, First keeps only
  // b, since Second lists a too. A summary's own list files nothing, so d stays unsorted.
  expect([
    topicMaterialBookIds(first, books),
    exclusiveBookIdsForTopics([first, second], index, books),
    exclusiveBookIdsForTopics([first], index, books),
    unclassifiedBooks(index, books),
  ]).toEqual([['b', 'a'], ['b', 'a', 'c'], ['b'], [{ id: 'd' }]])
})
