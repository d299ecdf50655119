/*
 * Checks how the nodes of a small map are sorted into topics, what their neighbours are, and where
 * excerpts are placed around their source. All tests but the last share one set of three topics,
 * to which some add pages of their own. Results are mostly compared by title, in map order unless
 * sorted.
 */
import { expect, test } from 'vitest'
import { nodesById, type RelationMap } from '../wiki/relationMap.ts'
import { classifyMapNodes, nodeNeighbourhood, questionMembership, soleTopicMap, topicMemberSets } from './grouping.ts'
import { placeExcerptSatellites } from './satellites.ts'
import { testMap } from './testing/testMap.ts'

/**
 * `shared` is in both A and B, so neither it nor its excerpt has a single topic. Empty includes
 * nothing but must still appear, with an empty set.
 */
const TOPICS = {
  'questions/A.md': { bookIds: ['a', 'shared'] },
  'questions/B.md': { bookIds: ['b', 'shared'] },
  'questions/Empty.md': {},
  'excerpts/FromA.md': { bookId: 'a', linkTargets: ['book:a'] },
  'excerpts/FromShared.md': { bookId: 'shared' },
  'concepts/InA.md': { topic: 'A' },
}

const titlesIn = (map: RelationMap, ids: Iterable<string>) => [...ids].map((id) => nodesById(map).get(id)?.title)

test('a topic has its pages, its sources and their excerpts as members', () => {
  const map = testMap(TOPICS)
  expect([...topicMemberSets(map).values()].map((ids) => titlesIn(map, ids).sort())).toEqual([
    ['FromA', 'FromShared', 'InA', 'a', 'shared'],
    ['FromShared', 'b', 'shared'],
    [],
  ])
  expect(titlesIn(map, questionMembership(map).get('page:excerpts/FromShared.md') ?? [])).toEqual(['A', 'B'])
  expect(titlesIn(map, soleTopicMap(map).keys()).sort()).toEqual(['FromA', 'InA', 'a', 'b'])
})

// In the third case P touches A and R touches B, and each goes by that alone. Q touches no topic
// itself, so it takes those of its whole chain, A and B, and lies between.
test.each<[string, Record<string, string[]>, string[]]>([
  ['a chain of links counts as a link', { P: ['A'], Q: ['P'], R: [] }, ['near A', 'near A', 'unclassified']],
  ['a page can lie between two topics', { P: ['InA', 'book:b'], Q: ['P'] }, ['between', 'between']],
  [
    'a page goes by its own links before those of its neighbours',
    { P: ['A'], Q: ['P', 'R'], R: ['B'] },
    ['near A', 'between', 'near B'],
  ],
  ['an excerpt counts as its source', { P: ['FromA'] }, ['near A']],
  ['a source that two topics share does not pass them on', { P: ['book:shared', 'A'] }, ['near A']],
  ['unfiled pages do not classify each other', { P: ['Q'], Q: ['book:loose'] }, ['unclassified', 'unclassified']],
])('unfiled pages are classified by their links: %s', (_name, links, expected) => {
  const pages = Object.entries(links).map(([title, linkTargets]) => [`输出/${title}.md`, { linkTargets }] as const)
  const map = testMap({ ...TOPICS, ...Object.fromEntries(pages) })
  function verdictOn(id: string): string {
    // Topics, and excerpts drawn around a source, have no entry in the classification.
    const { kind, topic } = classifyMapNodes(map).get(id) ?? { kind: 'none' }
    return [kind, ...titlesIn(map, topic ? [topic] : [])].join(' ')
  }
  expect(pages.map(([rel]) => verdictOn(`page:${rel}`))).toEqual(expected)
  const others = ['book:a', 'book:shared', 'page:excerpts/FromA.md', 'page:questions/A.md']
  expect(others.map(verdictOn)).toEqual(['member A', 'between', 'none', 'none'])
})

test('the neighbours of a node include the sources of its excerpts', () => {
  const map = testMap({ ...TOPICS, '输出/P.md': { linkTargets: ['FromA'] }, '输出/Q.md': { linkTargets: ['P', 'B'] } })
  // Links count in both directions: P links to FromA, and Q links to P. The source `a` comes last
  // because sources are added after the direct neighbours.
  expect(titlesIn(map, nodeNeighbourhood(map, 'page:输出/P.md'))).toEqual(['P', 'FromA', 'Q', 'a'])
})

test('excerpts are placed around their source in the order of their titles, from the ninth on in an outer ring', () => {
  const excerpts = [...'ihgfedcba'].map((title) => [`excerpts/${title}.md`, { bookId: 'placed' }])
  const map = testMap({ ...Object.fromEntries(excerpts), 'excerpts/other.md': { bookId: 'unplaced' } })
  // Only `placed` has a position, so the excerpt of `unplaced` must get no point.
  const points = placeExcerptSatellites(map, new Map([['book:placed', { x: 100, y: 100 }]]))
  const rounded = [...points.values()].map(({ x, y }) => `${Math.round(x)},${Math.round(y)}`)
  expect(titlesIn(map, points.keys()).join('')).toBe('abcdefghi')
  // The first eight lie about 20 from the centre. The ninth, at 117,71, lies in the direction of
  // the first, at 110,83, but about 34 away.
  expect(rounded.join(' ')).toBe('110,83 119,93 119,107 97,80 85,87 110,117 80,100 97,120 117,71')
})
