/*
 * Checks how the table's sources are searched and filtered, and the line of details that a card
 * shows. The cases are tables of inputs and expected results, run against small hand-made sources
 * without a store or a page. Texts are compared in English, so the language is set before anything
 * runs.
 */
import { beforeAll, expect, test } from 'vitest'
import { i18n } from '../i18n/index.ts'
import { bookInfoLine, sourceHost } from '../library/bookInfoLine.ts'
import { filterMaterials, matchesMaterialQuery, UNCLASSIFIED_FILTER } from './materialList.ts'

beforeAll(() => i18n.changeLanguage('en'))

test.each([
  ['https://www.archive.org/tides', 'archive.org'],
  ['https://wwwater.org', 'wwwater.org'],
  ['walden.epub', null],
  [undefined, null],
])('the site of %s is %s', (url, host) => expect(sourceHost(url)).toBe(host))

// The title and the site are searched, ignoring case and outer spaces. "www" is not part of the
// site, and "2024" stands only in the path, so neither is found.
test.each([
  ['', true],
  ['  TIDES ', true],
  ['Archive', true],
  ['www', false],
  ['2024', false],
])('a search for "%s" finds the source: %s', (query, isFound) => {
  const source = { title: 'How tides work', sourceUrl: 'https://www.archive.org/2024' }
  expect(matchesMaterialQuery(source, query)).toBe(isFound)
})

// Formats and topics must both match, while one hit within each list is enough. In the last case
// "pdf" leaves b and c; b passes by "lakes" and c by having no topic.
test.each<[string[], string[], string]>([
  [[], [], 'abcd'],
  [['pdf', 'epub'], [], 'abc'],
  [[], ['lakes'], 'ab'],
  [[], [UNCLASSIFIED_FILTER], 'cd'],
  [[], ['birds', UNCLASSIFIED_FILTER], 'bcd'],
  [['pdf'], ['lakes', UNCLASSIFIED_FILTER], 'bc'],
])('a filter by the formats %j and the topics %j leaves the sources %s', (formats, topics, left) => {
  const sources = [
    { id: 'a', format: 'epub' },
    { id: 'b', format: 'pdf' },
    { id: 'c', format: 'pdf' },
    { id: 'd', format: 'article' },
  ] as const
  // Sources c and d are absent from the map, which is what makes them unclassified.
  const topicsByBook = new Map([
    ['a', ['lakes']],
    ['b', ['birds', 'lakes']],
  ])
  const found = filterMaterials(sources, formats, topics, topicsByBook)
  expect(found.map(({ id }) => id).join('')).toBe(left)
})

test('a card shows the site of a source, its format and the day it was added', () => {
  // Months count from 0, so 11 is December.
  const createdAt = new Date(2024, 11, 26, 12).getTime()
  expect(bookInfoLine({ format: 'article', sourceUrl: 'https://a.org/x', createdAt })).toBe(
    'a.org · Web article · Added Dec 26',
  )
  // Without a site and with an invalid date, both parts are left out and the format stands alone.
  expect(bookInfoLine({ format: 'epub', sourceUrl: undefined, createdAt: Number.NaN })).toBe('EPUB')
})
