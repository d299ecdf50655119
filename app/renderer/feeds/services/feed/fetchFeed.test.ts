/*
 * Runs `refreshFeed` against a local site and the test database, and checks both its result and
 * what is stored. Each test sets the site's next answer, refreshes, and reads the feed or its
 * items back. Before each test the inbox holds one feed that was never fetched, so the first
 * refresh stores its items as seen and only later ones can bring unseen items. A test about new
 * arrivals therefore has to refresh at least twice.
 */
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Answer } from '../../../library/import/testing/testSite.ts'
import type { Feed } from '../../feed.ts'
import { feedWaits, listFeeds } from '../../feedRepo.ts'
import { listItems } from '../../itemRepo.ts'
import { openFeedSite, type TestEntry } from '../../testing/feedSite.ts'
import { refuseWrites, resetInbox } from '../../testing/testInbox.ts'
import { refreshFeed } from './fetchFeed.ts'

const site = await openFeedSite()
afterAll(() => site.close())
afterEach(() => vi.restoreAllMocks())
beforeEach(() => resetInbox({ feeds: [{ id: 'lakes', url: `${site.origin}/feed`, lastFetchedAt: null }] }))

/**
 * Read afresh for each refresh, because `refreshFeed` takes the ETag, the fail count and the time
 * of the last fetch from the object it is given.
 */
const storedFeed = async () => (await listFeeds())[0] as Feed
/**
 * The fixed clock makes stored times exact: 77 is the time of every fetch.
 */
const refresh = async () => refreshFeed(await storedFeed(), { now: () => 77 })
const publish = (entries: TestEntry[]) => site.publish('/feed', { title: 'Lakes', entries })
const titles = async (status: 'seen' | 'unseen') => (await listItems({ statuses: [status] })).map(({ title }) => title)
const episode = (day: number) => ({ title: `${day}`, published: Date.UTC(2020, 0, day) })

test('old articles never arrive as new, neither at the first fetch nor at the second', async () => {
  // Days above 31 run on into February, so the 45 dates keep rising.
  const old = Array.from({ length: 45 }, (_, index) => episode(index + 1))
  publish(old)
  expect(await refresh()).toEqual({ outcome: 'updated', added: 30 })
  expect(await titles('seen')).toEqual(
    old
      .slice(15)
      .map(({ title }) => title)
      .reverse(),
  )

  // Days 16 to 45 are stored. Days 1 to 15 are no later than the oldest stored one, so they arrive
  // as seen. With 46 and "undated" that makes 17; "again" repeats a guid and is skipped.
  publish([...old, episode(46), { title: 'undated' }, { title: 'again', guid: 'undated' }])
  expect(await refresh()).toEqual({ outcome: 'updated', added: 17 })
  expect(await titles('unseen')).toEqual(['undated', '46'])
})

// One stored item is below the limit of 30, so the first fetch left nothing out and an early date
// does not make an entry old.
test('an entry added to a short feed is new even when its date is earlier than those of the others', async () => {
  publish([episode(5)])
  await refresh()
  publish([episode(5), episode(1)])
  await refresh()
  expect(await titles('unseen')).toEqual(['1'])
})

test('articles do not arrive again when their site changes their guids, but others of the same title do', async () => {
  const diary = { title: 'Diary', link: 'http://lakes.test/1', published: Date.UTC(2020, 0, 1) }
  const note = { title: 'Note', link: 'http://lakes.test' }
  publish([diary, episode(2), note])
  await refresh()
  // All six guids are new, so `storeNewEntries` passes every entry on, and the two that were
  // merely moved are left out only when `insertItemsIgnore` stores them.
  publish([
    { ...diary, link: 'https://lakes.test/1', guid: 'moved' },
    { ...episode(2), guid: 'moved, without a link' },
    { ...diary, link: 'http://lakes.test/2', guid: 'other link' },
    { ...diary, published: Date.UTC(2020, 0, 3), guid: 'other day' },
    { ...diary, summary: 'Ice.', guid: 'other words' },
    { ...note, guid: 'other note' },
  ])
  expect(await refresh()).toEqual({ outcome: 'updated', added: 4 })
  const unseen = await listItems({ statuses: ['unseen'] })
  expect(unseen.map(({ guid }) => guid).sort()).toEqual(['other day', 'other link', 'other note', 'other words'])
})

test('pictures without words of their own all arrive, and none of them again', async () => {
  const pictures = (...guids: string[]) =>
    publish(guids.map((guid) => ({ guid, title: 'Lake', link: 'http://lakes.test', published: Date.UTC(2020, 0, 1) })))
  pictures()
  await refresh()
  // These two differ only in their guid. Entries of one answer do not count as repeats of each
  // other, but the next pair does repeat stored ones.
  pictures('ice', 'reeds')
  expect(await refresh()).toEqual({ outcome: 'updated', added: 2 })
  pictures('moved ice', 'moved reeds')
  expect(await refresh()).toEqual({ outcome: 'updated', added: 0 })
})

test('an unchanged feed is not downloaded again, and an ETag that the server stops sending is forgotten', async () => {
  const body = '<rss><channel><title>Lakes</title></channel></rss>'
  site.answers['/feed'] = [200, 'text/xml', body, { ETag: '"a"', 'Last-Modified': 'Monday' }]
  await refresh()
  // A failure leaves the stored ETag and date alone, so the next request can still be conditional.
  // The 304 then resets the fail count.
  site.answers['/feed'] = [500, '']
  await refresh()
  site.answers['/feed'] = [304, '']
  expect(await refresh()).toEqual({ outcome: 'notModified', added: 0 })
  expect(site.requests.at(-1)?.headers).toMatchObject({
    'user-agent': 'Velto/1.0',
    'if-none-match': '"a"',
    'if-modified-since': 'Monday',
  })
  expect(await storedFeed()).toMatchObject({ etag: '"a"', lastModified: 'Monday', failCount: 0, lastError: null })
  site.answers['/feed'] = [200, 'text/xml', body]
  await refresh()
  expect(await storedFeed()).toMatchObject({ etag: null, lastModified: null })
})

test.each([
  ['gbk', [0xba, 0xfe, 0xcb, 0xae], '湖水'],
  ['ISO-8859-1', [0x42, 0x72, 0xfc, 0x63, 0x6b, 0x65], 'Brücke'],
])('a feed in %s keeps its titles', async (encoding, bytes, title) => {
  // The markup is the same in ASCII and both encodings, so only the title's bytes depend on the
  // one that the XML declaration names.
  const ascii = (text: string) => new TextEncoder().encode(text)
  const head = ascii(`<?xml version="1.0" encoding="${encoding}"?><rss><channel><item><title>`)
  site.answers['/feed'] = [
    200,
    'text/xml',
    Uint8Array.from([...head, ...bytes, ...ascii('</title></item></channel></rss>')]),
  ]
  await refresh()
  expect(await titles('seen')).toEqual([title])
})

test.each<[string, Answer, RegExp]>([
  ['a refusal', [403, 'text/html', 'No'], /^HTTP 403$/],
  ['a web page', '<p>Hello</p>', /^This address leads to no feed$/],
  ['more than 32 MB', [200, 'text/xml', new Uint8Array(32 * 2 ** 20 + 1)], /too large/],
  ['silence', null, /time/i],
])('%s is recorded as a failure', async (_name, answer, message) => {
  // Taken before the spy replaces it; otherwise the mock would call itself. The wait shrinks from
  // 15 seconds to 20 ms.
  const timeout = AbortSignal.timeout.bind(AbortSignal)
  if (answer === null) vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => timeout(20))
  site.answers['/feed'] = answer
  const error = expect.stringMatching(message)
  // The first failure is stored as count 1, and the second refresh reads it and makes it 2.
  await refresh()
  expect(await refresh()).toEqual({ outcome: 'failed', added: 0, error })
  expect(await storedFeed()).toMatchObject({ lastFetchedAt: 77, failCount: 2, lastError: error })
})

// With the clock at 77, 120 seconds end at 77 + 120,000. The long wait is cut to one day, 77 +
// 86,400,000, and "soon" is neither a number nor a date, so the wait ends at once.
test.each([
  ['120', 120_077],
  [new Date(60_000).toUTCString(), 60_000],
  ['99999999', 86_400_077],
  ['soon', 77],
])('a server that asks for a pause (%s) is left alone, until it answers again', async (retryAfter, waitUntil) => {
  site.answers['/feed'] = [429, 'text/html', 'Slowly', { 'Retry-After': retryAfter }]
  await refresh()
  expect(feedWaits.get('lakes')).toBe(waitUntil)
  publish([episode(1)])
  await refresh()
  expect(feedWaits.has('lakes')).toBe(false)
})

test('a feed whose items freeze the page is not due again right after the next start', async () => {
  publish([episode(1)])
  const frozen = new Promise<never>(() => {})
  // The promise never settles, so the refresh must not be awaited. Only the write made before the
  // entries are parsed can set the time that the poll waits for.
  void refreshFeed(await storedFeed(), { now: () => 77, repo: { readStoredEntries: () => frozen } })
  await expect.poll(storedFeed).toMatchObject({ lastFetchedAt: 77 })
})

test('items that could not be stored are stored by the next fetch', async () => {
  publish([episode(1)])
  // Only inserts of items fail, so the failure itself can still be recorded on the feed. The ETag
  // is saved after the items; saved earlier, it could bring a 304 next time and the items would be
  // missed.
  const allowWrites = await refuseWrites('INSERT', 'feed_items')
  expect(await refresh()).toMatchObject({ outcome: 'failed', error: expect.stringContaining('disk is full') })
  await allowWrites()
  expect(await refresh()).toEqual({ outcome: 'updated', added: 1 })
})
