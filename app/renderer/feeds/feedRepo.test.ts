import { expect, test } from 'vitest'
import { database } from '../library/testing/testLibrary.ts'
import type { FeedPatch } from './feed.ts'
import * as feedRepo from './feedRepo.ts'
import { buildListItemsQuery, buildUpdateFeedSql, type FeedItemQuery } from './feedStatements.ts'
import { decodeHtmlEntities } from './htmlEntities.ts'
import * as itemRepo from './itemRepo.ts'
import { INBOX_STATUSES } from './store/inboxLists.ts'
import { testItem } from './testing/testFeeds.ts'
import { resetInbox } from './testing/testInbox.ts'

const ids = (records: ReadonlyArray<{ id: string }>) => records.map(({ id }) => id)
const HOUR = 3_600_000

test.each([
  ['A &amp;amp; B &eacute;&#x4E2D;&#25991;', 'A & B é中文'],
  ['&amp;amp;amp;amp;', '&amp;'],
  ['&#0; &#xD800; &#1114112; &AMP; &hearts; &constructor;', '&#0; &#xD800; &#1114112; &AMP; &hearts; &constructor;'],
])('%s reads as %s', (stored, read) => {
  expect(decodeHtmlEntities(stored)).toBe(read)
})

test('rows of other programs are read leniently', async () => {
  await resetInbox({
    feeds: [{ id: 'a', title: 'A &amp; B' }],
    items: [{ id: 'i', summary: '1 &lt; 2', contentHtml: '&lt;' }],
  })
  await database.connection.execute("UPDATE feeds SET enabled = 2; UPDATE feed_items SET status = 'starred'")
  expect(await feedRepo.listFeeds()).toMatchObject([{ title: 'A & B', enabled: false }])
  expect(await itemRepo.findItemsByIdPrefix('i')).toMatchObject([
    { status: 'unseen', summary: '1 < 2', contentHtml: '&lt;' },
  ])
})

test('a feed is due when its interval has passed, unless it is paused', async () => {
  const feeds = [
    { id: 'new', lastFetchedAt: null },
    { id: 'hourly', lastFetchedAt: HOUR },
    { id: 'recent', lastFetchedAt: HOUR + 1 },
    { id: 'daily', lastFetchedAt: 0, intervalMin: 1440 },
    { id: 'paused', lastFetchedAt: null, enabled: false },
  ]
  await resetInbox({ feeds })
  expect(ids(await feedRepo.listDueFeeds(2 * HOUR))).toEqual(['new', 'hourly'])
})

test('a patch sets only the fields that can change', async () => {
  await resetInbox()
  const feed = await feedRepo.insertFeed({ title: 'A', url: 'u', siteUrl: 's' })
  const fixed = { id: 'other', createdAt: 1, title: undefined } as unknown as FeedPatch
  expect(buildUpdateFeedSql(feed.id, fixed)).toBeNull()
  await feedRepo.updateFeed(feed.id, { ...fixed, enabled: false, siteUrl: null })
  expect(await feedRepo.listFeeds()).toEqual([{ ...feed, enabled: false, siteUrl: null }])
})

test.each<[FeedItemQuery, string[]]>([
  [{}, ['c', 'b', 'a']],
  [{ query: '100%' }, ['a']],
  [{ query: '_' }, []],
  [{ query: 'ICE "thin and"' }, ['b']],
  [{ feedIds: [], query: 'ice' }, []],
  [{ feedIds: ['lakes'], statuses: ['seen', 'ignored'] }, ['b']],
  [{ since: 1, until: 2, limit: 1 }, ['b']],
])('searching items for %j', async (query, found) => {
  await resetInbox({
    feeds: [{ id: 'lakes' }, { id: 'print' }],
    items: [
      { id: 'a', title: '100% ice', fetchedAt: 1 },
      { id: 'b', title: 'Ice', summary: 'Thin and 1000 m wide', fetchedAt: 2, status: 'seen' },
      { id: 'c', feedId: 'print', fetchedAt: 3, status: 'ignored' },
    ],
  })
  expect(ids(await itemRepo.searchItems(query))).toEqual(found)
})

test('arrivals are listed and counted between two times, both included', async () => {
  await resetInbox({
    feeds: [{ id: 'lakes' }, { id: 'empty' }],
    items: [
      { id: 'deleted', fetchedAt: 4, status: 'ignored' },
      { id: 'b', fetchedAt: 3, status: 'saved', savedBookId: 'book' },
      { id: 'a', fetchedAt: 2 },
      { id: 'early', fetchedAt: 1 },
    ],
  })
  expect(ids(await itemRepo.listItemsFetchedBetween(2, 3))).toEqual(['a', 'b'])
  expect(await itemRepo.countUpdatesByFeed(2, 4)).toEqual([{ feedId: 'lakes', unseen: 2, today: 3 }])
  expect(await itemRepo.countItemsByFeed('lakes')).toEqual({ total: 4, saved: 1 })
  expect(await itemRepo.latestFetchedAt()).toBe(3)
})

test('more items than one statement takes are stored once, marked and archived', async () => {
  await resetInbox({ feeds: [{ id: 'feed' }] })
  const entries = Array.from({ length: 1234 }, (_, index) => testItem({ id: `${index}` }))
  expect(await itemRepo.insertItemsIgnore('feed', [...entries, ...entries.slice(0, 5)])).toBe(1234)
  const stored = await itemRepo.listItems()
  await itemRepo.setItemsStatus(ids(stored.slice(1)), 'seen')
  expect(await itemRepo.countUnseenSince(0)).toBe(1)
  await itemRepo.setItemStatus(stored[1]?.id ?? '', 'saved')
  expect(await itemRepo.archiveOlderThan(stored[0]?.fetchedAt ?? 0)).toBe(0)
  expect(await itemRepo.archiveOlderThan(Date.now() + 1)).toBe(1233)
})

test('the newest items are found by their index, without sorting the table', async () => {
  await resetInbox()
  await itemRepo.createItemIndexes()
  const { sql, params } = buildListItemsQuery({ statuses: INBOX_STATUSES, limit: 3000 })
  const plan = await database.connection.select(`EXPLAIN QUERY PLAN ${sql}`, params)
  expect(plan.map(({ detail }) => detail)).toEqual(['SCAN feed_items USING INDEX idx_feed_items_time'])
})
