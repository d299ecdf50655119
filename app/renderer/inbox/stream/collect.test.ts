/*
 * Runs the bulk actions of the stream on the stores themselves and judges them by what a user
 * would notice: the notices shown, the status of each item and the books in the library. Every
 * test begins with the same four items, set up before it. Undo is tried by calling the handler of
 * a notice's action, often after something else has changed in between. The last two tests check
 * plain functions, for topic labels and reading time.
 */
import { type Action, type ToastT, toast } from 'sonner'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { resetInbox } from '../../feeds/testing/testInbox.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { i18n } from '../../i18n/index.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { testEntry, testIndex } from '../../wiki/testing/testIndex.ts'
import { resetWiki } from '../../wiki/testing/testWiki.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { collectItems, collectTargetLabels } from './collect.ts'
import { deleteItemsWithUndo, markItemsSeenWithUndo } from './itemActions.ts'
import { readingMinutes } from './itemFacts.ts'

/**
 * The history of notices is shared and grows from test to test, so each test skips what was there
 * before it.
 */
let earlierNotices = 0

const notices = () => toast.getHistory().slice(earlierNotices) as ToastT[]
const said = () => notices().map(({ title, action }) => (action ? `${title} [Undo]` : title))
/**
 * Returns what the handler returns, so a test can wait for the undoing to end. Without a notice or
 * an action nothing is called, and the checks that follow would fail.
 */
const undoOf = (notice: ToastT | undefined) => (notice?.action as Action | undefined)?.onClick({} as never)
const statuses = () => Object.fromEntries(useInboxStore.getState().items.map(({ id, status }) => [id, status]))
const sources = () => useBookStore.getState().books.map(({ title }) => title)

// The notices are compared as English text, so the language is fixed first.
beforeAll(() => i18n.changeLanguage('en'))

beforeEach(async () => {
  earlierNotices = toast.getHistory().length
  useWikiIndexStore.setState({ index: testIndex() })
  await resetInbox({
    feeds: [{ id: 'feed' }],
    items: [
      { id: 'ice', contentHtml: '<p>Ice is a lid.</p>' },
      { id: 'reeds', contentHtml: '<p>Reeds bend.</p>' },
      { id: 'silt', contentHtml: '<p>The silt rises.</p>', status: 'archived' },
      { id: 'bare' },
    ],
  })
})

test('a bulk save counts its failures, and its Undo keeps sources that got a topic or an excerpt meanwhile', async () => {
  const wiki = await resetWiki()
  // The item "bare" has no content and cannot be saved. The failure is reported first and the
  // success second, which is why Undo is taken from notice 1 below.
  await collectItems(['ice', 'bare', 'reeds', 'silt'])
  expect(sources().sort()).toEqual(['ice', 'reeds', 'silt'])
  const idOf = (name: string) => useBookStore.getState().books.find(({ title }) => title === name)?.id
  // Written after the save and before Undo: "ice" gets a topic and "reeds" an excerpt. Only "silt"
  // has neither, so only its source may be removed.
  wiki.write('questions/Lakes.md', `---\nbook_ids: [${idOf('ice')}]\n---\n`)
  wiki.write('excerpts/Reeds.md', `---\nbook_id: ${idOf('reeds')}\n---\n`)

  await undoOf(notices()[1])
  expect(said()).toEqual([
    "1 item couldn't be saved. Try again.",
    'Saved to library [Undo]',
    expect.stringContaining('already in a topic'),
    expect.stringContaining('already has excerpts'),
  ])
  // Undo gives "silt" back its status "archived", not just "unseen".
  expect([sources().sort(), statuses()]).toEqual([
    ['ice', 'reeds'],
    { ice: 'saved', reeds: 'saved', silt: 'archived', bare: 'unseen' },
  ])
})

test('a bulk save that creates nothing offers no Undo, and one that only fails reports no success', async () => {
  // Saved beforehand, so the first bulk save finds its source in place and has nothing to undo. In
  // the second, "ice" again adds nothing and "bare" fails, so only the failure is reported.
  await useInboxStore.getState().save('ice')
  await collectItems(['ice'])
  await collectItems(['ice', 'bare'])
  expect(said()).toEqual(['Saved to library', "Couldn't save. Try again."])
})

test('undoing a deletion gives each item its own status back, also after a load has dropped them', async () => {
  const before = statuses()
  // An id that no item has deletes nothing and shows no notice, so notice 0 below belongs to the
  // next call. That call counts two items, not three.
  expect(await deleteItemsWithUndo(['unknown'])).toBe(false)
  expect(await deleteItemsWithUndo(['ice', 'silt', 'unknown'])).toBe(true)
  await useInboxStore.getState().loadItems()
  await undoOf(notices()[0])
  expect([said(), statuses()]).toEqual([["Deleted 2 items. They won't appear in your feeds again. [Undo]"], before])
})

test('undoing "mark as seen" does not change items that were seen before or saved since', async () => {
  await markItemsSeenWithUndo(['ice', 'silt', 'bare'])
  await useInboxStore.getState().save('ice')
  useInboxStore.setState({ items: [] }) // as for old items, once another feed has been chosen
  await undoOf(notices()[0])
  // Of the three marked items only "bare" goes back to unseen: "silt" was archived before, and
  // "ice" was saved in the meantime.
  expect(statuses()).toEqual({ ice: 'saved', reeds: 'unseen', silt: 'archived', bare: 'unseen' })
})

test('a saved item names the first topic of its source, shortened, or else "Unsorted"', () => {
  const labelOf = collectTargetLabels(
    testIndex(
      testEntry('Why lakes turn green.md', { bookIds: ['a', 'b'] }),
      testEntry('Winter.md', { bookIds: ['b'] }),
    ),
  )
  // Source "a" is in one topic and "b" in two, so "b" names the first and hints at the rest. "c"
  // is in none, and null stands for an item without a source.
  expect(['a', 'b', 'c', null].map(labelOf)).toEqual([
    '“Why lakes …”',
    '“Why lakes …” and other topics',
    'Unsorted',
    'Unsorted',
  ])
})

// The limits fit 400 Chinese characters or 200 words a minute. In the last case 140 of each make
// 0.35 and 0.7 minutes, together 1.05, so 2; either alone would give 1. The case with tags shows
// that the words in an attribute do not count and that "don’t" is one word.
test.each([
  ['nothing', '', 1],
  ['401 Chinese characters', '湖'.repeat(401), 2],
  ['200 words among tags', '<a title="a b c">don’t</a> '.repeat(200), 1],
  ['201 words', 'lake '.repeat(201), 2],
  ['words between Chinese characters', '湖pH'.repeat(140), 2],
])('the reading time is rounded up, and at least a minute: %s', (_name, html, minutes) => {
  expect(readingMinutes(html)).toBe(minutes)
})
