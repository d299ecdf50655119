// `get_app_context` tells an outside caller what the real window shows, on every screen, and what is selected there.

import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { digestRel, localDate } from '@quillmere/core/tools/briefing/digest.ts'
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { epub } from '../tools/books.ts'
import { pdf } from '../tools/pdfs.ts'
import { type CallTool, connectTools } from './toolCalls.ts'
import { showTopicsHome, startWithWiki, type WikiWindow } from './wikiWindow.ts'

const PATIENCE = { timeout: 20_000 }
/**
 * The short id of a book is `b_` and the first six characters of its id: `ponds001` gives
 * `b_ponds0`.
 */
const PONDS = { title: 'The Ponds', short_id: 'b_ponds0' }
/**
 * A feed item has no prefix and keeps eight characters: `ice0000001` gives `ice00000`.
 */
const ICE = { title: 'Late ice', short_id: 'ice00000' }

let wiki: WikiWindow
let callTool: CallTool

beforeAll(async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quillmere-context-'))
  const [book, copy, paper] = [join(folder, 'ponds.epub'), join(folder, 'copy.epub'), join(folder, 'tides.pdf')]
  // A click near the edge of the page would turn it.
  const pages = ['<p style="text-align: center"><span>Skywater</span></p>']
  // Both books have the same pages, so only their ids, titles and places in the wiki tell them
  // apart.
  for (const path of [book, copy]) writeFileSync(path, epub({ title: 'The Ponds', pages }))
  writeFileSync(paper, pdf([{ lines: ['Ebbing'] }]))
  const item = { id: 'ice0000001', feed_id: 'notes', guid: 'ice', title: ICE.title, content_html: '<p>Gauge</p>' }
  // `Lakes` lists `ponds001` in its front matter and `Silt` names `Lakes` as its topic, while no
  // topic lists `unfiled1` or `tides001`. The tests below rest on these ties.
  wiki = await startWithWiki({
    files: {
      'questions/Lakes.md': '---\nbook_ids: [ponds001]\n---\n',
      'concepts/Silt.md': '---\ntopic: Lakes\n---\n\nSediment\n',
      [digestRel(localDate())]: 'Cranes left.\n',
    },
    rows: {
      books: [
        { id: 'ponds001', title: PONDS.title, file_path: book, created_at: 1 },
        { id: 'unfiled1', title: 'Unfiled', file_path: copy, created_at: 1 },
        { id: 'tides001', title: 'Tides', format: 'pdf', file_path: paper, created_at: 2 },
      ],
      feeds: [{ id: 'notes', title: 'Field Notes', url: 'http://127.0.0.1:9/feed', enabled: 0, created_at: 1 }],
      feed_items: [{ ...item, fetched_at: Date.now() }],
    },
  })
  await wiki.app.page.setViewportSize({ width: 1400, height: 900 })
  wiki.app.page.setDefaultTimeout(PATIENCE.timeout)
  callTool = await connectTools(wiki.app)
})
// `wiki` is still undefined here if the setup failed before the application had started.
afterAll(() => wiki?.app.stop())

const main = () => wiki.app.page.getByRole('main')
/**
 * Passes over hidden copies of the words and takes the first visible one, in the main region only.
 */
const text = (words: string) => main().getByText(words, { exact: true }).filter({ visible: true }).first()
const press = (name: string) => wiki.app.page.getByRole('button', { name, exact: true }).first().click()
/**
 * A book inside a topic is drawn in the embedded reader's own frame, so `text` cannot find its
 * words.
 */
const bookText = () => wiki.app.page.frameLocator('[data-embedded-reader] iframe').getByText('Skywater')

async function context(): Promise<object> {
  // `captured_at` differs from call to call, so it is left out. The other two are the same on
  // every screen and are checked here, which leaves only the facts that a test has to name.
  const { app_running, captured_at: _time, ui_language, ...facts } = await callTool('get_app_context', { any: 1 })
  expect([app_running, ui_language]).toEqual([true, 'en'])
  return facts
}
/**
 * Polls, since the window may need a moment to follow a click. The comparison covers the whole
 * object: a `selection` or `book` left over from an earlier screen fails it too.
 */
const expectContext = (facts: object) => expect.poll(context, PATIENCE).toEqual(facts)

/** Selects the word again until the facts match: a reader that is still opening may move its page under the pointer. */
function expectAfterSelecting(word: Locator, facts: object): Promise<void> {
  return vi.waitFor(async () => {
    // The box is measured anew at each attempt, in the coordinates of the window even for a word
    // inside a frame, so the mouse can use it directly. A word that is not drawn yet has no box
    // and counts as 0, 0.
    const { x = 0, y = 0 } = (await word.boundingBox()) ?? {}
    // A double click selects the word under the pointer. The offset moves it from the corner of
    // the box into the word.
    await wiki.app.page.mouse.dblclick(x + 12, y + 10)
    expect(await context()).toEqual(facts)
  }, PATIENCE)
}

/** Expects the same facts while the user writes in the assistant's panel, which takes the selection from the page. */
async function expectWhileAsking(facts: object): Promise<void> {
  const { page } = wiki.app
  const panel = page.locator('[data-assistant-panel]')
  await page.locator('[data-assistant-disc]').click()
  await panel.locator('textarea').click()
  await page.keyboard.type('Why?')
  // Looks once, without polling, so the facts must already hold while the text field has the
  // focus.
  expect(await context()).toEqual(facts)
  // Choosing a model and then clicking the heading move the focus again, through a menu that is
  // looked up outside the panel.
  await panel.getByRole('button', { name: /^Model/ }).click()
  await page.getByRole('menuitemradio').first().click()
  await panel.getByRole('heading').first().click()
  expect(await context()).toEqual(facts)
  await page.locator('[data-assistant-disc]').click()
  // Waits until the panel has left the page, so that the last look sees the reader alone again.
  await panel.waitFor({ state: 'detached' })
  expect(await context()).toEqual(facts)
}

// The tests share one window, and each goes on where the one before it stopped. This one ends in
// the library, where the next finds `Unfiled`.
test('the context names the overview, the library, and a selection in a PDF', async () => {
  await expectContext({ view: 'home' })
  await press('Sources')
  await expectContext({ view: 'materials' })
  await text('Tides').click()
  const tides = { title: 'Tides', short_id: 'b_tides0' }
  await expectAfterSelecting(text('Ebbing'), { view: 'reader', book: tides, selection: 'Ebbing' })
  await expectWhileAsking({ view: 'reader', book: tides, selection: 'Ebbing' })
  await press('Sources')
  await expectContext({ view: 'materials' })
})

test('the context names a selection in an EPUB that is in no topic', async () => {
  await text('Unfiled').click()
  const facts = { view: 'reader', book: { title: 'Unfiled', short_id: 'b_unfile' }, selection: 'Skywater' }
  // Opened from the library, the book is in a frame directly under the main region, not in the
  // embedded reader that `bookText` searches.
  await expectAfterSelecting(main().frameLocator('iframe').getByText('Skywater'), facts)
  await expectWhileAsking(facts)
})

test('the context names a topic, a selection in its book while the book is shown, and one in a page', async () => {
  await showTopicsHome(wiki.app.page)
  // The list of topics has no name of its own in the context and counts as `other`.
  await expectContext({ view: 'other' })
  await wiki.open('Lakes')
  const topic = { view: 'topic', topic: 'Lakes' }
  await expectContext(topic)
  // The topic's map shows the title too, once it is drawn.
  await main().getByRole('region', { name: 'This topic · Lakes' }).getByText(PONDS.title).click()
  // The kinds of tabs are Chinese words even though `ui_language` is `en`.
  const open_tabs = [{ title: PONDS.title, kind: '原文' }]
  await expectAfterSelecting(bookText(), { ...topic, book: PONDS, open_tabs, selection: 'Skywater' })

  const silt = { title: 'Silt', kind: '概念' }
  // The open page carries its path, but its entry among the tabs does not.
  const page = { ...silt, path: 'concepts/Silt.md' }
  await main().getByLabel('New or open').click()
  await wiki.app.page.getByRole('menuitem', { name: 'Silt' }).click()
  // Once `Silt` is in front, `book` and `selection` must be gone, while the book keeps its tab,
  // before the new one.
  await expectContext({ ...topic, page, open_tabs: [...open_tabs, silt] })

  await wiki.open('Silt')
  // Opened by itself, the same page is a `document` without a topic, and the topic's tabs are not
  // listed.
  const inPage = { view: 'document', page, open_tabs: [silt] }
  await expectAfterSelecting(text('Sediment'), { ...inPage, selection: 'Sediment' })
  await expectWhileAsking({ ...inPage, selection: 'Sediment' })
  // A single click drops the selection, and the `selection` fact has to go with it.
  await text('Sediment').click()
  await expectContext(inPage)
})

test("the context names today's briefing, the stream, a selection in an item, and the feed directory", async () => {
  await press('Daily digest')
  // The setup wrote a briefing for this same local date.
  await expectContext({ view: 'digest', digest: localDate() })
  await press('All items')
  await expectContext({ view: 'feeds' })
  await text(ICE.title).click()
  // The item gets a tab of its own, whose kind is again a Chinese word.
  const open_tabs = [{ title: ICE.title, kind: '订阅文章' }]
  await expectAfterSelecting(text('Gauge'), { view: 'feed_item', feed_item: ICE, open_tabs, selection: 'Gauge' })
  await expectWhileAsking({ view: 'feed_item', feed_item: ICE, open_tabs, selection: 'Gauge' })
  await wiki.app.page
    .getByRole('button', { name: /^Manage/ })
    .first()
    .click()
  await main()
    .getByRole('button', { name: /Discover/ })
    .click()
  // The directory reports its view alone: the item and its tab, still listed a moment ago, must no
  // longer appear.
  await expectContext({ view: 'feed_manager' })
})
