/*
 * Checks which rows the table of feeds lists and in what order, and how ages and dates are worded.
 * The filter and sort cases share four feeds and four items, which `listed` sends through
 * `manageFeedRows` and reduces to feed ids. Changing one feed or item can therefore alter several
 * of the expected lists.
 */
import { expect, test } from 'vitest'
import { defaultManageFilters, type FeedManageFilters, type FeedManageSort } from '../../feeds/filters.ts'
import { ALL_FEEDS } from '../../feeds/scope.ts'
import { testFeed, testFolder, testItem } from '../../feeds/testing/testFeeds.ts'
import { i18n } from '../../i18n/index.ts'
import { manageFeedRows } from './manageRows.ts'
import { formatCalendarDate, formatTimeAgo, MONTH_MS } from './timeAgo.ts'

/**
 * "silent" has no items, so a single failure makes it failing, while "new" is still ok with two.
 * "deleted" has three but counts as paused, which is decided first.
 */
const feeds = [
  testFeed({ id: 'silent', title: '张三', folderId: 'gone', failCount: 1 }),
  testFeed({ id: 'old', title: '阿四', folderId: 'Nature', failCount: 3 }),
  testFeed({ id: 'deleted', title: '李五 Lake Notes', failCount: 3, enabled: false }),
  testFeed({ id: 'new', title: '王六 notes on a lake', folderId: 'Nature', failCount: 2 }),
]
/**
 * The ignored item gives "deleted" no time, so it sorts like a feed without items.
 */
const items = [
  testItem({ id: '1', feedId: 'old', publishedAt: 20, status: 'seen' }),
  testItem({ id: '2', feedId: 'new', publishedAt: 30, status: 'seen' }),
  testItem({ id: '3', feedId: 'new', publishedAt: 10 }),
  testItem({ id: '4', feedId: 'deleted', status: 'ignored' }),
]

function listed(filters: Partial<FeedManageFilters>, sort: FeedManageSort = { key: 'time', dir: 'desc' }): string[] {
  const folders = [testFolder({ id: 'Nature' })]
  const rows = manageFeedRows(feeds, items, ALL_FEEDS, { ...defaultManageFilters, ...filters }, sort, folders)
  return rows.map(({ feed }) => feed.id)
}

// Unquoted words match in any order, while quotes make them one term that "notes on a lake"
// doesn't contain.
test.each<[Partial<FeedManageFilters>, string[]]>([
  [{ q: 'LAKE notes' }, ['new', 'deleted']],
  [{ q: '"lake notes"' }, ['deleted']],
  [{ folderIds: [null] }, ['silent', 'deleted']],
  [{ health: 'ok' }, ['new']],
  [{ health: 'failing' }, ['old', 'silent']],
  [{ health: 'paused' }, ['deleted']],
])('the table of feeds can be filtered by %j', (filters, ids) => {
  expect(listed(filters)).toEqual(ids)
})

// Chinese titles sort by their reading: a, li, wang, zhang.
test.each<[FeedManageSort, string[]]>([
  [{ key: 'time', dir: 'desc' }, ['new', 'old', 'silent', 'deleted']],
  [{ key: 'time', dir: 'asc' }, ['old', 'new', 'silent', 'deleted']],
  [{ key: 'name', dir: 'asc' }, ['old', 'deleted', 'new', 'silent']],
])('the table of feeds can be sorted by %j', (sort, ids) => {
  expect(listed({}, sort)).toEqual(ids)
})

test('an age is given in its largest whole unit, and a date has its year only in another year', async () => {
  await i18n.changeLanguage('en')
  const now = new Date(2026, 0, 10).getTime()
  // Ages round down: 86,399,999 ms is one short of a day and gives 23 hours. The negative age is a
  // time in the future.
  const ages = [-5000, 59_999, 60_000, 86_399_999, MONTH_MS - 60_000, MONTH_MS]
  expect(ages.map((age) => formatTimeAgo(now - age, now)).join(', ')).toBe(
    'just now, just now, 1 min ago, 23 hr ago, 29 days ago, 1 month ago',
  )
  expect([now, now - MONTH_MS].map((time) => formatCalendarDate(time, now))).toEqual(['Jan 10', 'Dec 11, 2025'])
})
