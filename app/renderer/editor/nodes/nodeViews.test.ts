/*
 * Mounts editors on short Markdown bodies, then checks what the node views put into the DOM, which
 * callbacks a click reaches and what Markdown the page holds afterwards. The book store and the
 * test wiki are shared by the tests, so the store is emptied before each one, and tests that need
 * files or feed rows call resetWiki before they mount. Content that arrives after a read is
 * polled, since it is not there yet when the editor has mounted. The page text cache and the time
 * format are tested directly, without an editor.
 */
import { toast } from 'sonner'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { useInboxRequestStore } from '../../feeds/useInboxRequestStore.ts'
import { i18n } from '../../i18n/index.ts'
import { formatShortTimestamp } from '../../i18n/shortDate.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { buildTitleIndex } from '../../wiki/links.ts'
import { allowSiteOf } from '../../wiki/pictureSites.ts'
import { testIndex } from '../../wiki/testing/testIndex.ts'
import { database, resetWiki } from '../../wiki/testing/testWiki.ts'
import { mountEditor, type TestEditor, testBook } from '../testing/testEditor.tsx'
import { forgetCachedPageText, readPageTextCached } from './pageTextCache.ts'

const index = testIndex('concepts/Algae.md')
const names = buildTitleIndex(index)
/**
 * The id belongs to the second block, which is why an excerpt of it is named "Paragraph 2" further
 * down.
 */
const ALGAE = { 'concepts/Algae.md': 'First.\n\nThey bloom. ^abc123\n' }

const all = ({ element }: TestEditor, selector: string) => [...element.querySelectorAll<HTMLElement>(selector)]
/**
 * The event must bubble to reach handlers that are set on an ancestor. A missing target is skipped
 * here, so the test fails at its next expectation instead.
 */
const click = (page: TestEditor, target: Element | null | undefined, init: MouseEventInit = {}, type = 'click') =>
  page.run(() => target?.dispatchEvent(new MouseEvent(type, { bubbles: true, ...init })))
const settled = <Value>(read: () => Value) => expect.poll(read, { timeout: 10_000 })

beforeAll(() => i18n.changeLanguage('en'))
// With `loaded` false, an empty list does not mean that a book is gone: the first test expects no
// dead book link until the library is loaded.
beforeEach(() => useBookStore.setState({ books: [], loaded: false }))

test('links open what they resolve to, and follow the index and the library', async () => {
  const [onOpenPage, onOpenBook] = [vi.fn(), vi.fn()]
  const body =
    '[[Algae]] [[Later]] [[feed:f1|news]] [[book:b1?pos=page%3A3|Walden]] [[book:b1]] [[book:gone|Lost]] [[book:gone]]'
  const page = await mountEditor(body, { names, onOpenPage, onOpenBook })
  const links = () => all(page, '.page-link, .citation-chip')
  // Live links give an empty array, which flatMap drops. The label comes first because a dead link
  // may say there what its text does not.
  const dead = () => links().flatMap((link) => (link.ariaDisabled ? (link.ariaLabel ?? link.textContent) : []))
  expect(dead()).toEqual(['Later', 'news'])

  const later = testIndex('concepts/Algae.md', 'entities/Later.md')
  await page.update({ names: buildTitleIndex(later) })
  await page.run(() => useBookStore.setState({ books: [testBook('b1')], loaded: true }))
  // Loading the library with b1 alone settles that the other book is gone, while the new index
  // brings "Later" to life.
  expect(dead()).toEqual(['news', 'Lost', 'Book is unavailable'])
  // Dead links are clicked too, so the exact call lists below also prove that those reach no
  // callback. Index 1 is "Later", the one opened in the background.
  for (const [at, link] of links().entries()) await click(page, link, { ctrlKey: at === 1 })
  expect(onOpenPage.mock.calls).toEqual([
    ['concepts/Algae.md', undefined],
    ['entities/Later.md', { background: true }],
  ])
  expect(onOpenBook.mock.calls).toEqual([
    ['b1', { position: 'page:3' }],
    ['b1', undefined],
  ])
  // Two links to the missing book were clicked, but one toast is expected: toMatchObject also
  // compares the lengths of arrays.
  expect(toast.getToasts()).toMatchObject([{ title: "This source isn't in your library" }])
})

test('a markdown link to a file of the wiki opens that page', async () => {
  const onOpenPage = vi.fn()
  const page = await mountEditor('[a](../concepts/Algae.md#top) [b](Gone.md) [c](/Algae.md)', { names, onOpenPage })
  // preventDefault has an effect only on a cancelable event, and a link's own navigation is
  // stopped that way.
  for (const link of all(page, 'a')) await click(page, link, { cancelable: true })
  expect(onOpenPage.mock.calls).toEqual([['concepts/Algae.md', { background: false }]])
})

test('feed and block citations are numbered apart, and again when one goes; a deleted item does not open', async () => {
  await resetWiki()
  await database.insert('feeds', [{ id: 'feed', title: 'News', url: 'u', created_at: 1 }])
  const item = { feed_id: 'feed', title: 'Item', fetched_at: 1 }
  await database.insert('feed_items', [
    { ...item, id: 'f1', guid: '1', status: 'ignored' },
    { ...item, id: 'f2', guid: '2', status: 'seen' },
  ])
  const page = await mountEditor('[[feed:f1]][[Algae#^abc123|x]][[feed:f2]][[feed:f]]', { names })
  const chips = () =>
    all(page, '.citation-chip').map((chip) => chip.textContent + (chip.ariaDisabled ? ' deleted' : ''))
  // Feed citations count 1, 2, 3 and the block citation starts at 1 of its own. f1 counts as
  // deleted although its row exists, because its status is "ignored"; "f" has no row at all.
  await settled(chips).toEqual(['1 deleted', '1', '2', '3 deleted'])
  // The deleted "f" is clicked after f2, so the request would no longer name f2 if a deleted item
  // could open.
  for (const chip of all(page, '[data-feed-citation]')) await click(page, chip)
  expect(useInboxRequestStore.getState().request).toMatchObject({ itemId: 'f2', background: false })

  // The first chip is an inline atom of size 1 at position 1, so this range removes exactly f1,
  // and f2 moves up to number 1.
  await page.run(() => page.editor.commands.deleteRange({ from: 1, to: 2 }))
  await settled(chips).toEqual(['1', '1', '2 deleted'])
})

test.each([
  ['Algae#^abc123', 'AlgaeThey bloom.Open sourceRemove citation'],
  ['Algae#^gone12', 'AlgaeSource paragraph was deletedOpen sourceRemove citation'],
  ['Nothing#^abc123', "NothingSource page doesn't existRemove citation"],
])('the citation %s shows its paragraph, and can be removed', async (target, preview) => {
  await resetWiki(ALGAE)
  const page = await mountEditor(`Claim[[${target}]]`, { names })
  const [chip] = all(page, '.citation-chip')
  // useHoverPopover does not open for a chip without client rects. One made-up rect lets it count
  // as displayed where no layout is done.
  Object.assign(chip ?? {}, { getClientRects: () => [new DOMRect()] })
  await click(page, chip)
  await settled(() => document.querySelector('[role="dialog"]')?.textContent).toBe(preview)
  // The last button is "Remove citation", with which each expected preview ends.
  await click(page, document.querySelector('[role="dialog"] button:last-child'))
  expect(page.text()).toBe('Claim')
})

test('excerpts name their source with one read; a block that is not saved yet is not called deleted', async () => {
  const wiki = await resetWiki(ALGAE)
  // This second editor shows the cited page with a block that the file lacks. findUnsavedBlock
  // finds new123 here, so its excerpt gets neither a paragraph number nor the deleted notice;
  // gone12 is in neither place.
  await mountEditor('Typed just now. ^new123', { rel: 'concepts/Algae.md' })
  const sources = ['abc123', 'new123', 'gone12'].map((id) => `src=concepts/Algae.md block=${id}`)
  const body = [...sources, 'src=concepts/Lost.md block=abc123', 'src=book:b1', 'src=book:b2']
    .map((attrs) => `:::excerpt{${attrs}}\nQuoted\n:::`)
    .join('\n\n')
  useBookStore.setState({ books: [testBook('b1', { title: 'Walden' })], loaded: true })
  const page = await mountEditor(body, { names })
  await settled(() => all(page, '[title]').map((line) => `${line.textContent} (${line.title})`)).toEqual([
    'From “Algae” · Paragraph 2 (concepts/Algae.md)',
    'From “Algae” (concepts/Algae.md)',
    'From “Algae” (Source paragraph was deleted)',
    "From “Lost” (Source page doesn't exist)",
    'From “Walden” (Walden)',
    'From “Source” (This source is no longer in your library)',
  ])
  // Three excerpts cite Algae and share one cached promise. The page that does not exist adds no
  // read.
  expect(wiki.calls.filter(({ command }) => command === 'wiki_read_file')).toHaveLength(1)
})

test('a cached page is read again after a failure, when it is forgotten, and after 30 s', async () => {
  const wiki = await resetWiki(ALGAE)
  const read = () => readPageTextCached(wiki.root, 'concepts/Algae.md')
  const mend = wiki.fail('wiki_read_file')
  // The rejected promise removes itself from the cache, so the read after mend() starts anew
  // instead of repeating the failure.
  await expect(read()).rejects.toThrow('disk failure')
  mend()
  const first = read()
  expect(read()).toBe(first)
  forgetCachedPageText('concepts/Algae.md')
  const second = read()
  // An entry expires at an age of exactly 30,000 ms, since the cache compares with >=. The second
  // read is at least that old by the mocked clock.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 30_000)
  const third = read()
  clock.mockRestore()
  expect(new Set([first, second, third]).size).toBe(3)
  // Waits for the reads to end, so that none runs on into the next test's wiki.
  await Promise.all([first, second, third])
})

test('pictures are shown from the folder and from allowed sites, and one that cannot be shown says so', async () => {
  await resetWiki({ 'assets/a b.svg': '<svg/>' })
  const page = await mountEditor(
    '![](../assets/a%20b.svg) ![](https://example.org/x.png) ![out](../../x.png) ![](none.png) ![](https://a.test/)',
  )
  // The site is allowed after the editor has mounted, so the view must follow the change. a.test
  // stays blocked and offers a button text instead.
  allowSiteOf('https://example.org/')
  // The first 18 characters are just "data:image/svg+xml", which tells the kind of picture without
  // its encoded content.
  const shown = () =>
    all(page, '.node-image').map((view) => view.querySelector('img')?.src.slice(0, 18) ?? view.textContent)
  await settled(shown).toEqual([
    'data:image/svg+xml',
    'https://example.or',
    "Image can't be displayed: out",
    "Image can't be displayed",
    'Show pictures from a.test',
  ])
})

test.each([
  ['a block keeps its line breaks', '$$\na \\\\\nb\n$$', (old: string) => `${old}c`, 'Enter', '$$\na \\\\\nbc\n$$'],
  ['an unchanged formula stays as it is spelt', '$$ a $$', (old: string) => old, 'Enter', '$$ a $$'],
  ['Escape changes nothing', '$a$', () => 'b', 'Escape', '$a$'],
  ['an inline formula stays inline', '$\\broken{$', () => ' b ', 'Enter', '$b$'],
  ['an emptied inline formula goes', 'x$a$', () => '', 'Enter', 'x'],
])('the field of a formula: %s', async (_name, body, edit, key, expected) => {
  const page = await mountEditor(body)
  // A double click on the formula opens its field and focuses it, which is how the next line finds
  // it.
  await click(page, all(page, '[title]')[0], {}, 'dblclick')
  const field = document.activeElement as HTMLTextAreaElement
  field.value = edit(field.value)
  // Setting `value` from code fires no event, so the view is told of the edit by hand.
  await page.run(() => field.dispatchEvent(new InputEvent('input', { bubbles: true })))
  const press = (init: KeyboardEventInit) =>
    page.run(() => field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, ...init })))
  // While an input method composes, Enter and Escape belong to it and must not close the field.
  // The same key without composing then does.
  await press({ isComposing: true })
  expect(field.isConnected).toBe(true)
  await press({})
  expect([field.isConnected, page.text()]).toEqual([false, expected])
})

test('the time of a feed item names today and yesterday, also across a month', () => {
  // Months count from 0, so this is 1 March 2025, 00:05. 28 February 07:40 is yesterday by the
  // calendar; 27 February 23:59 is only 24 h 6 min back, yet two calendar days away, so it gets a
  // date.
  const now = new Date(2025, 2, 1, 0, 5).getTime()
  const times = [new Date(2025, 2, 1, 0, 1), new Date(2025, 1, 28, 7, 40), new Date(2025, 1, 27, 23, 59)]
  expect(times.map((time) => formatShortTimestamp(time.getTime(), now))).toEqual([
    'Today 00:01',
    'Yesterday 07:40',
    'Feb 27',
  ])
})
