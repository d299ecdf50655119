/*
 * Drives the index store against a test wiki that logs the calls it gets and can hold a command
 * back or make it fail. Before each test two pages are written, indexed and marked, and the log is
 * emptied, so what it holds later was caused by the test itself. The tests then judge scans,
 * single-page readings and drafts by the page summaries, the identity of the index and that log.
 * Marks arrive after a refresh has settled, so they are polled for.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { changePage } from './changePage.ts'
import { markUserEdited } from './review/pageState.ts'
import { resetWiki, type TestWiki } from './testing/testWiki.ts'
import { INDEX_DEBOUNCE_MS, refreshWikiPageNow, useWikiIndex, useWikiIndexStore } from './useWikiIndexStore.ts'
import { useWikiStore } from './useWikiStore.ts'

const ICE = 'concepts/Ice.md'
const SNOW = 'concepts/Snow.md'
/**
 * A file time far in the past, which a scan accepts as proof that a page is unchanged.
 */
const LONG_AGO = 1.7e12

let wiki: TestWiki

/**
 * Asks for the state anew each time, since a kept state object would go on showing the index of
 * that moment.
 */
const store = () => useWikiIndexStore.getState()
const summaries = () => [...store().index.byRel.values()].map(({ summary }) => summary)
/**
 * A page without a review state gives `review: undefined`, not a missing mark.
 */
const marksOf = (rel: string) => ({ ...store().attribution.get(rel), review: store().reviewStates.get(rel) })
/** Returns the listings and reads since the last call. */
const takeReads = () => wiki.calls.splice(0).map(({ rel }) => rel ?? 'list')

/** Holds the command back until the returned function is called. */
function hold(command: 'wiki_list_tree' | 'wiki_read_file'): () => void {
  const { promise, resolve } = Promise.withResolvers<void>()
  wiki.before(command, () => promise)
  return resolve
}

beforeEach(async () => {
  wiki = await resetWiki()
  wiki.write(ICE, 'Cold.\n', LONG_AGO)
  wiki.write(SNOW, 'White.\n', LONG_AGO)
  await store().refresh()
  // The marks follow after `refresh` has settled. Waiting for both pages keeps that work from
  // running on into the test.
  await expect.poll(() => store().attribution.size).toBe(2)
  takeReads()
})

afterEach(() => void vi.useRealTimers())

describe('a full refresh', () => {
  test('a full refresh reads only pages whose time changed, and without any keeps the same index', async () => {
    const { index } = store()
    await store().refresh()
    // The listing alone was needed, and the same index object means that whatever was derived from
    // it stays valid.
    expect([takeReads(), store().index === index]).toEqual([['list'], true])

    // One millisecond of difference is enough for Ice to be read again, while Snow simply drops
    // out of the listing.
    wiki.write(ICE, 'Colder.\n', LONG_AGO + 1)
    wiki.remove(SNOW)
    await store().refresh()
    expect([takeReads(), summaries()]).toEqual([['list', ICE], ['Colder.']])
  })

  test('a full refresh does not trust the time of a file that was written just now', async () => {
    // Lies a minute ahead of the clock. Both texts get this same time, so a scan that compared
    // times alone would keep "First."
    const justNow = Date.now() + 60_000
    for (const text of ['First.', 'Second.']) {
      wiki.write(ICE, text, justNow)
      await store().refresh()
    }
    expect(summaries()).toEqual(['Second.', 'White.'])
  })

  test('a full refresh is shared by all who ask meanwhile, and holds what was written before they asked', async () => {
    wiki.write(ICE, 'Colder.\n')
    const release = hold('wiki_read_file')
    const first = store().refresh()
    // The two calls are the listing and the held reading of Ice. The listing is therefore over,
    // and Rain, written next, cannot be in it.
    await expect.poll(() => wiki.calls).toHaveLength(2)
    wiki.write('concepts/Rain.md', 'Wet.\n')
    // The running scan no longer counts as waiting, so the first of these calls queues a new scan
    // and the other two join it.
    const later = [store().refresh(), store().refresh(), store().refresh()]
    release()
    await first
    // The first scan leaves `loading` set because another was queued behind it.
    expect(store().loading).toBe(true)
    await later[0]
    expect([summaries(), store().loading]).toEqual([['Colder.', 'Wet.', 'White.'], false])
    expect(takeReads().filter((read) => read === 'list')).toHaveLength(2)
  })

  test('a full refresh that fails keeps the last index and says so, until one succeeds', async () => {
    const mend = wiki.fail('wiki_list_tree')
    await store().refresh()
    expect(store()).toMatchObject({ loading: false, error: expect.stringContaining("Couldn't read the wiki") })
    expect(summaries()).toEqual(['Cold.', 'White.'])
    mend()
    await store().refresh()
    expect(store().error).toBeNull()
  })

  test('a full refresh shows nothing of a folder that the user has left, however late its scan ends', async () => {
    const { promise: stuck, resolve: release } = Promise.withResolvers<void>()
    const oldRoot = wiki.root
    wiki.before('wiki_list_tree', () => stuck)
    const outdated = store().refresh()
    // The old folder's listing must have begun before the switch, or there would be no late result
    // to reject.
    await expect.poll(() => wiki.calls).toHaveLength(1)

    wiki = await resetWiki({ 'entities/Thoreau.md': 'A writer.' })
    const refreshed = store().refresh()
    // Checked before anything is awaited: `refresh` empties the state at once, so the old pages
    // are gone while the new folder is still being read.
    expect([summaries(), store().attribution.size, store().indexedRoot]).toEqual([[], 0, null])
    await refreshed
    release()
    // Both latecomers must change nothing: the old scan belongs to work that is no longer current,
    // and the page refresh names a root that is no longer chosen.
    await Promise.all([outdated, refreshWikiPageNow(oldRoot, ICE)])
    expect([summaries(), store().indexedRoot, store().loading]).toEqual([['A writer.'], wiki.root, false])

    useWikiStore.setState({ root: null })
    await store().refresh()
    expect(summaries()).toEqual([])
  })
})

describe('work that is asked for soon', () => {
  // Fakes just the timers that the debounce uses; `Date` and `performance` keep running.
  beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))

  test('several delayed refreshes become one, which reads each changed page once and not the whole folder', async () => {
    wiki.write(SNOW, 'Whiter.\n')
    for (const rel of [ICE, ICE, SNOW]) {
      store().updatePageSoon(rel)
      // Stops 1 ms short of the delay. Each request restarts the timer, so after 3 × 1499 = 4497
      // ms nothing has been read yet.
      await vi.advanceTimersByTimeAsync(INDEX_DEBOUNCE_MS - 1)
    }
    expect(takeReads()).toEqual([])
    // With fake timers, `vi.waitFor` moves the clock on at each check, which supplies the last
    // millisecond.
    await vi.waitFor(() => expect(summaries()).toEqual(['Cold.', 'Whiter.']), 30_000)
    // Ice was asked for twice but is read once, because waiting paths are kept in a set. No "list"
    // means that the folder was not listed.
    expect(takeReads()).toEqual([ICE, SNOW])
  })

  test.each<[string, () => unknown]>([
    ['a full refresh was asked for too', () => store().refreshSoon()],
    ['the page is gone', () => wiki.remove(ICE)],
    ['the user chose another folder', async () => Object.assign(wiki, await resetWiki())],
  ])('a delayed refresh of one page reads the whole folder when %s', async (_, happen) => {
    store().updatePageSoon(ICE)
    await happen()
    // Nobody asks for Rain by name, so it can turn up only through a listing of the whole folder.
    wiki.write('concepts/Rain.md', 'Wet.\n')
    await vi.advanceTimersByTimeAsync(INDEX_DEBOUNCE_MS)
    await vi.waitFor(() => expect(summaries()).toContain('Wet.'), 30_000)
  })
})

test('a page that is refreshed during a scan is not lost to that scan', async () => {
  wiki.write(SNOW, 'Whiter.\n')
  const release = hold('wiki_read_file')
  const scan = store().refresh()
  await expect.poll(() => wiki.calls).toHaveLength(2)
  // The scan has already listed the folder and is held at Snow, so it will finish with the old
  // text of Ice.
  wiki.write(ICE, 'Colder.\n')
  // Takes its turn behind the scan in the same queue, so its newer entry is laid over the scan's
  // result and not the other way round.
  const page = refreshWikiPageNow(wiki.root, ICE)
  release()
  await Promise.all([scan, page])
  expect(summaries()).toEqual(['Colder.', 'Whiter.'])
})

test('a draft changes the index only when its links do, and gives way to the file at the next scan', async () => {
  const { index } = store()
  store().applyDraft(ICE, 'Other words.')
  store().applyDraft('CLAUDE.md', '[[Snow]]')
  // Ice's new words bring no link, and CLAUDE.md lies outside the page folders, so its link does
  // not count.
  expect(store().index).toBe(index)
  store().applyDraft(ICE, 'Like [[Snow]].')
  expect(store().index.backlinks.get(SNOW)).toEqual([ICE])
  await store().refresh()
  // The file of Ice never had the link, so the scan drops the draft although the file's time is
  // the same.
  expect(store().index.backlinks.size).toBe(0)
})

describe('the marks of a page', () => {
  test.each([
    ['a full refresh', () => store().refresh()],
    ['a refresh of the page', () => refreshWikiPageNow(wiki.root, ICE)],
  ])('the marks of a page follow its edits after %s', async (_, refresh) => {
    await markUserEdited(wiki.root, ICE, 'Cold.\n')
    await refresh()
    await expect.poll(() => marksOf(ICE)).toEqual({ user: true, ai: true, review: 'clean' })
    // This text was not recorded as the user's, so the page now differs from what was marked and
    // has changes to review.
    wiki.write(ICE, 'Colder.\n')
    await refresh()
    await expect.poll(() => marksOf(ICE)).toEqual({ user: true, ai: true, review: 'dirty' })
    expect(marksOf(SNOW)).toEqual({ user: false, ai: true, review: undefined })
  })

  test("a user's save is not taken for the assistant's when a scan reads it before it is recorded", async () => {
    const rel = 'concepts/Mine.md'
    wiki.write(rel, 'One.\n')
    await markUserEdited(wiki.root, rel, 'One.\n')
    await changePage(wiki.root, rel, () => 'Two.\n', {
      commit: false,
      async onWritten({ after }) {
        await store().refresh()
        // A fixed pause, since the marks follow the scan and the wrong outcome, were it to come,
        // would give no signal to wait for.
        await new Promise((resolve) => setTimeout(resolve, 50))
        await markUserEdited(wiki.root, rel, after)
      },
    })
    await store().refresh()
    await expect.poll(() => marksOf(rel)).toEqual({ user: true, ai: false, review: 'clean' })
  })
})

const View = () => useWikiIndex().index.byRel.size

test('any number of views cause one scan when they appear, and one when the user comes back after a while', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // `Date` alone is faked, because the gap between two refreshes on return is measured with it.
  vi.useFakeTimers({ toFake: ['Date'] })
  const screen = createRoot(document.createElement('div'))
  async function scansAfter(action: () => unknown): Promise<number> {
    await act(async () => void action())
    await act(() => vi.waitFor(() => expect(store().loading).toBe(false), 30_000))
    // Counts scans correctly only because no page changes here: each scan then logs its listing
    // and no reading.
    return takeReads().length
  }
  const focus = () => window.dispatchEvent(new FocusEvent('focus'))

  // Both views ask for a refresh as they appear, and the second joins the scan that is still
  // waiting.
  expect(await scansAfter(() => screen.render([<View key="a" />, <View key="b" />]))).toBe(1)
  // Exactly the gap: a return is ignored below 2000 ms, so 2000 already counts.
  vi.advanceTimersByTime(2000)
  expect(await scansAfter(focus)).toBe(1)
  expect(await scansAfter(focus)).toBe(0)
  act(() => screen.unmount())
  // Lets the gap pass again, so that a count of zero is due to the unmounting and not to the gap.
  vi.advanceTimersByTime(2000)
  expect(await scansAfter(focus)).toBe(0)
})

test('a scan reads many pages with few messages, and one that cannot be read fails alone', async () => {
  const rels = Array.from({ length: 320 }, (_, number) => `concepts/${number}.md`)
  // Each page's text is its own path, so a text that landed on the wrong page would show in the
  // summaries.
  wiki = await resetWiki(Object.fromEntries(rels.map((rel) => [rel, rel])))
  // The byte 0xff never occurs in UTF-8, so this page cannot be read as text.
  wiki.write('concepts/latin.md', new Uint8Array([0xff]))
  let messages = 0
  wiki.before('wiki_read_files', () => messages++)
  await store().refresh()
  const { byRel, readFailures } = store().index
  expect([rels.map((rel) => byRel.get(rel)?.summary), readFailures]).toEqual([rels, ['concepts/latin.md']])
  // Under 20 messages for 321 pages means more than 16 pages a message on average.
  expect(messages).toBeLessThan(20)
})
