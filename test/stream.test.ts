// The stream of feed items in the real window: skimming and filtering it, reading an item in a tab or alone, saving it.

import { readdirSync } from 'node:fs'
import type { Row } from '@quillmere/core/db/connection.ts'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type FeedSite, openFeedSite } from '../app/renderer/feeds/testing/feedSite.ts'
import { seedFeeds } from '../app/renderer/feeds/testing/testFeeds.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

/**
 * Runs the stream of feed items in one application, with items seeded before the start and a local
 * site that answers for their links. Each test begins with a reloaded page, no stored tabs and the
 * first hundred rows. What happened to an item lasts from test to test, so the order matters: the
 * test that expects an empty library comes before the others that save. Many checks read the
 * status from the database, because a row may not be drawn or may have left the list.
 */
const PATIENCE = { timeout: 15_000 }
const WIDE = { width: 1280, height: 900 }
/**
 * With the six other items this makes 256, so the list has to grow twice, and the last step is a
 * short one.
 */
const NOTES = 250
/**
 * Forty paragraphs make an item long enough to scroll.
 */
const paragraphs = (name: string) => Array.from({ length: 40 }, (_, n) => `<p>Paragraph ${n} of ${name}.</p>`).join('')

let wiki: WikiWindow
let site: FeedSite

/**
 * A function, because the window does not exist until the setup has run.
 */
const page = () => wiki.app.page
const button = (name: string | RegExp) => page().getByRole('button', { name, exact: true })
const rows = () => page().locator('li[data-item-id]')
const row = (itemId: string) => page().locator(`li[data-item-id="${itemId}"]`)
const reader = (title: string) => page().getByRole('article', { name: title, exact: true })
const press = (key: string) => page().keyboard.press(key)
/**
 * Compares the whole row of tabs in order. Without arguments it expects that no tab is shown.
 */
const expectTabs = (...titles: string[]) =>
  expect.poll(() => page().getByRole('tab').allInnerTexts(), PATIENCE).toEqual(titles)
const expectRowCount = (count: number) => expect.poll(() => rows().count(), PATIENCE).toBe(count)
const select = (sql: string) => page().evaluate((text) => window.velto.db.select<Row>(text), sql)
const expectStatus = (itemId: string, status: string) =>
  expect.poll(() => select(`SELECT status FROM feed_items WHERE id = '${itemId}'`), PATIENCE).toEqual([{ status }])

async function open(title: string): Promise<void> {
  await rows().getByRole('button', { name: title, exact: true }).click()
  await reader(title).waitFor()
}

/**
 * Several messages may be on screen at once, so the text picks one and the first match is used.
 */
async function undo(message: string | RegExp): Promise<void> {
  await page()
    .locator('[data-sonner-toast]', { hasText: message })
    .first()
    .getByRole('button', { name: 'Undo' })
    .click()
}

beforeAll(async () => {
  site = await openFeedSite()
  const story = `<p>${'The cranes came late this year, and nobody at the estuary could say why. '.repeat(12)}</p>`
  site.answers['/cranes'] = [200, 'text/html', `<title>Cranes</title><article>${story}</article>`]
  // The application creates its database later, so the seeding writes into this object, table by
  // table. A second insert into the same table would replace the first.
  const tables: Record<string, Row[]> = {}
  // These four and the two from Birds make up the six items that the folder filter must find.
  const water = ['Ice', 'Reeds', 'Silt', 'Tides'].map((id) => ({ id, contentHtml: paragraphs(id) }))
  await seedFeeds(
    { insert: async (table, tableRows) => void Object.assign(tables, { [table]: tableRows }) },
    {
      folders: [{ id: 'Nature' }],
      feeds: [{ id: 'Water', folderId: 'Nature' }, { id: 'Birds', folderId: 'Nature' }, { id: 'Notes' }],
      items: [
        ...water,
        { id: 'Cranes', feedId: 'Birds', link: `${site.origin}/cranes` },
        { id: 'Herons', feedId: 'Birds', link: `${site.origin}/missing` },
        ...Array.from({ length: NOTES }, (_, n) => ({
          id: `Note ${n}`,
          feedId: 'Notes',
          contentHtml: paragraphs('a note'),
          summary: 'A few words. '.repeat(n % 20) || null,
        })),
      ],
    },
  )
  // Lakes is the topic that items are saved into, and Winter holds the citation that a later test
  // clicks.
  const files = {
    'questions/Lakes.md': '',
    '输出/Winter.md': '---\ntopic: Lakes\n---\n\nThe reeds stand [[feed:Reeds]].\n',
  }
  wiki = await startWithWiki({ rows: tables, files })
  page().setDefaultTimeout(PATIENCE.timeout)
}, 60_000)

beforeEach(async () => {
  await page().setViewportSize(WIDE)
  // An open page stores its tabs when it is left. Leaving it first keeps the removal below from
  // being undone.
  await button('Overview').click()
  await page().evaluate(() => localStorage.removeItem('pageTabs:feedItems'))
  await page().reload()
  await page().getByRole('button', { name: 'All items' }).first().click()
  // Waiting for the first hundred rows keeps a test from acting on a list that is still loading.
  await expectRowCount(100)
})

afterAll(async () => {
  await wiki?.app.stop()
  site?.close()
})

test('the list grows by a hundred rows, keeps its place while an item is read, and a filter restarts it', async () => {
  await page().setViewportSize({ width: 900, height: 700 })
  for (const count of [200, NOTES + 6]) {
    // Bringing the last row into sight is what makes the list load more: 100, 200, then 256.
    await rows().last().scrollIntoViewIfNeeded()
    await expectRowCount(count)
  }
  await row('Note 150').evaluate((element) => element.scrollIntoView({ block: 'center' }))
  // Hovering waits until the row stands still, so the position is measured after the scrolling.
  await row('Note 150').hover()
  const before = await row('Note 150').boundingBox()
  await open('Note 150')
  await page().getByRole('main').getByRole('button', { name: 'All items' }).click()
  // A precision of -1 allows a difference of less than 5 pixels.
  await expect.poll(async () => (await row('Note 150').boundingBox())?.y, PATIENCE).toBeCloseTo(before?.y ?? 0, -1)
  await button('Back to top').waitFor()

  await page().getByRole('searchbox').fill('note')
  // The search matches 250 notes, but the list starts again with its first hundred, at the top.
  await expectRowCount(100)
  await button('Back to top').waitFor({ state: 'detached' })
  await page().getByRole('searchbox').fill('no such words')
  await button('Reset filters').click()
  await row('Ice').waitFor()
})

test('the filters narrow the list, whose heading names a folder that was chosen whole', async () => {
  await button('Feed').click()
  // Ticking the folder takes both of its feeds: 4 items from Water and 2 from Birds.
  await page().getByRole('checkbox', { name: 'Nature' }).check()
  await expectRowCount(6)
  await page().getByRole('heading', { name: 'Nature' }).waitFor()
  await button('Expand Nature').click()
  await page().getByRole('checkbox', { name: 'Water' }).uncheck()
  await press('Escape')
  // With Water unticked the folder is no longer chosen whole, so the filter names the one feed
  // that is left.
  await button('Feed Birds').waitFor()
  await expectRowCount(2)

  await button('Time All time').click()
  // Found by its mark, so the test needs no date of its own.
  const today = page().locator('[data-today] button')
  await today.click()
  await page().getByRole('button', { name: 'Today', exact: true, pressed: true }).waitFor()
  // The first click already counts as "Today", but the dialog stays open for the end of the range.
  // The second click on the same day closes it.
  await today.click()
  await page().getByRole('dialog').waitFor({ state: 'detached' })
  await button('Time Today').click()
  await button('Yesterday').click()
  await page().getByText('No items match these filters').waitFor()
  await button('Reset').click()
  // The reset clears the feed as well as the time, or two rows would remain.
  await expectRowCount(100)
})

test('"Mark all as seen" reaches the rows that are not drawn, and a range of rows is deleted and brought back', async () => {
  await button('Mark all as seen').click()
  // The last note lies beyond the hundred rows that are loaded, so its status is read from the
  // database.
  await expectStatus(`Note ${NOTES - 1}`, 'seen')
  await undo('Marked as seen')
  await expectStatus(`Note ${NOTES - 1}`, 'unseen')

  await row('Note 0').getByRole('checkbox').click()
  // Note 1 is not clicked itself. It is deleted as part of the range from 0 to 2.
  await row('Note 2')
    .getByRole('checkbox')
    .click({ modifiers: ['Shift'] })
  await page().getByRole('toolbar', { name: 'Bulk actions' }).getByRole('button', { name: 'Delete' }).click()
  // Deleting sets a status and keeps the record, which the undo then brings back as unseen.
  await expectStatus('Note 1', 'ignored')
  expect(await row('Note 1').count()).toBe(0)
  await undo('Deleted 3 items')
  await row('Note 1').getByRole('img', { name: 'Unseen' }).waitFor()
})

test('an item opens in a tab and is seen; the keys step through the list, but not from a menu', async () => {
  await open('Ice')
  await expectStatus('Ice', 'seen')
  await reader('Ice').getByText('Paragraph 0').waitFor()
  // Pressed without a click in the text first: opening an item must be enough for the keys to
  // scroll it.
  await press('End')
  await expect
    .poll(() =>
      reader('Ice')
        .locator('[data-page-keys]')
        .evaluate((text) => text.scrollTop),
    )
    .toBeGreaterThan(0)
  await press('j')
  await reader('Reeds').waitFor()
  // Stepping on replaces the item in its tab and opens no second one.
  await expectTabs('Reeds')

  await reader('Reeds').getByRole('button', { name: 'Save to…' }).click()
  await page().getByRole('menu').waitFor()
  // While the menu is open, the key must not step on. The Escape then closes the menu and leaves
  // the item open.
  await press('j')
  await press('Escape')
  await page().getByRole('menu').waitFor({ state: 'detached' })
  await expectTabs('Reeds')

  await button('Focus mode').click()
  // Focus mode shows the item without tabs. The first Escape leads back to the tab, and a later
  // one closes the item.
  await expectTabs()
  await press('Escape')
  await expectTabs('Reeds')
  await press('k')
  await reader('Ice').getByText('Paragraph 0').waitFor()
  await press('Escape')
  await reader('Ice').waitFor({ state: 'detached' })
  // Hovering fails if something still covers the row, so this shows that the list is back.
  await row('Reeds').hover()
})

test('items beside the list share one tab unless it is pinned, and the tabs are back after a reload', async () => {
  const fromTabMenu = async (title: string, entry: RegExp) => {
    await page().getByRole('tab', { name: title }).click({ button: 'right' })
    await page().getByRole('menuitem', { name: entry }).click()
  }
  await open('Ice')
  await fromTabMenu('Ice', /split/i)
  // Ice is not pinned, so Reeds takes over its tab.
  await open('Reeds')
  await expectTabs('Reeds')
  await fromTabMenu('Reeds', /^Pin/)
  await open('Silt')
  // Reeds is pinned and stays. Silt gets a new tab, which Tides then takes over, so there are two.
  await open('Tides')
  await expect.poll(() => page().getByRole('tab').count()).toBe(2)
  expect(await row('Tides').getAttribute('aria-current')).toBe('true')

  // The tabs must be stored before the reload, or the last change could be missing afterwards.
  await expect
    .poll(() => page().evaluate(() => localStorage.getItem('pageTabs:feedItems')))
    .toContain('"rel":"feed:Tides"')
  await page().reload()
  await page().getByRole('button', { name: 'All items' }).first().click()
  await reader('Tides').waitFor()

  await row('Tides').hover()
  await row('Tides').getByRole('button', { name: 'Delete' }).click()
  // Deleting the open item closes its tab, and the pinned one comes forward.
  await reader('Reeds').waitFor()
  await undo('Deleted 1 item')
  // The undo restores the status from before the deletion, so the item is seen, not unseen.
  await expectStatus('Tides', 'seen')
})

test('an item without text gets the article behind its link, or says that there is none', async () => {
  await open('Cranes')
  await reader('Cranes').getByText('The cranes came late').waitFor()
  // The next item is Herons. The test has given the site no answer for its link yet, so there is
  // no article to show.
  await button('Next').click()
  await reader('Herons').getByText('This feed only provides titles.').waitFor()
  await button('Open original in browser').waitFor()
})

test('saving can be undone, and an excerpt saves the item and opens it in the library', async () => {
  await row('Silt').hover()
  await row('Silt').getByRole('button', { name: 'Save', exact: true }).click()
  await row('Silt').getByRole('button', { name: 'Saved to Unsorted' }).waitFor()
  await undo('Saved to Unsorted')
  await row('Silt').getByRole('button', { name: 'Save', exact: true }).waitFor()
  // Undoing a save must also take the new source out of the library. This needs a library in which
  // no earlier test has left anything.
  expect(await select('SELECT title FROM books')).toEqual([])

  await open('Silt')
  // A triple click selects the whole paragraph. The position near its left edge makes sure that it
  // hits text.
  await reader('Silt')
    .getByText('Paragraph 2 of')
    .click({ clickCount: 3, position: { x: 20, y: 10 } })
  await button('Translate').click()
  // No key was stored, so translating ends in this hint.
  await page().getByText('Add a DeepSeek API key in Settings first.').waitFor()
  await press('Escape')
  await reader('Silt')
    .getByText('Paragraph 3 of')
    .click({ clickCount: 3, position: { x: 20, y: 10 } })
  await button('Excerpt').click()
  await reader('Silt').waitFor({ state: 'detached' })
  // A paragraph outside the excerpt shows that the whole item is open in the library.
  await page().getByText('Paragraph 5 of Silt.').waitFor()
  await expectStatus('Silt', 'saved')
  // The test does not know the path of the new file, so it looks for the item's title in the
  // names.
  const files = readdirSync(wiki.root, { recursive: true, encoding: 'utf8' })
  expect(wiki.read(files.find((rel) => rel.includes('Silt')) ?? '')).toContain('Paragraph 3 of Silt.')
})

test('a citation in a page opens its item', async () => {
  await wiki.open('Winter')
  await page().locator('[data-feed-citation="Reeds"]').click()
  await reader('Reeds').getByText('Paragraph 0 of Reeds.').waitFor()
})

test('an item is saved straight into a topic, and the keys then go on through the list', async () => {
  await open('Ice')
  await reader('Ice').getByRole('button', { name: 'Save to…' }).click()
  await page().getByRole('menuitem', { name: 'Save to topic…' }).click()
  const dialog = page().getByRole('dialog', { name: 'Add to topic' })
  await dialog.getByRole('searchbox').pressSequentially('lak')
  await dialog.getByRole('radio', { name: 'Lakes' }).check()
  await dialog.getByRole('button').last().click()
  await reader('Ice').getByRole('button', { name: 'Saved to “Lakes”' }).waitFor()
  // The focus has to be back in the item before the next key, or "j" would not reach the list.
  await expect.poll(() => reader('Ice').evaluate((item) => item.contains(document.activeElement)), PATIENCE).toBe(true)
  await press('j')
  await reader('Reeds').waitFor()
})

test('a site that is slow to answer holds up no other save, and each source is asked for its topic', async () => {
  // The site's answer stays open until the test resolves it, so the save of Herons hangs for as
  // long as the test needs.
  const answer = Promise.withResolvers<string>()
  site.answers['/missing'] = () => answer.promise
  async function saveToTopic(itemId: string): Promise<void> {
    await row(itemId).hover()
    await row(itemId).getByRole('button', { name: 'Save to…' }).click()
    await page().getByRole('menuitem', { name: 'Save to topic…' }).click()
  }
  await saveToTopic('Herons')
  await row('Tides').hover()
  await row('Tides').getByRole('button', { name: 'Save', exact: true }).click()
  await row('Tides').getByRole('button', { name: 'Saved to Unsorted' }).waitFor()
  // Tides is saved by now, while Herons still waits: neither save blocks the other.
  await row('Herons').getByRole('button', { name: 'Saving…' }).waitFor()

  await saveToTopic('Reeds')
  const dialog = page().getByRole('dialog', { name: 'Add to topic' })
  // Reeds brings its own text, so its question comes first although Herons was started earlier.
  await dialog.getByText('“Reeds”').waitFor()
  answer.resolve('<title>On herons</title><article><p>They stand still.</p></article>')
  // The item is saved while the question about Reeds is still open. Its own question has to wait
  // for its turn.
  await expectStatus('Herons', 'saved')
  // The second click of the pair may land on the next question and must not cancel it.
  await dialog.getByRole('button', { name: 'Cancel' }).dblclick()
  // The question uses the title of the fetched page, not the item's name in the feed.
  await dialog.getByText('“On herons”').waitFor()
  await press('Escape')
  await dialog.waitFor({ state: 'detached' })
})
