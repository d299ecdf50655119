/*
 * Checks which ids, fields and counts the feed queries return for a few hand-made items. One set
 * of items is loaded once and read by the whole table of search cases, while the later tests each
 * call queriesOn for items of their own. The feed named "empty" gets no items, so that counting
 * nothing is covered too.
 */
import { expect, test } from 'vitest'
import type { Row } from '../db/connection.ts'
import { newestDatabase } from '../db/testing/databaseAt.ts'
import { feedQueries } from './feedQueries.ts'
import type { FeedItemQuery } from './records.ts'

const ids = (records: ReadonlyArray<{ id: string }>) => records.map(({ id }) => id)

/**
 * The spread comes last, so a value given by the test wins over the default feed, guid, title and
 * arrival time 1.
 */
async function queriesOn(items: Row[]) {
  const { connection, insert } = await newestDatabase()
  await insert(
    'feeds',
    ['lakes', 'print', 'empty'].map((id) => ({ id, title: id, url: id, created_at: 1 })),
  )
  await insert(
    'feed_items',
    items.map((item) => ({ feed_id: 'lakes', guid: item.id, title: item.id, fetched_at: 1, ...item })),
  )
  return feedQueries(connection)
}

const searched = await queriesOn([
  { id: 'a', title: '100% ice', fetched_at: 1 },
  { id: 'b', title: 'Ice', summary: 'Thin and 1000 m wide', fetched_at: 2, status: 'seen' },
  { id: 'c', feed_id: 'print', title: 'Москва, İzmir, ΟΔΟΣ', fetched_at: 3, status: 'ignored' },
  { id: 'd', feed_id: 'print', title: 'Straße 湖水', summary: 'École [é]*? ^-', fetched_at: 3 },
])

// Wildcard characters must match literally: "100%" must not find the "1000" in b, nor "É*e" the
// "École" in d. An empty feedIds finds nothing, while an empty statuses sets no limit.
test.each<[FeedItemQuery, string[]]>([
  [{}, ['c', 'd', 'b', 'a']],
  [{ query: '100%' }, ['a']],
  [{ query: '_' }, []],
  [{ query: 'ICE "thin and"' }, ['b']],
  [{ query: 'Москва мОСКВА İzmir οδος οδοσ' }, ['c']],
  [{ query: 'École éCOLE STRAßE 湖水' }, ['d']],
  [{ query: '"[É]*? ^-"' }, ['d']],
  [{ query: 'É*e' }, []],
  [{ query: 'É?ole' }, []],
  [{ feedIds: [], query: 'ice' }, []],
  [{ feedId: 'lakes', statuses: [] }, ['b', 'a']],
  [{ feedIds: ['lakes'], statuses: ['seen', 'ignored'] }, ['b']],
  [{ since: 1, until: 2, limit: 1 }, ['b']],
])('the query %j finds the items %j', async (query, found) => {
  expect(ids(await searched.listFeedItems(query))).toEqual(found)
})

test('items are listed and counted between two arrival times, both included', async () => {
  const feeds = await queriesOn([
    { id: 'deleted', fetched_at: 4, status: 'ignored' },
    { id: 'b', fetched_at: 3, status: 'saved', saved_book_id: 'book' },
    { id: 'a', fetched_at: 2 },
    { id: 'early', fetched_at: 1 },
  ])
  expect(ids(await feeds.listFeedItemsFetchedBetween(2, 3))).toEqual(['a', 'b'])
  // Unseen counts a and early at any time; today counts the arrivals at 2, 3 and 4, even the
  // ignored one.
  expect(await feeds.countFeedUpdates(2, 4)).toEqual([{ feedId: 'lakes', unseen: 2, today: 3 }])
  expect(await feeds.countFeedItems('lakes')).toEqual({ total: 4, saved: 1 })
  expect(await feeds.countFeedItems('empty')).toEqual({ total: 0, saved: 0 })
  expect(await feeds.latestFeedItemFetchedAt()).toBe(3)
})

// The id "Ab2" stays out because the range of ids compares upper and lower case as different.
test('an item is found by the start of its id, without its content and with a known status', async () => {
  const feeds = await queriesOn([{ id: 'ab1', status: 'starred', content_html: '<p>Ice</p>' }, { id: 'Ab2' }])
  const unset = { link: null, summary: null, publishedAt: null, savedBookId: null }
  expect(await feeds.findFeedItemsByIdPrefix('ab')).toEqual([
    { id: 'ab1', feedId: 'lakes', title: 'ab1', fetchedAt: 1, status: 'unseen', ...unset },
  ])
  // As a LIKE pattern, "a_" would match the start of "ab1".
  for (const prefix of ['', '%', 'a_']) expect(await feeds.findFeedItemsByIdPrefix(prefix)).toEqual([])
  expect([await feeds.getFeedItemContent('ab1'), await feeds.getFeedItemContent('Ab2')]).toEqual(['<p>Ice</p>', null])
})
