/*
 * Runs the statements on feeds and items against a test database and checks the rows they return,
 * together with the decoding that titles and summaries get on the way out. Each database test
 * first calls resetInbox, with the feeds or items it needs. Seeded times sit exactly on a limit or
 * one millisecond past it.
 */
import { expect, test } from 'vitest'
import { database } from '../library/testing/testLibrary.ts'
import type { FeedPatch } from './feed.ts'
import * as feedRepo from './feedRepo.ts'
import { buildListItemsQuery, buildUpdateFeedSql } from './feedStatements.ts'
import { decodeHtmlEntities } from './htmlEntities.ts'
import * as itemRepo from './itemRepo.ts'
import { INBOX_STATUSES } from './store/inboxLists.ts'
import { testItem } from './testing/testFeeds.ts'
import { resetInbox } from './testing/testInbox.ts'

const ids = (records: ReadonlyArray<{ id: string }>) => records.map(({ id }) => id)
const HOUR = 3_600_000

// Three passes undo three levels, so the text escaped four times keeps one. In the last row,
// 1114112 is one past the highest code point, and names are matched by case.
test.each([
  ['A &amp;amp; B &eacute;&#x4E2D;&#25991;', 'A & B é中文'],
  ['&amp;amp;amp;amp;', '&amp;'],
  ['&#0; &#xD800; &#1114112; &AMP; &hearts; &constructor;', '&#0; &#xD800; &#1114112; &AMP; &hearts; &constructor;'],
])('the stored title %s is shown as %s', (stored, read) => {
  expect(decodeHtmlEntities(stored)).toBe(read)
})

test('rows that other programs wrote with unknown values can still be read, and an icon that is an SVG is left out', async () => {
  await resetInbox({
    feeds: [{ id: 'a', title: 'A &amp; B', iconDataUrl: 'data:image/svg+xml;base64,PHN2Zy8+' }],
    items: [{ id: 'i', summary: '1 &lt; 2', contentHtml: '&lt;' }],
  })
  // Only 1 reads as enabled, so 2 becomes false. Content, unlike title and summary, comes back
  // undecoded.
  await database.connection.execute("UPDATE feeds SET enabled = 2; UPDATE feed_items SET status = 'starred'")
  expect(await feedRepo.listFeeds()).toMatchObject([{ title: 'A & B', enabled: false, iconDataUrl: null }])
  expect(await itemRepo.listItemsById(['i'])).toMatchObject([{ status: 'unseen', summary: '1 < 2' }])
  expect(await itemRepo.readItemContent('i')).toBe('&lt;')
})

test('a feed is due when its interval has passed, by hand after a minute, unless it is paused or told to wait', async () => {
  // At two hours, "hourly" is due to the millisecond and "recent" is 1 ms short. By hand, 60,000
  // ms is enough and 59,999 is not, unless the last fetch failed.
  const feeds = [
    { id: 'new', lastFetchedAt: null },
    { id: 'hourly', lastFetchedAt: HOUR },
    { id: 'recent', lastFetchedAt: HOUR + 1 },
    { id: 'daily', lastFetchedAt: 0, intervalMin: 1440 },
    { id: 'paused', lastFetchedAt: null, enabled: false },
    { id: 'waiting', lastFetchedAt: 0, failCount: 1 },
    { id: 'waited', lastFetchedAt: 2 * HOUR - 60_000 },
    { id: 'just now', lastFetchedAt: 2 * HOUR - 59_999 },
    { id: 'failed just now', lastFetchedAt: 2 * HOUR, failCount: 1 },
  ]
  await resetInbox({ feeds })
  // A wait that ends exactly now is over; one that ends 1 ms later holds the feed back even by
  // hand.
  feedRepo.feedWaits.set('waiting', 2 * HOUR + 1).set('waited', 2 * HOUR)
  expect(ids(await feedRepo.listDueFeeds(2 * HOUR))).toEqual(['new', 'hourly'])
  const byHand = await feedRepo.listDueFeeds(2 * HOUR, { byHand: true })
  expect(ids(byHand)).toEqual(['new', 'hourly', 'recent', 'daily', 'waited', 'failed just now'])
})

test('a patch sets only the fields that can change', async () => {
  await resetInbox()
  const feed = await feedRepo.insertFeed({ title: 'A', url: 'u', siteUrl: 's' })
  // The id and creation time have no entry in the column table, and undefined is skipped, so no
  // assignment is left.
  const fixed = { id: 'other', createdAt: 1, title: undefined } as unknown as FeedPatch
  expect(buildUpdateFeedSql(feed.id, fixed)).toBeNull()
  await feedRepo.updateFeed(feed.id, { ...fixed, enabled: false, siteUrl: null })
  expect(await feedRepo.listFeeds()).toEqual([{ ...feed, enabled: false, siteUrl: null }])
})

test('more items than one statement takes are stored once, marked and archived', async () => {
  await resetInbox({ feeds: [{ id: 'feed' }] })
  const entries = Array.from({ length: 1234 }, (_, index) => testItem({ id: `${index}` }))
  // The count looks for the newly made ids, so the five repeats, which were not stored, add
  // nothing.
  expect(await itemRepo.insertItemsIgnore('feed', [...entries, ...entries.slice(0, 5)])).toBe(1234)
  const stored = await itemRepo.listItems()
  await itemRepo.setItemsStatus(ids(stored.slice(1)), 'seen')
  expect(await itemRepo.countUnseenSince(0)).toBe(1)
  await itemRepo.setItemStatus(stored[1]?.id ?? '', 'saved')
  // The cutoff is exclusive and one call gives its items the same fetchedAt. Below, the saved item
  // is spared: 1234 - 1 = 1233, in slices of 500, 500 and 233.
  expect(await itemRepo.archiveOlderThan(stored[0]?.fetchedAt ?? 0)).toBe(0)
  expect(await itemRepo.archiveOlderThan(Date.now() + 1)).toBe(1233)
})

test('the newest items are found by their index, without sorting the table', async () => {
  await resetInbox()
  await itemRepo.createItemIndexes()
  const { sql, params } = buildListItemsQuery({ statuses: INBOX_STATUSES, limit: 3000 })
  const plan = await database.connection.select(`EXPLAIN QUERY PLAN ${sql}`, params)
  // A sort would add a second step to the plan.
  expect(plan.map(({ detail }) => detail)).toEqual(['SCAN feed_items USING INDEX idx_feed_items_time'])
})
