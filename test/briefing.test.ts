// The daily briefings in the real window: finding one, and editing it without losing a word when another program
// rewrites it or the application ends.

import { execFileSync } from 'node:child_process'
import { digestRel, localDate, localMidnight, serializeDigest } from '@quillmere/core/tools/briefing/digest.ts'
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

const PATIENCE = { timeout: 15_000 }
const HOUR_MS = 3_600_000
/**
 * Read once, so that the dates in a run count from the same day.
 */
const TODAY = localDate()
/**
 * The keys serve as row ids, which the briefings cite as [[feed:ice]]. The values are the titles
 * that name the tabs.
 */
const ITEMS = { ice: 'The lake that forgot to freeze', reeds: 'Reed beds as nurseries' }

let wiki: WikiWindow

const daysAgo = (days: number) => localDate(localMidnight(TODAY, -days))
const nameOf = (date: string) =>
  `${new Date(localMidnight(date)).toLocaleDateString('en', { month: 'short', day: 'numeric' })} Briefing`

/**
 * Builds the complete file, header included. Since expectFile() compares whole files, a test also
 * checks the hour and the mark for the user's edits. With the default hour, the window runs from
 * midnight of the day before until one millisecond before 08:00.
 */
function briefing(date: string, body: string, { hour = 8, editedByUser = false } = {}): string {
  const [windowStart, generatedAt] = [localMidnight(date, -1), localMidnight(date) + hour * HOUR_MS]
  const meta = { date, windowStart, windowEnd: generatedAt - 1, generatedAt, generator: 'builtin', editedByUser }
  return serializeDigest(meta, body)
}

/**
 * Playwright ignores "exact" for a regular expression, so a pattern may match a part of a longer
 * name.
 */
const button = (name: string | RegExp) => wiki.app.page.getByRole('button', { name, exact: true })
const tab = (name: string) => wiki.app.page.getByRole('tab', { name })
/**
 * Passes over panels marked as hidden, so that editor() finds the text of the tab on view.
 */
const shown = () => wiki.app.page.locator('[role="tabpanel"]:not([data-hidden-panel])')
const editor = () => shown().locator('.page-text')
const type = (text: string) => wiki.app.page.keyboard.type(text)
const expectFile = (date: string, text: string) => expect.poll(() => wiki.read(digestRel(date)), PATIENCE).toBe(text)
/**
 * Tells the window that a briefing was written. Tests that leave this out after wiki.write() check
 * that the window notices the rewrite by itself.
 */
const announce = (date: string) =>
  wiki.app.page.evaluate((detail) => window.dispatchEvent(new CustomEvent('quillmere:digest-written', { detail })), {
    date,
  })

async function start(bodies: Record<string, string>): Promise<void> {
  const files = Object.entries(bodies).map(([date, body]) => [digestRel(date), briefing(date, body)])
  // The items were fetched at yesterday's midnight. This is the very start of the window of
  // today's briefing, and it also lies within yesterday's, which ends just before 08:00 that day.
  const item = { feed_id: 'notes', content_html: '<p>The gauge.</p>', fetched_at: localMidnight(TODAY, -1) }
  wiki = await startWithWiki({
    files: Object.fromEntries(files),
    rows: {
      feeds: [{ id: 'notes', title: 'Field Notes', url: 'http://127.0.0.1:9/feed', enabled: 0, created_at: 1 }],
      feed_items: Object.entries(ITEMS).map(([id, title]) => ({ ...item, id, guid: id, title })),
    },
  })
  wiki.app.page.setDefaultTimeout(PATIENCE.timeout)
  await button('Daily digest').click()
}

/** Writes the day's briefing and opens it from the calendar, where it is among the newest. */
async function openNew(date: string, body: string): Promise<void> {
  // The file has to be there before the announcement, which carries only the date.
  wiki.write(digestRel(date), briefing(date, body))
  await announce(date)
  await button('Past briefings').click()
  await wiki.app.page.getByRole('region', { name: 'Recent' }).getByText(nameOf(date)).click()
  await shown()
    .getByRole('article', { name: nameOf(date) })
    .locator('.page-text')
    .waitFor()
  // The calendar must be gone before a test clicks or types in the text.
  await wiki.app.page.getByRole('dialog').waitFor({ state: 'detached' })
}

async function caretAfter(text: string): Promise<void> {
  // The click may land anywhere in the line, and the End key then brings the caret behind its last
  // character.
  await editor().getByText(text).click()
  await wiki.app.page.keyboard.press('End')
}

// These tests share one application and run in order. Some need what an earlier one left: the
// review goes back to a tab that the unannounced rewrite opened, and the narrow window shows the
// briefings of the test before it.
describe('while the application runs', () => {
  beforeAll(() => start({}))
  afterAll(() => wiki.app.stop())

  test('without briefings the screen offers a daily task, whose instructions can be copied', async () => {
    await button('Turn on').click()
    await button('Copy task instructions').click()
    await button('Copied').waitFor()
    expect(await wiki.app.page.evaluate(() => navigator.clipboard.readText())).toContain('edit_page(action="create"')
    await button('Got it').click()
  })

  test('the archive shows how each briefing begins and hides earlier weeks; reading one writes nothing', async () => {
    // The list and the bold word use valid spellings that an editor might write differently on
    // saving. Comparing the file at the end therefore shows whether reading alone has saved it.
    const oddlySpelt = '* one\n* two\n\nIce is __late__ [[feed:ice]].'
    wiki.write(digestRel(daysAgo(30)), briefing(daysAgo(30), oddlySpelt))
    wiki.write(digestRel(daysAgo(20)), briefing(daysAgo(20), 'Cranes left.'))
    // Only the newer briefing is announced. The older one has to turn up behind the button for
    // earlier weeks.
    await announce(daysAgo(20))
    await button(/Generated 08:00.*Cranes left\./).waitFor()
    await button('Show earlier briefings').click()
    await button(/Ice is late\./).click()
    // The feed items were fetched weeks after this briefing was generated, hence the notice.
    await shown().getByText('New updates have arrived since.').waitFor()
    await editor().getByText('two').click()
    await button(`Close ${nameOf(daysAgo(30))}`).click()
    await button(/Cranes left\./).waitFor()
    expect(wiki.read(digestRel(daysAgo(30)))).toBe(briefing(daysAgo(30), oddlySpelt))
  })

  test('edits by the mouse alone are saved, marked as the user’s and committed', async () => {
    const date = daysAgo(9)
    await openNew(date, 'Lakes\n\n- [ ] Read it')
    await editor().getByRole('checkbox').click()
    await expectFile(date, briefing(date, 'Lakes\n\n- [x] Read it', { editedByUser: true }))
    // The position aims at the word itself, since the middle of a short line can be empty space.
    await editor()
      .getByText('Lakes')
      .dblclick({ position: { x: 10, y: 10 } })
    await button('Bold').click()
    const edited = briefing(date, '**Lakes**\n\n- [x] Read it', { editedByUser: true })
    await expectFile(date, edited)
    await shown().getByText('Edited', { exact: true }).waitFor()
    const committed = () =>
      execFileSync('git', ['show', `HEAD:${digestRel(date)}`], { cwd: wiki.root, encoding: 'utf8' })
    // The commit comes after the file is saved, so the newest one is asked repeatedly until it
    // holds the edit.
    await expect.poll(committed, PATIENCE).toBe(edited)
  })

  test('an unannounced rewrite keeps its header and takes in what the user types', async () => {
    const date = daysAgo(8)
    await openNew(date, 'Opening.\n\n## Water\n\nOld news.')
    await caretAfter('Old news.')
    // The rewrite is not announced, so the typing that follows meets a file that has changed
    // underneath it. The later hour shows in the end whose header was kept.
    wiki.write(digestRel(date), briefing(date, 'Other opening.\n\nMore.\n\n## Water\n\nFresh news.', { hour: 11 }))
    await type(' My ')
    await editor().getByText('Fresh news.').waitFor()
    // The rest is typed only after the new text has appeared. It must continue right behind " My
    // ", so both the caret and the trailing space have to survive the merge.
    await type('words')
    const merged = 'Other opening.\n\nMore.\n\n## Water\n\nFresh news. My words'
    await expectFile(date, briefing(date, merged, { hour: 11, editedByUser: true }))
  })

  test('a line that was just begun is still there after a rewrite', async () => {
    const date = daysAgo(4)
    await openNew(date, 'Opening.')
    await caretAfter('Opening.')
    wiki.write(digestRel(date), briefing(date, 'First.\n\nOpening.\n\nLast.', { hour: 12 }))
    // The line break starts an empty paragraph, which Markdown has no way to store. The rewrite
    // arrives while the caret stands in it, and what is typed next must still land between
    // "Opening. Yes." and the new "Last.".
    await type(' Yes.\n')
    await editor().getByText('Last.').waitFor()
    await type('And no.')
    await expectFile(
      date,
      briefing(date, 'First.\n\nOpening. Yes.\n\nAnd no.\n\nLast.', { hour: 12, editedByUser: true }),
    )
  })

  test('an announced rewrite of an edited briefing is offered for review, also on a tab in the background', async () => {
    const date = daysAgo(7)
    await openNew(date, 'Opening.')
    await caretAfter('Opening.')
    await type(' Mine')
    await shown().getByText('Edited', { exact: true }).waitFor()
    await tab(nameOf(daysAgo(8))).click()
    // The user's words are already saved, and this replaces them on disk while another tab is in
    // front.
    wiki.write(digestRel(date), briefing(date, 'Anew.', { hour: 12, editedByUser: true }))
    await announce(date)
    // The announcement must put a mark on the tab before it is opened again.
    await wiki.app.page
      .locator('[data-tab-id]', { hasText: nameOf(date) })
      .getByRole('img')
      .waitFor()
    await tab(nameOf(date)).click()
    await button('Reject all').click()
    // Rejecting brings back the user's text but keeps the header of the rewrite, with its hour of
    // 12.
    await expectFile(date, briefing(date, 'Opening. Mine', { hour: 12, editedByUser: true }))
  })

  test('a rewrite waits for the word that an input method is composing', async () => {
    const { page } = wiki.app
    const date = daysAgo(5)
    await openNew(date, 'Opening.\n\nOld news.')
    await caretAfter('Opening.')
    // Playwright's keyboard cannot leave a composition open, so the browser's own protocol is
    // used.
    const input = await page.context().newCDPSession(page)
    wiki.write(digestRel(date), briefing(date, 'Opening.\n\nFresh news.', { hour: 9 }))
    await input.send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 })
    await announce(date)
    // Merging now would cut off the composition. The pause gives a premature merge time to happen,
    // and the final text would then differ.
    await page.waitForTimeout(1500) // the user is choosing among the candidates
    // Commits the chosen character in place of the "ni" being composed, so those letters must not
    // reach the file.
    await input.send('Input.insertText', { text: '你' })
    await expectFile(date, briefing(date, 'Opening.你\n\nFresh news.', { hour: 9, editedByUser: true }))
  })

  test('today’s briefing opens by itself once, and its citations share one tab in the other pane', async () => {
    await wiki.app.page.getByRole('main').getByRole('button', { name: 'Daily digest' }).click()
    wiki.write(digestRel(TODAY), briefing(TODAY, 'Ice [[feed:ice]] and reeds [[feed:reeds]].'))
    await announce(TODAY)
    const citation = (id: string) => editor().locator(`[data-feed-citation="${id}"]`)
    await citation('ice').click()
    await tab(ITEMS.ice).click({ button: 'right' })
    await wiki.app.page.getByRole('menuitem', { name: /split/i }).click()
    await citation('reeds').click()
    await tab(ITEMS.reeds).waitFor()
    // count() does not wait, so the check follows the wait for the second tab. By then the second
    // citation has replaced the first instead of adding a tab.
    expect(await tab(ITEMS.ice).count()).toBe(0)

    await button('Focus mode').click()
    await tab(ITEMS.reeds).waitFor({ state: 'detached' })
    await wiki.app.page.keyboard.press('Escape')
    await button(`Close ${nameOf(TODAY)}`).click()
    wiki.write(digestRel(daysAgo(1)), briefing(daysAgo(1), 'Yesterday.'))
    // Another announcement gives the window a reason to open today's briefing again, although the
    // user has closed it. Once yesterday's is listed, the announcement has been handled and the
    // tabs can be counted.
    await announce(daysAgo(1))
    await button('Past briefings').click()
    await wiki.app.page
      .getByRole('region', { name: 'Recent' })
      .getByText(nameOf(daysAgo(1)))
      .waitFor()
    expect(await tab(nameOf(TODAY)).count()).toBe(0)
    await wiki.app.page.keyboard.press('Escape')
  })

  test('a narrow window shows one day, and saves it when another is picked', async () => {
    await wiki.app.page.setViewportSize({ width: 800, height: 700 })
    // The article is found by its name rather than through shown(), so the test does not depend on
    // tab panels in the narrow layout.
    const text = wiki.app.page.getByRole('article', { name: nameOf(TODAY) }).locator('.page-text')
    await text.click()
    await wiki.app.page.keyboard.press('End')
    await type(' Thin')
    // The other day is picked right after typing, without waiting for a save, so leaving the
    // briefing must not lose the last word.
    await button('Past briefings').click()
    await wiki.app.page
      .getByRole('region', { name: 'Recent' })
      .getByText(nameOf(daysAgo(1)))
      .click()
    await wiki.app.page
      .getByRole('article', { name: nameOf(daysAgo(1)) })
      .getByText('Yesterday.')
      .waitFor()
    await expectFile(TODAY, briefing(TODAY, 'Ice [[feed:ice]] and reeds [[feed:reeds]]. Thin', { editedByUser: true }))
    await button("View this day's items").click()
    await wiki.app.page.getByRole('main').getByText(ITEMS.ice).waitFor()
  })
})

describe('when the application ends', () => {
  // The test ends its application itself, so each one here has to start its own.
  afterEach(() => wiki.app.stop())

  test('the last keys before the close button reach the file, also one that was rewritten meanwhile', async () => {
    await start({ [TODAY]: 'Opening.\n\nOld news.' })
    await caretAfter('Opening.')
    wiki.write(digestRel(TODAY), briefing(TODAY, 'Opening.\n\nFresh news.', { hour: 11 }))
    await type(' Last words')
    // Nothing is awaited between the last key and closing, so the words may not have been saved
    // yet.
    await wiki.app.close()
    // The file is read once, without polling: it must be complete when close() returns.
    expect(wiki.read(digestRel(TODAY))).toBe(
      briefing(TODAY, 'Opening. Last words\n\nFresh news.', { hour: 11, editedByUser: true }),
    )
  })
})
