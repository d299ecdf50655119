/*
 * Runs the link and cite collectors on one small index and two books, and compares the groups as
 * lines of text. The tests share a base request with an empty query and a topic, and override
 * single fields of it. Expected labels are English, so the language is set before the first test.
 */
import { beforeAll, expect, test } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { testEntry, testIndex } from '../../wiki/testing/testIndex.ts'
import { testBook } from '../testing/testEditor.tsx'
import { type CandidateGroup, collectCiteCandidates, collectLinkCandidates, topicRelOfPage } from './linkCandidates.ts'

/**
 * The times make the order predictable: the seven tide concepts run from 40 to 46. Current.md (99)
 * and the excerpt (98) are the newest, so they would lead the recent group if they were not left
 * out.
 */
const index = testIndex(
  testEntry('questions/Lakes.md', { bookIds: ['Walden', 'gone'], mtimeMs: 1 }),
  testEntry('输出/Current.md', { topic: 'Lakes', mtimeMs: 99, linkNames: ['Algae', 'Lakes'] }),
  testEntry('输出/Notes on tides.md', { topic: 'Lakes', mtimeMs: 20 }),
  testEntry('concepts/Algae.md', { mtimeMs: 10 }),
  testEntry('excerpts/Tide excerpt.md', { mtimeMs: 98 }),
  ...['Low tide', 'Tide 1', 'High tide', 'Tide 2', 'Red tide', 'Neap tide', 'tide 3'].map((title, at) =>
    testEntry(`concepts/${title}.md`, { mtimeMs: 40 + at }),
  ),
)
/**
 * Walden belongs between the summary at 20 and Algae at 10, which fits its 15 and not its 2. Tide
 * talk ties with "tide 3" at 46.
 */
const books = [
  testBook('Walden', { createdAt: 2, firstOpenedAt: 15 }),
  testBook('Tide talk', { format: 'transcript', createdAt: 46 }),
]
const request = { index, books, currentRel: '输出/Current.md', topicRel: 'questions/Lakes.md', query: '' }

const listed = (groups: CandidateGroup<{ title: string }>[]) =>
  groups.map(({ label, items }) => `${label}: ${items.map(({ title }) => title).join(', ')}`)

beforeAll(() => i18n.changeLanguage('en'))

test('an empty query offers what the topic has, then the four most recent, sources first at equal times', () => {
  const groups = collectLinkCandidates(request)
  expect(listed(groups)).toEqual([
    'This topic · Lakes: Notes on tides, Walden, Algae',
    'Recent: Tide talk, tide 3, Neap tide, Red tide',
  ])
  expect(groups[0]?.items.map(({ detail }) => detail)).toEqual(['Summary · Lakes', 'Source · Lakes', 'Concept'])
  // Without a topic the first group has no members and is dropped.
  expect(listed(collectLinkCandidates({ ...request, topicRel: null }))).toEqual(listed(groups).slice(1))
})

// Five of seven concepts fit: the three that start with "tide" by time (46, 43, 41), then Neap
// (45) and Red (44).
test('a query offers five of each kind, those that start with it first, and never an excerpt', () => {
  expect(listed(collectLinkCandidates({ ...request, query: ' TIDE' }))).toEqual([
    'Source: Tide talk',
    'Summary: Notes on tides',
    'Concept: tide 3, Tide 2, Tide 1, Neap tide, Red tide',
  ])
})

test('the cite picker gets no transcripts and no topics', () => {
  const groups = collectCiteCandidates(request)
  expect(listed(groups)).toEqual([
    'This topic: Notes on tides, Walden, Algae',
    'Whole wiki: tide 3, Neap tide, Red tide, Tide 2, High tide, Tide 1, Low tide',
  ])
  expect(groups[0]?.items[1]).toMatchObject({ rel: 'book:Walden', detail: 'Source · EPUB' })
})

test('topics and summaries have a topic to cite in, other pages have none', () => {
  const rels = ['questions/Lakes.md', '输出/Current.md', 'concepts/Algae.md']
  expect(rels.map((rel) => topicRelOfPage(index, rel))).toEqual([rels[0], rels[0], null])
})
