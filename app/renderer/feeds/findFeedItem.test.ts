/*
 * Checks the lookup of a cited item against the database, passing no loaded items so that the
 * answer cannot come from memory. Only setTimeout is faked, so the test decides when a kept answer
 * expires.
 */
import { expect, test, vi } from 'vitest'
import { getDb } from '../db/index.ts'
import { database, resetLibrary } from '../library/testing/testLibrary.ts'
import { findFeedItemById } from './findFeedItem.ts'

test('a cited item is found by its whole id, and the answer is kept for half a minute', async () => {
  await resetLibrary([])
  await getDb()
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const item = (id: string) => ({ id, feed_id: 'feed', guid: id, title: `Item ${id}`, fetched_at: 1 })
  await database.insert('feeds', [{ id: 'feed', title: 'Feed', url: 'https://example.org/feed', created_at: 1 }])
  await database.insert('feed_items', [item('abc1')])
  expect(await findFeedItemById('abc', [])).toBeNull()

  // The item exists now, but the earlier null is still kept and is returned until its timer fires
  // at 30,000 ms.
  await database.insert('feed_items', [item('abc')])
  expect(await findFeedItemById('abc', [])).toBeNull()
  vi.advanceTimersByTime(30_000)
  expect(await findFeedItemById('abc', [])).toMatchObject({ title: 'Item abc' })
  vi.useRealTimers()
})
