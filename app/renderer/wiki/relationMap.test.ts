/*
 * Builds relation maps from small hand-made indexes and compares their nodes and edges, then does
 * the same for the shared map, which is kept across changes of the index. The first tests settle
 * which relations count and how they gather on one edge. The last group asks how much of an
 * earlier map survives a change, and checks each result against a map built from scratch, so that
 * reuse never shows old relations.
 */
import { describe, expect, onTestFinished, test } from 'vitest'
import { i18n } from '../i18n/index.ts'
import { buildRelationMap, describeMapEdge, type RelationMap, relationMapBookIds } from './relationMap.ts'
import { updateIndexPage } from './scan/scanWiki.ts'
import { sharedRelationMap } from './sharedRelationMap.ts'
import { sampleWiki } from './testing/sampleWiki.ts'
import { sampleIndex, testEntry, testIndex } from './testing/testIndex.ts'

const BOOKS = [
  { id: 'b1', title: 'Limnology' },
  { id: 'b2', title: '' },
]

/** Returns one line for each edge. */
function relationsIn({ nodes, edges }: RelationMap): string[] {
  // Sources have no page, so they appear under their node id, such as "book:b1".
  const nameOf = (id: string) => nodes.find((node) => node.id === id)?.page?.title ?? id
  return edges.map(({ relations }) =>
    relations.map(({ source, kind, target }) => `${nameOf(source)} ${kind} ${nameOf(target)}`).join(', '),
  )
}

test('two nodes share one edge, which lists each of their relations once', () => {
  // Notes also links to itself, to a feed and to a page that does not exist, and none of these
  // gives an edge. Types cites b2 at two places, which makes one relation. Neither the `bookIds`
  // of a concept page nor the topic of an excerpt page adds any.
  const index = testIndex(
    testEntry('questions/C# basics.md', { bookIds: ['b1'], linkTargets: ['Notes'] }),
    testEntry('输出/Notes.md', { topic: 'C# basics', linkTargets: ['Notes', 'Types', 'feed:1', 'Nowhere'] }),
    testEntry('concepts/Types.md', { bookIds: ['b1'], linkTargets: ['Notes', 'book:b2?pos=1', 'book:b2?pos=2'] }),
    testEntry('excerpts/Quotes.md', { topic: 'C# basics', bookId: 'b1', linkTargets: ['book:b1'] }),
  )
  expect(relationsIn(buildRelationMap(index, BOOKS))).toEqual([
    'Quotes book book:b1, Quotes link book:b1',
    'C# basics includes book:b1',
    'Types link book:b2',
    'Notes link Types, Types link Notes',
    'C# basics link Notes, C# basics includes Notes',
  ])
  expect(relationMapBookIds(index)).toEqual(['b1', 'b2'])
})

test('a summary that has the title of its topic belongs to it, as on the topic page', () => {
  // Both pages are called Lakes. If the topic led to the summary itself, the relation would join a
  // page to itself and the edge would be missing.
  const index = testIndex('questions/Lakes.md', testEntry('输出/Lakes.md', { topic: 'Lakes' }))
  expect(buildRelationMap(index, []).edges).toEqual([
    {
      id: '["page:questions/Lakes.md","page:输出/Lakes.md"]',
      source: 'page:questions/Lakes.md',
      target: 'page:输出/Lakes.md',
      relations: [{ source: 'page:questions/Lakes.md', target: 'page:输出/Lakes.md', kind: 'includes' }],
    },
  ])
})

test('a source that left the library is unavailable or dropped, and an edge is described in words', async () => {
  await i18n.changeLanguage('en')
  // Runs even when an expectation fails, so the tests after this one do not inherit English.
  onTestFinished(async () => void (await i18n.changeLanguage('zh')))
  const index = testIndex(testEntry('questions/Lakes.md', { bookIds: ['gone', 'b1'], linkTargets: ['book:b1'] }))
  const map = buildRelationMap(index, BOOKS)
  expect(map.nodes.map(({ title, available }) => [title, available])).toEqual([
    ['Limnology', true],
    ['原书已不可用（gone）', false],
    ['Lakes', true],
  ])
  expect(map.edges.map((edge) => describeMapEdge(edge, map))[0]).toBe(
    'Topic "Lakes" includes "Limnology"; "Lakes" links to "Limnology" in its body',
  )
  // The missing source goes together with its edge: three nodes become two, and two edges become
  // one.
  const dropped = buildRelationMap(index, BOOKS, { dropMissingBooks: true })
  expect([dropped.nodes.length, dropped.edges.length]).toEqual([2, 1])
})

test('nodes and edges are sorted by id', () => {
  const wiki = sampleWiki(310, 'zh')
  const { nodes, edges } = buildRelationMap(sampleIndex(wiki), wiki.books)
  expect(nodes).toHaveLength(310)
  for (const list of [nodes, edges]) {
    const ids = list.map(({ id }) => id)
    // The order is that of `localeCompare`, which can differ from a plain sort by character codes.
    expect(ids).toEqual(ids.toSorted((a, b) => a.localeCompare(b)))
  }
})

describe('the shared map', () => {
  const NOTES = '输出/Notes.md'
  const TEXT = 'First line.\n\n[[Mud]] [[book:b1]]'
  const before = updateIndexPage(testIndex('questions/Lakes.md', 'concepts/Mud.md'), NOTES, TEXT, 1)

  // "same" means the very same map object, "same shape" a new map that still holds the earlier
  // `edges` array, and "new" that the edges were replaced too.
  test.each([
    ['more prose', { text: `${TEXT} and so on` }, 'same'],
    ['a link to no page, and another place in a cited source', { text: `${TEXT} [[Mu]] [[book:b1?pos=2]]` }, 'same'],
    ['a turned page', { books: structuredClone(BOOKS) }, 'same'],
    ['a source that nothing cites', { books: [{ id: 'new', title: 'New' }, ...BOOKS] }, 'same'],
    ['another first line', { text: `A ${TEXT}` }, 'same shape'],
    ['a save', { mtimeMs: 2 }, 'same shape'],
    ['a link', { text: `${TEXT} [[Lakes]]` }, 'new'],
    ['a citation', { text: `${TEXT} [[book:b2]]` }, 'new'],
    ['a topic', { text: `---\ntopic: Lakes\n---\n${TEXT}` }, 'new'],
    ['a page', { rel: '输出/More.md' }, 'new'],
    ['a renamed source', { books: [{ id: 'b1', title: 'Lakes' }] }, 'new'],
    ['a deleted source', { books: [] }, 'new'],
  ])('the map keeps its identity as far as it can after %s', (_name, change, expected) => {
    const { rel, text, mtimeMs, books } = { rel: NOTES, text: TEXT, mtimeMs: 1, books: BOOKS, ...change }
    // The earlier map must be asked for before the changed one, since it is what the second call
    // can reuse.
    const earlier = sharedRelationMap(before, BOOKS)
    const after = updateIndexPage(before, rel, text, mtimeMs)
    const map = sharedRelationMap(after, books)
    expect(map === earlier ? 'same' : map.edges === earlier.edges ? 'same shape' : 'new').toBe(expected)

    // Pages are compared by their time alone: a map that was kept may hold an older entry of a
    // page, but after a save it must carry the new time.
    const shown = ({ nodes, edges }: RelationMap) => [
      nodes.map((node) => ({ ...node, page: node.page?.mtimeMs })),
      edges,
    ]
    expect(shown(map)).toEqual(shown(buildRelationMap(after, books)))
  })
})
