/*
 * Runs the feed actions on a small inbox, then reads the newest sonner notice to check its wording
 * and its Undo. State is compared before and after through `stored`, which joins saved feeds and
 * folders with the item statuses held in the store. The two tables cover actions that can be
 * undone and actions that must leave no trace. The last two tests look at what happens between an
 * action and its Undo, and when the time for it runs out.
 */
import { type Action, toast } from 'sonner'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { listFeeds, listFolders } from '../../feeds/feedRepo.ts'
import { refuseWrites, resetInbox } from '../../feeds/testing/testInbox.ts'
import { UNSUBSCRIBE_UNDO_MS, useInboxStore } from '../../feeds/useInboxStore.ts'
import { i18n } from '../../i18n/index.ts'
import {
  changeFeed,
  createFolderAndMove,
  followIntoFolder,
  followIntoNewFolder,
  markFeedsSeenWithUndo,
  moveFeedsToFolder,
  toggleFeedsPaused,
  unsubscribeWithUndo,
} from './feedActions.ts'

const ALL = ['a', 'b', 'c']
const FOLLOWED = { title: 'a', url: 'https://a.example/feed' }
const FRESH = { title: 'Fresh', url: 'https://fresh.example/feed' }

const lastNotice = () => toast.getToasts().at(-1) as { title: string; action?: Action }
/**
 * The comparison covers whole feeds and folders, so an Undo that restores a feed but loses its
 * folder or its paused state fails.
 */
const stored = async () => ({
  feeds: await listFeeds(),
  folders: await listFolders(),
  statuses: useInboxStore.getState().items.map(({ status }) => status),
})

// 'b' starts paused on purpose: toggling all three feeds pauses them, while toggling 'b' alone
// resumes it.
beforeEach(async () => {
  await i18n.changeLanguage('en')
  await resetInbox({
    folders: [{ id: 'Nature' }, { id: 'Print' }],
    feeds: [{ id: 'a', folderId: 'Nature' }, { id: 'b', folderId: 'Print', enabled: false }, { id: 'c' }],
    items: [{ id: 'new' }, { id: 'read', status: 'seen' }],
  })
})

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// Following one known and one new feed names only the new one in the notice, and its Undo must
// leave the known feed in place.
test.each([
  ['Moved to “Print”', () => moveFeedsToFolder(ALL, 'Print')],
  ['Created folder “Birds” and moved the feeds into it', () => createFolderAndMove(ALL, 'Birds')],
  ['Updates paused. No new items will be fetched while paused.', () => toggleFeedsPaused(ALL)],
  ['Updates resumed', () => toggleFeedsPaused(['b'])],
  ['Marked as seen', () => markFeedsSeenWithUndo(ALL)],
  ['Subscribed to “Fresh” in “Uncategorized”', () => followIntoFolder([FOLLOWED, FRESH], null)],
  ['Subscribed to 2 feeds in “Birds”', () => followIntoNewFolder([FRESH, { title: 'x', url: 'rsshub://x' }], 'Birds')],
])('the notice "%s" has an Undo that restores the previous state exactly', async (message, act) => {
  const before = await stored()
  await act()
  expect(lastNotice().title).toBe(message)
  expect(await stored()).not.toEqual(before)
  await lastNotice().action?.onClick(undefined as never)
  expect(await stored()).toEqual(before)
})

// The second entry names the kind of statement and the table whose writes are refused, or is null.
// With inserts into `feeds` refused, the new folder 'Birds' must not be left behind either.
test.each([
  [/^You're already subscribed/, null, () => followIntoNewFolder([FOLLOWED], 'Birds')],
  [/^Marked as seen$/, null, () => markFeedsSeenWithUndo(['c'])],
  [/^Couldn't subscribe: .*disk is full/, ['INSERT', 'feeds'], () => followIntoNewFolder([FRESH], 'Birds')],
  [/^Couldn't create folder: .*disk is full/, ['INSERT', 'feed_folders'], () => createFolderAndMove(ALL, 'Birds')],
  [/^Couldn't save the change: .*disk is full/, ['UPDATE', 'feeds'], () => changeFeed('a', { title: 'Lakes' })],
] as const)('an action that ends in %s changes nothing and offers no Undo', async (message, refused, act) => {
  const before = await stored()
  if (refused) {
    const allow = await refuseWrites(refused[0], refused[1])
    onTestFinished(async () => void (await allow()))
  }
  await act()
  expect([lastNotice().title, lastNotice().action]).toEqual([expect.stringMatching(message), undefined])
  expect(await stored()).toEqual(before)
})

test('the Undo of "Mark as seen" brings back no item that was deleted since', async () => {
  await markFeedsSeenWithUndo(ALL)
  // Changes the item after it was marked as seen. An Undo that wrote the old status back blindly
  // would give 'new' here instead of 'ignored'.
  await useInboxStore.getState().setItemsStatus(['new'], 'ignored')
  await lastNotice().action?.onClick(undefined as never)
  expect((await stored()).statuses).toEqual(['ignored', 'seen'])
})

test('the notice of an unsubscription closes when it can no longer be undone', async () => {
  // Only these two are faked, so everything else that depends on time keeps running.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const dismiss = vi.spyOn(toast, 'dismiss')
  unsubscribeWithUndo(useInboxStore.getState().feeds.slice(0, 2))
  expect(lastNotice().title).toBe('Unsubscribed from 2 feeds')
  // Stops one millisecond short, so the next step pins down the exact moment of closing.
  await vi.advanceTimersByTimeAsync(UNSUBSCRIBE_UNDO_MS - 1)
  expect(dismiss).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  // Looks in the history because a dismissed notice is no longer among those that `getToasts`
  // returns.
  expect(dismiss).toHaveBeenCalledWith(toast.getHistory().at(-1)?.id)
  await expect.poll(async () => (await listFeeds()).map(({ id }) => id)).toEqual(['c'])
})
