// Following and managing feeds in the real window: the dialog that adds them, their table, the folder picker, and the
// directory.

import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Row } from '@quillmere/core/db/connection.ts'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type FeedSite, openFeedSite } from '../app/renderer/feeds/testing/feedSite.ts'
import { seedFeeds } from '../app/renderer/feeds/testing/testFeeds.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

/**
 * expect.poll takes the object as its options and the page takes its number as the default
 * timeout, so database checks and waits for elements give up after the same 15 seconds.
 */
const PATIENCE = { timeout: 15_000 }
const files = mkdtempSync(join(tmpdir(), 'quillmere-opml-'))

let wiki: WikiWindow
let site: FeedSite

/**
 * The helpers are functions because beforeAll assigns the window; a constant would read an
 * undefined wiki while the tests are being collected.
 */
const page = () => wiki.app.page
/**
 * Without an exact match, Playwright would also take "Retry fetch: Birds" for "Birds". The row
 * helper relies on this, since it finds a row by the button that bears the title alone.
 */
const button = (name: string) => page().getByRole('button', { name, exact: true })
const row = (title: string) => page().locator('tbody tr', { has: button(title) })
const notice = (text: string) => page().locator('[data-sonner-toast]', { hasText: text })
const picker = () => page().getByRole('dialog', { name: 'Move to folder' })
const press = (key: string) => page().keyboard.press(key)
const type = (text: string) => page().keyboard.type(text)
/**
 * The window writes to the database some time after a click, so the query is repeated until the
 * whole result is equal; a row too many fails as well. The SQL goes in as an argument because the
 * function runs in the page and can't see the test's variables.
 */
const expectRows = (sql: string, rows: Row[]) =>
  expect.poll(() => page().evaluate((text) => window.velto.db.select<Row>(text), sql), PATIENCE).toEqual(rows)
/**
 * The left join keeps a feed without a folder, which then gives one row with a null name instead
 * of no row.
 */
const expectFolder = (title: string, name: string | null) =>
  expectRows(`SELECT name FROM feeds LEFT JOIN feed_folders f ON f.id = folder_id WHERE title = '${title}'`, [{ name }])
/**
 * Keys go to whatever has the focus, so the tests wait here before they type into a field that has
 * just opened.
 */
const expectFocus = (selector: string) => page().locator(`${selector}:focus`).waitFor()
const expectHighlight = (name: string) =>
  expect.poll(() => picker().getByRole('option', { selected: true }).allInnerTexts(), PATIENCE).toEqual([name])

async function chooseInMenu(title: string, entry: string): Promise<void> {
  await button(`More actions: ${title}`).click()
  await page().getByRole('menuitem', { name: entry }).click()
}

beforeAll(async () => {
  site = await openFeedSite()
  // seedFeeds writes through the insert function it is given. This one collects the rows by table
  // name for startWithWiki, and a second insert into the same table would replace the first.
  const tables: Record<string, Row[]> = {}
  // "Refresh" must leave these feeds alone, however slow the machine is.
  const lastFetchedAt = Date.now() + 3_600_000
  await seedFeeds(
    { insert: async (table, rows) => void Object.assign(tables, { [table]: rows }) },
    {
      folders: [{ id: 'Modern art' }, { id: 'Art' }, { id: 'Nature' }],
      feeds: [
        { id: 'Water', folderId: 'Nature', lastFetchedAt },
        { id: 'Birds', url: `${site.origin}/birds`, failCount: 3, lastError: 'HTTP 500' },
        { id: 'Print', lastFetchedAt },
        { id: 'Maps', lastFetchedAt },
        { id: 'Aeon', url: 'https://aeon.co/feed.rss', enabled: false },
      ],
      items: [{ id: 'Ice' }],
    },
  )
  // The same feed stands twice in the folder, and the import must count it once. The outline says
  // Brücke while the feed calls itself Bridge, so the tests can tell whose name is kept.
  const outline = `<outline text="Brücke" xmlUrl="${site.publish('/bridge', { title: 'Bridge' })}"/>`
  const opml = `<?xml version="1.0" encoding="ISO-8859-1"?>
    <opml><body><outline text="Städte">${outline}${outline}</outline></body></opml>`
  // As Latin-1, the umlauts are single bytes that are not valid UTF-8 here, so the names survive
  // only if the import heeds the encoding that the XML declares.
  writeFileSync(join(files, 'latin.opml'), opml, 'latin1')
  writeFileSync(join(files, 'other.xml'), '<html/>')
  // The file dialogs use these in order: a file that is refused, one that is imported, and the
  // path for the export. A dialog opened in an earlier test would shift them.
  const dialogAnswers = ['other.xml', 'latin.opml', 'export.opml'].map((name) => join(files, name))
  wiki = await startWithWiki({ rows: tables, dialogAnswers })
  page().setDefaultTimeout(PATIENCE.timeout)
}, 60_000)

beforeEach(async () => {
  // The reload closes what the previous test left open, but the database stays, so changes such as
  // Print's new folder carry over.
  await page().reload()
  await button('Manage feeds').first().click()
  await row('Water').waitFor()
})

afterAll(async () => {
  await wiki?.app.stop()
  await site?.close()
  rmSync(files, { recursive: true })
})

test('the picker prefers the exact name, follows the arrow keys, and makes a folder', async () => {
  await row('Print')
    .getByRole('button', { name: /^Folder:/ })
    .click()
  await expectFocus('[role=combobox]')
  // Modern art and Art both contain these letters. The exact name wins although the case differs,
  // and ArrowUp then reaches the other.
  await type('ART')
  await expectHighlight('Art')
  await press('ArrowUp')
  await expectHighlight('Modern art')
  await press('Enter')
  await expectFolder('Print', 'Modern art')
  // Otherwise the next wait for a focused combobox could be met by the picker that is just
  // closing.
  await picker().waitFor({ state: 'detached' })

  await chooseInMenu('Print', 'Move to…')
  await expectFocus('[role=combobox]')
  await type('Nat')
  await expectHighlight('Nature')
  await press('ArrowDown')
  await press('Enter')
  // The second Enter may arrive while the first is still at work. The count below shows that one
  // folder was made, not two.
  await press('Enter')
  await expectFolder('Print', 'Nat')
  await expectRows("SELECT count(*) AS made FROM feed_folders WHERE name = 'Nat'", [{ made: 1 }])
})

test('a folder is renamed inside the picker, but not to a name that is taken', async () => {
  await row('Water')
    .getByRole('button', { name: /^Folder:/ })
    .click()
  await button('Rename folder: Art').click()
  await type('uncategorized')
  await press('Enter')
  await picker().getByText('A folder with this name already exists').waitFor()
  await expectFocus('[aria-label="New folder name"]')
  // Escape ends the renaming but leaves the picker open, as the next line presses a button inside
  // it.
  await press('Escape')
  await button('Rename folder: Art').press('Enter')
  // The new name differs from the folder's own in case alone, and a folder doesn't clash with
  // itself.
  await type('ART')
  await press('Enter')
  await expectRows("SELECT name FROM feed_folders WHERE id = 'Art'", [{ name: 'ART' }])
  await expectFocus('[role=combobox]')
  await expectFolder('Water', 'Nature')
})

test('a feed is renamed and slowed down from its menu, and its name leads to its items', async () => {
  await chooseInMenu('Maps', 'Rename')
  await expectFocus('[aria-label="Feed name: Maps"]')
  // The stored title becomes Charts and not MapsCharts, so typing must replace the old name.
  await type('Charts')
  await press('Enter')
  await chooseInMenu('Charts', 'Fetch frequency')
  await page().getByRole('menuitemradio', { name: '6 hours' }).click()
  await expectRows("SELECT title, interval_min FROM feeds WHERE id = 'Maps'", [{ title: 'Charts', interval_min: 360 }])
  await button('Water').click()
  await button('Ice').waitFor()
})

test('a failing feed is tried again until it is back', async () => {
  await button('Retry fetch: Birds').click()
  await notice('Retry failed for “Birds”').waitFor()
  await row('Birds').getByText('Retry failed').waitFor()
  site.publish('/birds', { title: 'Birds' })
  await button('Retry fetch: Birds').click()
  await notice('“Birds” is back').waitFor()
  await row('Birds').getByText('OK', { exact: true }).waitFor()
})

test('a range of feeds is unsubscribed together, and Undo brings all of them back', async () => {
  const boxes = page().locator('tbody').getByRole('checkbox')
  await boxes.nth(0).click()
  // Shift extends the choice from box 0 to box 2 and takes in box 1, which makes the three feeds
  // of the notice.
  await boxes.nth(2).click({ modifiers: ['Shift'] })
  await page().getByRole('toolbar').getByRole('button', { name: 'Unsubscribe' }).click()
  await row('Water').waitFor({ state: 'detached' })
  await notice('Unsubscribed from 3 feeds').getByRole('button', { name: 'Undo' }).click()
  await row('Water').waitFor()
})

test('an address without a feed stays in the dialog with the reason; one with a feed is followed once', async () => {
  await button('Add feed').click()
  await expectFocus('[aria-label="Add feed"]')
  site.answers['/reeds'] = '<p>No feed yet.</p>'
  // The site has no encryption, which is tried first.
  await type(`${site.origin.replace('http://', '')}/reeds`)
  await press('Enter')
  await page().getByRole('alert').getByText('This site has no public feed').waitFor()
  site.publish('/reeds', { title: 'Reeds' })
  // The refused address is still in the field, so Enter alone sends it again. The second Enter
  // must not add the feed twice: waitFor fails when two rows match.
  await press('Enter')
  await press('Enter')
  await notice('Subscribed to “Reeds”').waitFor()
  await row('Reeds').waitFor()
})

test('following a feed that is down shows the failure, and a later refresh mends it', async () => {
  site.answers['/ponds'] = '<link rel="alternate" type="application/rss+xml" href="/down">'
  await button('Add feed').click()
  await expectFocus('[aria-label="Add feed"]')
  await type(`${site.origin}/ponds\n`)
  await notice('but the first fetch failed: HTTP 404').waitFor()
  // The feed itself could not be read, so the row goes by the host of its address.
  await row('127.0.0.1').getByText('Fetch failed').waitFor()
  site.publish('/down', { title: 'Ponds' })
  await button('Refresh').click()
  await notice('No new items').waitFor()
  await row('127.0.0.1').getByText('OK', { exact: true }).waitFor()
})

test('an OPML file in another encoding is imported with its folders, and exported again', async () => {
  await button('Add feed').click()
  await button('Choose OPML file').click()
  await notice('Import failed: Invalid OPML format').waitFor()
  await button('Choose OPML file').click()
  await notice('Imported 1 feed').waitFor()
  await expectFolder('Brücke', 'Städte')

  await button('Discover more feeds').click()
  await button('OPML').click()
  await page().getByRole('menuitem', { name: 'Export feed list' }).click()
  await notice('Feed list exported').waitFor()
  // The umlauts are now read as UTF-8, and the feed must directly follow the opening tag of its
  // folder.
  expect(readFileSync(join(files, 'export.opml'), 'utf8')).toMatch(/<outline text="Städte">\s+<outline text="Brücke"/)
})

test('the directory hides followed feeds, offers a feed again once it is unsubscribed, and leads back', async () => {
  await button('Discover more feeds').click()
  await page().getByRole('searchbox').fill('aeon')
  await page().getByText('No matching feeds').waitFor()
  await page()
    .getByRole('button', { name: /^Status/ })
    .click()
  // Aeon is followed though disabled, so it was hidden at first. This click lifts the filter, and
  // the feed appears with a button to unsubscribe.
  await page().getByRole('dialog').getByText('Not subscribed').click()
  await button('Unsubscribe: Aeon').click()
  // Following it again keeps the feed paused, so no request goes to the real site.
  await button('Subscribe: Aeon').click()
  await picker().getByRole('option', { name: 'Nature' }).click()
  await page().getByText('Subscribed · Nature').waitFor()
  await page().locator('header').getByRole('button', { name: 'Manage feeds' }).click()
  await row('Aeon').waitFor()
})

test('without any feed, the empty stream offers to add one', async () => {
  // This test has to stay last, because beforeEach waits for the Water row, which is gone from
  // here on.
  await page().evaluate(() => window.velto.db.execute('DELETE FROM feeds'))
  await page().reload()
  await button('All items').first().click()
  await button('Add feed').click()
  await expectFocus('[aria-label="Add feed"]')
  await type(`${site.publish('/first', { title: 'First', entries: [{ title: 'Thaw' }] })}\n`)
  await button('Thaw').waitFor()
})
