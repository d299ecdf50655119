/*
 * Checks what happens to pages that the browser extension hands over: they are created, refreshed,
 * ignored or reported as failed. The tests run against a test library and a platform whose
 * network, image download and event bridge are replaced here. Results are read both from the
 * store, which the interface shows, and from the database, since a refresh has to change both. The
 * listener test needs a module that has not registered yet, because a successful registration
 * lasts as long as the module.
 */
import type { Events } from '@quillmere/core/bridge/events.ts'
import { toast } from 'sonner'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { currentPlatform, setPlatform } from '../../platform/index.ts'
import { database, resetLibrary } from '../testing/testLibrary.ts'
import { useBookStore } from '../useBookStore.ts'
import { importFromExtension, registerExtensionImportListener } from './extensionImport.ts'

/**
 * Has a video id, so validation accepts it even without HTML.
 */
const VIDEO = 'https://www.youtube.com/watch?v=a_b-C123456'
const POST = 'https://x.com/ada/status/1'

/**
 * Kept from before the replacement, because other commands are still passed on to it.
 */
const platform = currentPlatform()
const listeners: Array<(event: { payload: Events['extension-import'] }) => void> = []
/**
 * While true, listen throws, which stands for a failed registration.
 */
let isDeaf = false
setPlatform({
  ...platform,
  fetch: () => Promise.reject(new TypeError('offline')),
  async invoke(command, args) {
    if (command !== 'download_article_image') return platform.invoke(command, args)
    return '/lake.png' as never
  },
  async listen(_name, handler) {
    if (isDeaf) throw new Error('no bridge')
    listeners.push(handler as never)
    return () => {}
  },
})

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {})
  await resetLibrary()
  // The store outlives a test, so it has to load the emptied library again.
  await useBookStore.getState().loadBooks()
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const page = (url: string, title: string, html: string) => ({ url, title, html, siteName: 'A', capturedAt: null })
const shown = () => useBookStore.getState().books.map(({ title }) => title)
const stored = async () => (await database.rows('content_raw')).map((row) => row.raw_text)

test('a page that is saved again is refreshed in its place, and its pictures come along', async () => {
  const address = 'https://a.org/1'
  // The spaces round the address must be trimmed before it is stored, or the second save would not
  // find this book and would create another.
  expect(await importFromExtension(page(` ${address} `, 'Old', '<p onclick="x()">old</p>'))).toBe('created')
  expect([shown(), await stored()]).toEqual([['Old'], ['<p>old</p>']])
  expect(await importFromExtension(page(address, 'New', '<p>new</p><img src="/lake.png">'))).toBe('updated')
  expect(shown()).toEqual(['New'])
  // Pictures are fetched after the import has returned, so the stored text changes a little later.
  await vi.waitFor(async () => {
    expect(await stored()).toEqual(['<p>new</p><img src="asset://localhost/%2Flake.png" referrerpolicy="no-referrer">'])
  })
  // A blank title must not wipe out the one the library has.
  await importFromExtension(page(address, ' ', '<p>newer</p>'))
  expect([shown(), await stored()]).toEqual([['New'], ['<p>newer</p>']])
})

test('a video that is saved again without its text keeps it', async () => {
  await importFromExtension(page(VIDEO, 'Lake', '<p>transcript</p>'))
  // The parsed page has no text, so refresh changes the title alone and leaves the stored text as
  // it is.
  expect(await importFromExtension(page(VIDEO, 'Lake, 4K', ''))).toBe('updated')
  expect([shown(), await stored()]).toEqual([['Lake, 4K'], ['<p>transcript</p>']])
})

test('a thread that is saved again is still the thread, not the page around it', async () => {
  const thread = (text: string) =>
    `<nav>Home</nav><article><a href="/ada">Ada</a><div data-testid="tweetText">${text}</div></article><aside>Trends</aside>`
  await importFromExtension(page(POST, '(1) X', thread('One')))
  // The page's own title and everything round the article change or stay without effect: the title
  // comes from the author and the first line, the text from the post.
  await importFromExtension(page(POST, '(2) X', thread('One<br>Two')))
  expect([shown(), await stored()]).toEqual([['Ada: One'], ['<p>One</p><p>Two</p>']])
})

test('an invalid page is ignored, and so is a page that the library has as a recording', async () => {
  await resetLibrary([{ id: 'talk', format: 'transcript', source_url: 'https://a.org/talk' }])
  // The first three have no usable address; Object() turns even null into an object whose fields
  // are missing. The next two lack an address or HTML. The last is valid, but its address belongs
  // to a transcript, which refresh must not overwrite with an article.
  const payloads = [
    null,
    'page',
    {},
    page(' ', 'A', '<p>a</p>'),
    page('https://a.org/1', 'A', ' '),
    page('https://a.org/talk', 'Notes', '<p>notes</p>'),
  ]
  for (const payload of payloads) expect(await importFromExtension(payload)).toBe('ignored')
  expect(await database.rows('books')).toMatchObject([{ title: 'talk' }])
  expect(await stored()).toEqual([])
})

test('the interface registers for captured pages once, and tries again after a failure', async () => {
  isDeaf = true
  await registerExtensionImportListener()
  isDeaf = false
  // The flag is set before the first call waits for the bridge, so the second returns at once.
  // After the failure above it was reset, or neither call would register.
  await Promise.all([registerExtensionImportListener(), registerExtensionImportListener()])
  expect(listeners.length).toBe(1)
  listeners[0]?.({ payload: page('https://a.org/1', 'Light', '<p>a</p>') })
  // The listener returns no promise to wait for.
  await vi.waitFor(() => expect(shown()).toEqual(['Light']))
})

test('a captured page that cannot be stored is reported to the user', async () => {
  const notice = vi.spyOn(toast, 'error')
  // Makes each insert of a book fail. That error is not "DUPLICATE", so the user has to be told of
  // it.
  await database.connection.execute(
    "CREATE TRIGGER full BEFORE INSERT ON books BEGIN SELECT RAISE(ABORT, 'disk full'); END",
  )
  await importFromExtension(page('https://a.org/1', 'Light', '<p>a</p>'))
  expect(notice.mock.calls).toEqual([[expect.stringContaining('Light')]])
})
