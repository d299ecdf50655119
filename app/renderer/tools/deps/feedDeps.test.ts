/*
 * Checks the feed part of the tools' dependencies against the real store and database, and for
 * refreshes against a local feed site. It covers what a caller relies on: changes show in the
 * store, failed ones reject and leave it as it was, and a refresh tells by true or false whether
 * its data can be called current. The refresh tests call the store's init after seeding and before
 * the first refresh.
 */
import { refuseUnusedArgs } from '@quillmere/core/tools/refuseUnusedArgs.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openFeedSite } from '../../feeds/testing/feedSite.ts'
import type { FeedSeed } from '../../feeds/testing/testFeeds.ts'
import { refuseWrites } from '../../feeds/testing/testInbox.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { resetTools } from '../testing/testTools.ts'
import { appToolDeps as deps } from './appToolDeps.ts'

const inbox = useInboxStore.getState

test('changes of feeds and items show in the store, and one that cannot be stored rejects with its reason', async () => {
  await resetTools({
    folders: [{ id: 'nature' }],
    feeds: [{ id: 'lakes', folderId: 'nature' }],
    items: [{ id: 'ice' }],
  })
  await deps.updateFeeds(['lakes'], { title: 'A &amp; B' })
  await deps.setFeedItemStatus('ice', 'seen')
  const shown = { feeds: [{ enabled: true, folderId: 'nature' }], items: [{ status: 'seen' }], unseenTodayCount: 0 }
  expect(inbox()).toMatchObject(shown)

  // From here on updates of both tables fail. Deleting an item fails too, so it must be an update
  // of the row and not its removal.
  for (const table of ['feeds', 'feed_items']) onTestFinished(await refuseWrites('UPDATE', table))
  await expect(deps.updateFeeds(['lakes'], { paused: true })).rejects.toThrow('disk is full')
  await expect(deps.updateFeeds(['lakes'], { folderId: null })).rejects.toThrow('disk is full')
  await expect(deps.deleteFeedItems(['ice'], refuseUnusedArgs({}, [], 'en'))).rejects.toThrow('disk is full')
  // The same expectation as before the failures: the store must not keep a change that was not
  // stored.
  expect(inbox()).toMatchObject(shown)
  expect(await deps.listFeeds()).toMatchObject([{ title: 'A & B', enabled: true, folderId: 'nature' }])
})

test('an item is saved although it is older than those in memory, and again when its source was deleted', async () => {
  // Enough newer items to push the old one out of what the store holds, so saving must find it in
  // the database.
  const newer = Array.from({ length: 3000 }, (_, index) => ({ id: `new ${index}` }))
  // Marked as saved, but its book does not exist, so the first call creates one and the second
  // returns that same book.
  const old = {
    id: 'old',
    fetchedAt: 1,
    contentHtml: '<p>Thin ice.</p>',
    status: 'saved',
    savedBookId: 'gone',
  } as const
  await resetTools({ feeds: [{ id: 'lakes' }], items: [...newer, old, { id: 'deleted', status: 'ignored' }] })
  const saved = await deps.saveFeedItemAsBook('old')
  const [book] = useBookStore.getState().books
  expect([book?.title, saved]).toEqual(['old', { bookId: book?.id, created: true }])
  expect(await deps.saveFeedItemAsBook('old')).toEqual({ bookId: book?.id, created: false })
  await expect(deps.saveFeedItemAsBook('deleted')).rejects.toThrow('This item is no longer in your feeds.')
})

test('a refresh that outlasts the wait says so, and goes on', async () => {
  const site = await openFeedSite()
  onTestFinished(() => void site.close())
  // The answer takes 300 ms and the first wait lasts 1 ms, so that wait must end with false while
  // the fetch is still running.
  const url = site.publish('/feed', { title: 'Lakes', entries: [{ title: 'Ice' }] }, { delayMs: 300 })
  await resetTools({ feeds: [{ id: 'lakes', url, lastFetchedAt: 1 }] })
  await inbox().init()
  expect(await deps.refreshDueFeeds(1)).toBe(false)
  // No further refresh is asked for here, so the item can only come from the one that went on.
  await vi.waitFor(async () => expect(await deps.listFeedItems({})).toMatchObject([{ title: 'Ice' }]), 10_000)
  expect(await deps.refreshDueFeeds(10_000)).toBe(true)
})

test('a refresh fails when no due feed could be fetched, but not because of one dead feed', async () => {
  const site = await openFeedSite()
  onTestFinished(() => void site.close())
  const [gone, alive] = [`${site.origin}/gone`, site.publish('/alive', { title: 'Rivers' })]
  const refresh = async (...feeds: FeedSeed['feeds'] & {}) => {
    await resetTools({ feeds })
    await inbox().init()
    // Asks twice because the second call comes right after an attempt: a dead feed must not pass
    // as up to date just because it was tried a moment ago.
    return [await deps.refreshDueFeeds(10_000), await deps.refreshDueFeeds(10_000)]
  }
  expect(await refresh({ id: 'gone', url: gone, lastFetchedAt: 1 })).toEqual([false, false])
  const living = { id: 'alive', url: alive, lastFetchedAt: 1 }
  expect(await refresh(living, { id: 'gone', url: gone, lastFetchedAt: 1 })).toEqual([true, true])
  // The living feed was fetched just now, and the dead one already carries an error from earlier.
  // That known failure alone does not make the refresh fail.
  const resting = { ...living, lastFetchedAt: Date.now() }
  expect(await refresh(resting, { id: 'gone', url: gone, lastFetchedAt: 1, lastError: 'HTTP 404' })).toEqual([
    true,
    true,
  ])
})
