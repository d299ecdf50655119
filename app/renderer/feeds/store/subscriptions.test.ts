// Following, refreshing and giving up feeds, on a real database and a stand-in site.

import { toast } from 'sonner'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { database } from '../../library/testing/testLibrary.ts'
import { finishWork } from '../../platform/ending.ts'
import { saveRsshubInstance } from '../rsshub.ts'
import { openFeedSite, rssText } from '../testing/feedSite.ts'
import { refuseWrites, resetInbox } from '../testing/testInbox.ts'
import { UNSUBSCRIBE_UNDO_MS, useInboxStore } from '../useInboxStore.ts'
import { INBOX_ITEM_LIMIT } from './inboxLists.ts'

const site = await openFeedSite()
const { origin } = site
const inbox = useInboxStore.getState
/**
 * Read anew at each call, so that it can be used in polls.
 */
const titles = (list: 'feeds' | 'items') => inbox()[list].map(({ title }) => title)
const storedFeedIds = async () => (await database.rows('feeds')).map(({ id }) => id)
/**
 * Serves a feed under its name and returns its address. An entry has just a title, and one titled
 * like a seeded item, such as 'ice', counts as that item.
 */
const publish = (name: string, ...entries: string[]) =>
  site.publish(`/${name}`, { title: name, entries: entries.map((title) => ({ title })) })

// `refreshNow` does nothing until `init` has created the scheduler. Waiting for a pass here keeps
// the start of the scheduler out of the requests that the tests count.
beforeAll(async () => {
  await resetInbox()
  await inbox().init()
  await inbox().refreshNow()
})
beforeEach(async () => {
  // Changes the site in place, since its address and the helpers above stay in use for the whole
  // run.
  Object.assign(site, { answers: {}, requests: [] })
  // The space in ' Water' is intended: the import below must match folder names regardless of
  // outer spaces.
  await resetInbox({
    folders: [{ id: 'water', name: ' Water' }],
    feeds: [
      { id: 'lakes', url: `${origin}/lakes`, folderId: 'water' },
      { id: 'print', url: `${origin}/print` },
    ],
    items: [{ id: 'ice' }, { id: 'ink', feedId: 'print' }],
  })
})
// Undone even when a test fails halfway, or fake timers and spies would leak into the next one.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})
afterAll(() => site.close())

test('a pasted page becomes a feed with its title, icon and first items, once', async () => {
  site.answers['/'] = `<link rel="alternate" type="application/rss+xml" href="${publish('Rivers', 'Floods')}">`
  // The single byte 'a' is 'YQ==' in base64, which is what the data URL below ends with.
  site.answers['/favicon.ico'] = [200, 'image/png', 'a']
  const { id } = await inbox().addFeed(origin, 'water')
  await expect
    .poll(() => inbox().feeds.at(-1))
    .toMatchObject({
      id,
      title: 'Rivers',
      url: `${origin}/Rivers`,
      siteUrl: `${origin}/`,
      folderId: 'water',
      iconDataUrl: 'data:image/png;base64,YQ==',
      lastFetchedAt: expect.any(Number),
    })
  // The items that a new feed starts with arrive as seen, so following it does not raise the
  // number of unseen items.
  expect(inbox().items[0]).toMatchObject({ title: 'Floods', status: 'seen' })
  // The first address leads to the feed just added through its page, the second is the address of
  // a seeded feed itself.
  for (const address of [origin, `${origin}/print`])
    await expect(inbox().addFeed(address)).rejects.toThrow("You're already subscribed to all of these feeds")
})

test('a site without a feed and a route that fails add nothing; a route that works is stored as a route', async () => {
  saveRsshubInstance(origin)
  await expect(inbox().addFeed(origin)).rejects.toThrow("Couldn't open this address (HTTP 404)")
  site.answers['/'] = '<p>No feed.</p>'
  await expect(inbox().addFeed(origin)).rejects.toThrow('This site has no public feed')
  await expect(inbox().addFeed('rsshub://Rivers')).rejects.toThrow("Couldn't fetch this RSSHub route: ")
  // None of the three failures may leave a row behind.
  expect(await storedFeedIds()).toEqual(['lakes', 'print'])
  publish('Rivers', 'Floods')
  // The spaces around the route are dropped, and the route itself is stored, not the address on
  // the instance, so it does not depend on which instance is set.
  expect(await inbox().addFeed(' rsshub://Rivers ')).toMatchObject({ title: 'Rivers', url: 'rsshub://Rivers' })
  expect(titles('items')).toContain('Floods')
})

test.each([
  ['pasted', '/pond'],
  ['announced by a page', '/page'],
  ['found at the usual path of its site', '/'],
  ['a route', 'rsshub://pond'],
])('a feed that is %s is requested once', async (_name, typed) => {
  saveRsshubInstance(origin)
  site.answers['/page'] = `<link rel="alternate" type="application/rss+xml" href="${publish('pond', 'Frogs')}">`
  // This is the usual path that is tried for a site whose start page has no answer.
  publish('feed', 'Frogs')
  await inbox().addFeed(typed.startsWith('/') ? origin + typed : typed)
  expect(titles('items')).toContain('Frogs')
  // Each case uses one of the two addresses. A single request shows that the answer received while
  // looking for the feed also supplies its first items.
  expect(site.requests.filter(({ url }) => url === '/pond' || url === '/feed')).toHaveLength(1)
})

test('an announced feed that is down is added under the name of its host, with its error', async () => {
  site.answers['/'] = '<link rel="alternate" type="application/rss+xml" href="/down">'
  await inbox().addFeed(origin)
  // Nothing is served at '/down', so the first fetch fails. The feed has no title to offer, and
  // the host stands in for it.
  expect(inbox().feeds.at(-1)).toMatchObject({ title: '127.0.0.1', failCount: 1, lastError: 'HTTP 404' })
})

test('an import follows each new address once, into its folder, and fetches it', async () => {
  const entry = (title: string, folder?: string) => ({ title, url: publish(title, `Of ${title}`), folder })
  // 'print' is followed already, so its folder must not be created, and the second 'a' repeats an
  // address. That leaves a, b, c and d.
  const entries = [
    entry('print', 'Unused'),
    entry('a', 'Water '),
    entry('a'),
    entry('b', 'New'),
    entry('c', 'New'),
    entry('d'),
  ]
  // The folder given here is for entries that name none, which is just 'd'.
  const ids = await inbox().importFeeds(entries, 'water')
  const { feeds, folders } = inbox()
  const folderName = (folderId: string | null) => folders.find(({ id }) => id === folderId)?.name
  // The two seeded feeds come first and are skipped. 'Water ' has found the existing folder, and
  // 'b' and 'c' share the new one.
  expect(feeds.slice(2).map(({ id, folderId }) => [id, folderName(folderId)])).toEqual(
    [' Water', 'New', 'New', ' Water'].map((name, index) => [ids[index], name]),
  )
  expect(folders).toHaveLength(2)
  // The import returns before its feeds are fetched, so the end of loading tells when their items
  // are there.
  await expect.poll(() => inbox().loading, { timeout: 10_000 }).toBe(false)
  expect(titles('items').sort()).toEqual(['Of a', 'Of b', 'Of c', 'Of d', 'ice', 'ink'])
  expect(await inbox().importFeeds(entries)).toEqual([])
})

test('an import does not wait for a feed that does not respond, and can be undone meanwhile', async () => {
  // Holds the request open until the test resolves it, so the fetch is surely still running when
  // the feed is deleted.
  const silence = Promise.withResolvers<string>()
  site.answers['/silent'] = () => silence.promise
  const ids = await inbox().importFeeds([{ title: 'silent', url: `${origin}/silent` }])
  expect([inbox().loading, titles('feeds')]).toEqual([true, ['lakes', 'print', 'silent']])
  await inbox().deleteFeeds(ids)
  // The answer arrives for a feed that is gone, and must bring back neither the feed nor its item.
  silence.resolve(rssText({ title: 'silent', entries: [{ title: 'Late' }] }))
  await inbox().refreshNow()
  expect([titles('feeds'), titles('items')]).toEqual([
    ['lakes', 'print'],
    ['ice', 'ink'],
  ])
})

test('a quiet feed keeps its newest item loaded, however many newer ones the others have', async () => {
  const quiet = { feedId: 'quiet', fetchedAt: 9 }
  await resetInbox({
    feeds: [{ id: 'busy' }, { id: 'quiet' }, { id: 'empty' }],
    items: [
      ...Array.from({ length: INBOX_ITEM_LIMIT + 1 }, (_, index) => ({ id: `${index}` })),
      { id: 'older', ...quiet, publishedAt: 1 },
      { id: 'newest', ...quiet, publishedAt: 2 },
      { id: 'deleted', ...quiet, publishedAt: 3, status: 'ignored' },
    ],
  })
  // The busy feed has one item more than the limit and fills it alone. Past the limit comes only
  // 'newest': 'older' is not the latest of its feed, and 'deleted' does not count although it was
  // published later.
  expect(titles('items').slice(INBOX_ITEM_LIMIT)).toEqual(['newest'])
})

test('an import that could store no feed says why', async () => {
  // The table stays locked until `allowWrites` is called, so that has to happen before the next
  // test seeds its feeds.
  const allowWrites = await refuseWrites('INSERT', 'feeds')
  await expect(inbox().importFeeds([{ title: 'a', url: publish('a') }])).rejects.toThrow('disk is full')
  await allowWrites()
})

test('a refresh fetches the new items of due feeds, and clears the error of a feed that works again', async () => {
  // A last fetch at 1 ms after the epoch makes a feed due.
  await inbox().updateFeed('lakes', { lastFetchedAt: 1 })
  await inbox().updateFeed('print', { lastFetchedAt: 1, failCount: 3, lastError: 'HTTP 500' })
  publish('lakes', 'Thaw', 'ice')
  publish('print', 'ink')
  await inbox().refreshNow()
  // 'ice' and 'ink' are stored already, so of the three published entries only 'Thaw' is added.
  expect(titles('items')).toEqual(['Thaw', 'ice', 'ink'])
  expect(inbox()).toMatchObject({ loading: false, unseenTodayCount: 3, feeds: [{}, { failCount: 0, lastError: null }] })
  // Both feeds have just been fetched and are not due, so the count of requests stays at 2.
  await inbox().refreshNow()
  expect(site.requests).toHaveLength(2)
})

test('only a refresh by hand fetches a feed again that has just failed', async () => {
  // Both feeds were fetched just now and only 'lakes' failed, so the pass by hand must make
  // exactly one request.
  await inbox().updateFeed('lakes', { lastFetchedAt: Date.now(), failCount: 1, lastError: 'Offline' })
  await inbox().updateFeed('print', { lastFetchedAt: Date.now() })
  publish('lakes', 'Thaw')
  await inbox().refreshNow()
  expect(site.requests).toEqual([])
  await inbox().refreshNow({ byHand: true })
  expect([site.requests.length, inbox().feeds[0]?.lastError]).toEqual([1, null])
})

test('new items are shown while a feed that does not respond still delays the refresh', async () => {
  const silence = Promise.withResolvers<string>()
  site.answers['/print'] = () => silence.promise
  publish('lakes', 'Thaw')
  for (const id of ['lakes', 'print']) await inbox().updateFeed(id, { lastFetchedAt: 1 })
  // Not awaited, because the pass cannot end before the silent feed is answered.
  const pass = inbox().refreshNow()
  // Gathered items are shown by a timer that takes a second or more, longer than a poll waits by
  // default.
  await expect.poll(() => titles('items'), { timeout: 10_000 }).toContain('Thaw')
  expect(inbox().loading).toBe(true)
  // Lets the pass end within this test, so that it does not run on into the next one.
  silence.resolve('')
  await pass
})

test('a retry fetches a feed that is not due, and says how it went', async () => {
  expect(await inbox().retryFeed('lakes')).toEqual({ ok: false, error: 'HTTP 404' })
  publish('lakes', 'Thaw')
  expect(await inbox().retryFeed('lakes')).toEqual({ ok: true })
  expect(titles('items')).toContain('Thaw')
  // An unknown feed is refused before any request, with a message of its own.
  expect(await inbox().retryFeed('gone')).toEqual({ ok: false, error: 'This feed no longer exists.' })
})

test('a feed whose items cannot be read did not freeze the page', async () => {
  publish('lakes', 'Thaw')
  vi.spyOn(Date, 'parse').mockImplementationOnce(() => {
    throw new RangeError('Too deep')
  })
  await inbox().retryFeed('lakes')
  // `init` looks for a feed whose reading was never finished. A count that stays at 1 shows that
  // an error in reading counts as finished.
  await inbox().init()
  expect(inbox().feeds[0]).toMatchObject({ failCount: 1, lastError: 'Too deep' })
})

test('the feed that froze the last page is shown as failing, until it can be read', async () => {
  const lakes = () => inbox().feeds.find(({ id }) => id === 'lakes')
  publish('lakes', 'Thaw')
  // A page that freezes while it reads an item gets no further than this.
  vi.spyOn(Storage.prototype, 'removeItem').mockImplementationOnce(() => {})
  await inbox().retryFeed('lakes')
  // The removal was skipped once, so the mark of the unfinished reading is still there, as after a
  // real freeze, and `init` records the feed as failing.
  await inbox().init()
  expect(lakes()).toMatchObject({ failCount: 3, lastError: 'Reading its items froze the window' })
  expect(await inbox().retryFeed('lakes')).toEqual({ ok: true })
  // The successful retry removed the mark, so another `init` must not report the feed again.
  await inbox().init()
  expect(lakes()).toMatchObject({ failCount: 0, lastError: null })
})

test('an unsubscribed feed is hidden from loads and passes until it is undone', async () => {
  // Makes the feed due, so that the pass would request it if it were not waiting to be deleted.
  await inbox().updateFeed('lakes', { lastFetchedAt: 1 })
  const { feeds, items } = inbox()
  inbox().setFilters({ feedIds: ['lakes', 'print'] })
  const undo = inbox().unsubscribeFeeds(['lakes'])
  // Each of these could bring the feed back from the database, where it still exists until the
  // time to undo is over.
  await Promise.all([inbox().loadFeeds(), inbox().loadItems(), inbox().refreshNow()])
  expect([titles('feeds'), titles('items'), inbox().filters.feedIds, site.requests]).toEqual([
    ['print'],
    ['ink'],
    ['print'],
    [],
  ])
  undo()
  await expect.poll(inbox).toMatchObject({ feeds, items })
})

test.each([
  ['its time is up', () => vi.advanceTimersByTimeAsync(UNSUBSCRIBE_UNDO_MS)],
  ['the application ends', finishWork],
])('an unsubscribed feed is deleted with its items when %s', async (_name, end) => {
  // Must come before unsubscribing, which starts the timer. Only these two functions are faked, so
  // that the rest of the work goes on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const onCommit = vi.fn()
  const undo = inbox().unsubscribeFeeds(['lakes'], onCommit)
  await end()
  // Too late to undo: the deletion must stand, and running the remaining timers must not commit it
  // a second time.
  undo()
  await vi.runAllTimersAsync()
  expect(onCommit).toHaveBeenCalledOnce()
  expect([await storedFeedIds(), await database.rows('feed_items')]).toMatchObject([['print'], [{ id: 'ink' }]])
})

test.each([
  ['an import', async (url: string) => (await inbox().importFeeds([{ title: 'x', url }], 'water'))[0]],
  ['its address', async (url: string) => (await inbox().addFeed(url, 'water')).id],
])('a feed that waits to be unsubscribed is kept when it is followed again by %s', async (_name, follow) => {
  inbox().unsubscribeFeeds(['lakes', 'print'])
  // The old id comes back, so the feed keeps its items and is not stored as a new one.
  expect(await follow(publish('print'))).toBe('print')
  // Carries out the pending deletion at once. 'lakes' goes, while 'print' must have been taken off
  // the list and stays in its new folder.
  await finishWork()
  expect(inbox()).toMatchObject({ feeds: [{ id: 'print', folderId: 'water' }], items: [{ id: 'ink' }] })
  expect(await storedFeedIds()).toEqual(['print'])
})

test('a change that the database refuses is taken back, and a notice tells the user', async () => {
  const failure = vi.spyOn(toast, 'error')
  const { feeds } = inbox()
  const allow = [await refuseWrites('UPDATE', 'feeds'), await refuseWrites('DELETE', 'feeds')]
  const moving = inbox().setFeedsFolder(['lakes', 'print'], 'other')
  // Checked before the write is awaited, since the change shows at once and is only taken back
  // after the failure.
  expect(inbox().feeds.map(({ folderId }) => folderId)).toEqual(['other', 'other'])
  expect([await moving, await inbox().setFeedsEnabled(['print'], false)]).toEqual([false, false])
  inbox().unsubscribeFeeds(['lakes'])
  // Unsubscribing writes nothing at first, so ending the wait here is what makes the deletion run
  // into the refusal.
  await finishWork()
  for (const allowWrites of allow) await allowWrites()
  expect([inbox().feeds, titles('items')]).toEqual([feeds, ['ice', 'ink']])
  // One notice for each refused write: the move, the switching off and the deletion.
  expect(failure.mock.calls).toEqual(
    Array(3).fill([expect.stringMatching(/^Couldn't save the change: .*disk is full/)]),
  )
})

test('deleting the open folder keeps its feeds and shows all feeds', async () => {
  inbox().setScope({ kind: 'folder', folderId: 'water' })
  // Set after the scope, so that the text belongs to the open folder. It is cleared when the
  // folder goes, while the status filter remains.
  inbox().setFilters({ q: 'ice', status: 'unseen' })
  expect(await inbox().deleteFolder('water')).toBe(1)
  expect(inbox()).toMatchObject({
    scope: { kind: 'all' },
    filters: { q: '', status: 'unseen' },
    folders: [],
    feeds: [{ folderId: null }, { folderId: null }],
  })
})
