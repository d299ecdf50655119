// Marking, reading and saving items, on a real database and library.

import { afterAll, expect, test } from 'vitest'
import { database } from '../../library/testing/testLibrary.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { streamItems } from '../streamItems.ts'
import { openFeedSite } from '../testing/feedSite.ts'
import type { FeedSeed } from '../testing/testFeeds.ts'
import { refuseWrites, resetInbox } from '../testing/testInbox.ts'
import { useInboxStore } from '../useInboxStore.ts'

/**
 * One site serves all tests here, and an answer set by one test stays for the later ones.
 */
const site = await openFeedSite()
const link = `${site.origin}/ice`
const inbox = useInboxStore.getState
const statuses = () => inbox().items.map(({ id, status }) => `${id} ${status}`)
const withItems = (...items: NonNullable<FeedSeed['items']>) =>
  resetInbox({ feeds: [{ id: 'lakes', title: 'Lakes' }], items })
/**
 * Ordered by title, so that the expected rows do not depend on which item was saved first.
 */
const library = () =>
  database.connection.select(
    'SELECT title, author, file_path, feed_id, raw_text FROM books JOIN content_raw ON book_id = id ORDER BY title',
  )

// The sentence has 26 characters with its space, so 30 of them give an article of 780, longer than
// the summaries used below.
site.answers['/ice'] = `<title>On ice</title><article><p>${'The ice is thin and blue. '.repeat(30)}</p></article>`
afterAll(() => site.close())

test('loading items keeps a change that was made meanwhile, and keeps the objects of unchanged items', async () => {
  await withItems({ id: 'a' }, { id: 'b' })
  const { items } = inbox()
  await inbox().loadItems()
  // `toBe` compares identity: a load that finds nothing new must hand back the very same array, or
  // every row would draw again.
  expect(inbox().items).toBe(items)
  // Deliberately not awaited, so that the status change below falls into the running load.
  const loading = inbox().loadItems()
  await Promise.resolve() // the statement is on its way
  // The change is applied to the list at once and again to the rows that the load has read, so 'a'
  // ends as seen even if the read returned it as unseen.
  await Promise.all([inbox().setItemsStatus(['a'], 'seen'), loading])
  expect(statuses()).toEqual(['a seen', 'b unseen'])
  // Only 'a' changed, so the row of 'b' must still be the same object.
  expect(inbox().items[1]).toBe(items[1])
})

test('undoing a deletion brings the item back after a load has dropped it', async () => {
  await withItems({ id: 'a' }, { id: 'b' })
  await inbox().setItemsStatus(['a'], 'ignored')
  await inbox().loadItems()
  expect([statuses(), inbox().unseenTodayCount]).toEqual([['b unseen'], 1])
  // By now 'a' is not in the list, so there is no row to patch, and only the load that follows the
  // write can show it.
  await inbox().setItemsStatus(['a'], 'unseen')
  expect([statuses(), inbox().unseenTodayCount]).toEqual([['a unseen', 'b unseen'], 2])
})

test('marking as seen touches only unseen items, and nothing when the write fails', async () => {
  await withItems({ id: 'a' }, { id: 'b', status: 'archived' }, { id: 'c' })
  const allowWrites = await refuseWrites('UPDATE', 'feed_items')
  // Null stands for a failed write, unlike an empty array, which would mean that nothing was
  // unseen.
  expect(await inbox().markFeedsSeen(['lakes'])).toBeNull()
  await allowWrites()
  expect(statuses()).toEqual(['a unseen', 'b archived', 'c unseen'])
  // 'a' becomes seen, while 'b' is archived and is left alone, so 'c' is the only item that the
  // next call can change.
  for (const id of ['a', 'b']) await inbox().markSeen(id)
  expect(await inbox().markFeedsSeen(['lakes'])).toEqual(['c'])
  // Reading the table again shows that the writes agree with what the list was patched to.
  await inbox().loadItems()
  expect([statuses(), inbox().unseenTodayCount]).toEqual([['a seen', 'b archived', 'c seen'], 0])
})

test('an item without content gets the article behind its link, with one request', async () => {
  await withItems(
    { id: 'a', link },
    { id: 'own', link, contentHtml: '<p>Own</p>' },
    { id: 'dead', link: `${link}/404` },
  )
  // Cleared after the setup, so that the count below covers only the fetches of articles.
  site.requests = []
  const { ensureContent, readContent } = inbox()
  const article = expect.stringContaining('<p>The ice is thin')
  // Both calls for 'a' start before either has finished and share one fetch. 'own' is answered
  // from its stored content without a request.
  expect(await Promise.all(['a', 'a', 'own'].map(ensureContent))).toEqual([article, article, '<p>Own</p>'])
  // The article was stored, so reading it and asking for it once more leave the count at 1.
  expect([await readContent('a'), await ensureContent('a'), site.requests.length]).toEqual([article, article, 1])
  expect(await ensureContent('dead')).toBeNull()
})

test('a page that says less than the summary is not kept as the article', async () => {
  site.answers['/app'] = '<title>Ice</title><article><p>Please enable JavaScript to read this page.</p></article>'
  // The summary repeats 38 characters four times, which makes 152, against 43 in the notice on the
  // page.
  await withItems({ id: 'a', link: `${site.origin}/app`, summary: 'The ice on the lake is thin and blue. '.repeat(4) })
  // The second null shows that the notice was not stored either, which would have blocked a later
  // attempt.
  expect([await inbox().ensureContent('a'), await inbox().readContent('a')]).toEqual([null, null])
  site.answers['/app'] = site.answers['/ice'] ?? ''
  expect(await inbox().ensureContent('a')).toContain('The ice is thin')
})

test('saving an item keeps what its feed says when its page says less, unless the page has a picture', async () => {
  // The ampersand shows that a plain summary is escaped when it becomes the HTML of the book.
  const summary = 'The ice on the lake is thin & blue. '.repeat(4).trim()
  site.answers['/wall'] = '<title>One moment</title><article><p>Please enable JavaScript to read this.</p></article>'
  site.answers['/photo'] = '<title>Photo</title><article><p>Blue ice.</p><p><img src="/ice.png"></p></article>'
  await withItems(...['wall', 'photo'].map((id) => ({ id, link: `${site.origin}/${id}`, summary })))
  for (const id of ['wall', 'photo']) await inbox().save(id)
  // The photo page has less text than the summary, yet wins through its picture, whose relative
  // address is made absolute. The other item keeps its own title and summary.
  expect(await library()).toMatchObject([
    {
      title: 'Photo',
      file_path: `${site.origin}/photo`,
      raw_text: expect.stringContaining(`<img src="${site.origin}/ice.png"`),
    },
    {
      title: 'wall',
      author: 'Lakes',
      file_path: `${site.origin}/wall`,
      raw_text: `<p>${summary.replaceAll('&', '&amp;')}</p>`,
    },
  ])
})

test('entries that share a link are each saved with their own text, also at the same moment, and only once', async () => {
  await withItems(
    { id: 'v1', link, contentHtml: '<p>One</p>' },
    { id: 'v2', guid: 'v 2', link, contentHtml: '<p>Two</p>' },
    { id: 'v3', contentHtml: '<p>Three</p>' },
  )
  // The method is passed without its object, which works because it uses the enclosing scope and
  // not `this`.
  const [first] = await Promise.all(['v1', 'v2', 'v3'].map(inbox().saveWithOrigin))
  expect(first).toMatchObject({ created: true, prevStatus: 'unseen' })
  // The same book comes back, and the previous status is now 'saved', since the first call patched
  // the list.
  expect(await inbox().saveWithOrigin('v1')).toEqual({ ...first, created: false, prevStatus: 'saved' })
  const source = { author: 'Lakes', feed_id: 'lakes' }
  // 'v1' gets the plain link as its path. 'v2' shares that link and is told apart by its encoded
  // guid, 'v 2' becoming 'v%202'. 'v3' has no link, so its path is built on the address of the
  // feed.
  expect(await library()).toEqual([
    { ...source, title: 'v1', file_path: link, raw_text: '<p>One</p>' },
    { ...source, title: 'v2', file_path: `${link}#v%202`, raw_text: '<p>Two</p>' },
    { ...source, title: 'v3', file_path: 'https://lakes.example/feed#v3', raw_text: '<p>Three</p>' },
  ])
})

test('an item with only a link is imported from the web, unless the library has that page', async () => {
  await withItems({ id: 'a', link }, { id: 'b', link })
  const { bookId } = await inbox().saveWithOrigin('a')
  // Neither item has text of its own, so the page that 'a' imported serves 'b' as well and no
  // second book is created.
  expect(await inbox().saveWithOrigin('b')).toEqual({ bookId, created: false, prevStatus: 'unseen' })
  expect(await library()).toMatchObject([{ title: 'On ice' }])
  // Only 'a' lets go of the book. 'b' must keep pointing to it, also after the reload from the
  // table.
  await inbox().unsave('a', 'unseen')
  await inbox().loadItems()
  expect(inbox().items).toMatchObject([
    { status: 'unseen', savedBookId: null },
    { status: 'saved', savedBookId: bookId },
  ])
})

test('an item with nothing to save, or with a link to a file of this machine, is refused', async () => {
  await withItems({ id: 'bare' }, { id: 'local', link: '/home/ada/diary.txt' })
  for (const id of ['bare', 'local']) await expect(inbox().save(id)).rejects.toThrow('no content or source link')
  // An unknown id fails on the lookup in the list, before anything is imported or fetched.
  await expect(inbox().save('gone')).rejects.toThrow('no longer in your feeds')
  expect(await inbox().ensureContent('local')).toBeNull()
})

test('an item whose source was deleted is seen, and can be saved again', async () => {
  // 'earlier' names a book that the library does not have, which the first `init` has to notice.
  await withItems({ id: 'a', contentHtml: '<p>One</p>' }, { id: 'earlier', status: 'saved', savedBookId: 'deleted' })
  await inbox().init()
  const bookId = await inbox().save('a')
  expect(statuses()).toEqual(['a saved', 'earlier seen'])
  // The store reacts when the list of books gets shorter, so the new book must be in that list
  // before it is removed.
  await useBookStore.getState().loadBooks()
  await useBookStore.getState().removeBook(bookId)
  // Polled, because the reaction to the removed book runs in the background and `removeBook` does
  // not wait for it.
  await expect.poll(statuses).toEqual(['a seen', 'earlier seen'])
  expect(await inbox().saveWithOrigin('a')).toMatchObject({ created: true })
})

test('an item older than the newest 3,000 is loaded when it is opened, and stays until it is deleted', async () => {
  const newest = Array.from({ length: 3000 }, (_, index) => ({ id: `new ${index}` }))
  // With 3,000 newer items before it, 'cited' comes 3,001st and is not loaded at first.
  await resetInbox({ feeds: [{ id: 'feed' }], items: [...newest, { id: 'cited', fetchedAt: 1 }] })
  const { keepItemLoaded, loadItems, setItemsStatus } = useInboxStore.getState()
  const isLoaded = () => useInboxStore.getState().items.some(({ id }) => id === 'cited')
  const loaded = [isLoaded()]
  // The second step shows that a kept item survives an ordinary load, the third that being kept
  // does not protect it from deletion.
  for (const step of [
    () => keepItemLoaded('cited'),
    loadItems,
    () => setItemsStatus(['cited'], 'ignored').then(loadItems),
  ]) {
    await step()
    loaded.push(isLoaded())
  }
  expect(loaded).toEqual([false, true, true, false])
})

test('a quiet feed and an earlier day show their items, also when these lie beyond the newest 3,000', async () => {
  // Months count from zero, so this is midnight on 3 March 2020 in local time.
  const day = new Date(2020, 2, 3).getTime()
  await resetInbox({
    feeds: [{ id: 'busy' }, { id: 'quiet' }],
    items: [
      ...Array.from({ length: 3000 }, (_, index) => ({ id: `new ${index}` })),
      { id: 'next day', feedId: 'quiet', fetchedAt: day + 24 * 3_600_000 },
      { id: 'deleted', feedId: 'quiet', fetchedAt: day + 2, status: 'ignored' },
      { id: 'busy then', fetchedAt: day + 1 },
      { id: 'quiet then', feedId: 'quiet', publishedAt: day },
      { id: 'first', feedId: 'quiet', fetchedAt: day - 1 },
    ],
  })
  function listed(): string[] {
    const { feeds, items, scope, filters, folders } = inbox()
    return streamItems(feeds, items, scope, filters, folders).map(({ id }) => id)
  }
  inbox().focusFeed('quiet')
  // The deleted item stays out, and the others come newest first, the one with only a publication
  // time sorted by that.
  await expect.poll(listed).toEqual(['next day', 'quiet then', 'first'])
  // The same value at both ends selects one whole day: 'next day' begins 24 hours later and
  // 'first' lies one millisecond earlier, so both drop out. No feed ids means all feeds.
  inbox().setFeedView('stream', { feedIds: [], time: { from: day, to: day } })
  await expect.poll(listed).toEqual(['busy then', 'quiet then'])
  inbox().resetFilters()
  await inbox().loadItems()
  // Without filters the list goes back to the newest 3,000, plus the newest item of the quiet
  // feed, which has none among them.
  expect(listed().slice(3000)).toEqual(['next day'])
})
