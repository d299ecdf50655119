/*
 * Checks which items the stream lists and in which order, which days the calendar marks, how time
 * filters become ranges and labels, and how a click changes the selected rows. The stream cases
 * share one fixed set of feeds and items. They also share one `NOW`, which is handed in so that
 * the real clock plays no part.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { defaultFeedFilters, type FeedFilters } from './filters.ts'
import { ALL_FEEDS, type FeedScope } from './scope.ts'
import { itemDaysOf, streamItems, toggleRowSelection } from './streamItems.ts'
import { testFeed, testFolder, testItem } from './testing/testFeeds.ts'
import { timeFilterLabel, timePresetRange } from './timeFilter.ts'

/**
 * Months count from zero, so 2 is March. Without an hour the result is a local midnight, which is
 * also the key of that day.
 */
const march = (day: number, hour = 0) => new Date(2026, 2, day, hour).getTime()
const NOW = march(9, 12)

const folders = [testFolder({ id: 'water' })]
const feeds = [testFeed({ id: 'lakes', title: 'Lake Letters', folderId: 'water' }), testFeed({ id: 'print' })]
/**
 * `ice` falls one millisecond before March 9 and `ink` exactly on its midnight, so a range that is
 * off by one at that edge moves an item. `ahead` counts from its arrival on March 2, one day
 * before the last seven days begin.
 */
const items = [
  testItem({ id: 'ahead', feedId: 'print', publishedAt: Date.UTC(9999, 0), fetchedAt: march(2), status: 'archived' }),
  testItem({ id: 'ice', feedId: 'lakes', publishedAt: march(9) - 1, fetchedAt: NOW, summary: 'Thin and blue' }),
  testItem({ id: 'ink', feedId: 'print', fetchedAt: march(9), status: 'saved' }),
  testItem({ id: 'deleted', feedId: 'lakes', fetchedAt: march(5), status: 'ignored' }),
]

afterEach(() => vi.unstubAllEnvs())

test.each<[string, Partial<FeedFilters>, string[], FeedScope?]>([
  ['everything, by the time of publishing but never later than the arrival', {}, ['ink', 'ice', 'ahead']],
  ['today', { time: 'today' }, ['ink']],
  ['yesterday', { time: 'yesterday' }, ['ice']],
  ['the last seven days', { time: 'last7' }, ['ink', 'ice']],
  ['picked days', { time: { from: march(2), to: march(8) } }, ['ice', 'ahead']],
  ['the unseen', { status: 'unseen' }, ['ice']],
  ['all that are not unseen', { status: 'seen' }, ['ink', 'ahead']],
  ['words of feed, title and summary', { q: 'LETTERS ice "and blue"' }, ['ice']],
  ['no phrase that begins in one of them and ends in another', { q: '"ice thin"' }, []],
  ['one feed, whatever the folders', { feedIds: ['print'], folderIds: ['water'] }, ['ink', 'ahead']],
  [
    'the scope when the chosen feed lies outside',
    { feedIds: ['print'] },
    ['ice'],
    { kind: 'folder', folderId: 'water' },
  ],
])('the stream lists %s', (_name, filters, ids, scope = ALL_FEEDS) => {
  const listed = streamItems(feeds, items, scope, { ...defaultFeedFilters, ...filters }, folders, NOW)
  expect(listed.map(({ id }) => id)).toEqual(ids)
})

test('the calendar marks the days of the items that were not deleted', () => {
  expect(itemDaysOf(items)).toEqual(new Set([march(2), march(8), march(9)]))
})

test('days picked in the calendar are shown as "Yesterday" and the like, or else as dates', () => {
  const label = (from: number, to: number) => timeFilterLabel({ from: march(from), to: march(to) }, NOW)
  expect([label(8, 8), label(3, 9), label(2, 2), label(2, 4)]).toEqual([
    'Yesterday',
    'Last 7 days',
    'Mar 2',
    'Mar 2 – Mar 4',
  ])
})

test('the last seven days begin at midnight, also when the clocks have changed', () => {
  // The clocks go forward on March 29, so the two midnights lie 143 hours apart. Taking six times
  // 24 hours from March 30 would land at 23:00 on March 23.
  vi.stubEnv('TZ', 'Europe/Berlin')
  expect(timePresetRange('last7', Date.parse('2026-03-30T10:00Z'))).toEqual({
    from: Date.parse('2026-03-23T23:00Z'),
    to: Date.parse('2026-03-29T22:00Z'),
  })
})

test('Shift adds a range and takes nothing away; without an anchor in the list it toggles one row', () => {
  const toggled = (id: string, shift: boolean, anchor: string) =>
    [...toggleRowSelection([...'abcde'], new Set('ce'), id, shift, anchor)].sort().join('')
  // From `b` to the anchor `d` adds b, c and d to the selected c and e. The missing anchor makes
  // Shift fall back to a toggle, which removes c.
  expect([toggled('b', true, 'd'), toggled('c', true, 'gone'), toggled('a', false, 'd')]).toEqual(['bcde', 'e', 'ace'])
})
