// An outside client keeps feeds and topics in order, and the screens that are open follow without a reload.

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Row } from '@quillmere/core/db/connection.ts'
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type FeedSite, openFeedSite } from '../app/renderer/feeds/testing/feedSite.ts'
import { seedFeeds } from '../app/renderer/feeds/testing/testFeeds.ts'
import { epub } from '../tools/books.ts'
import { type CallTool, connectTools } from './toolCalls.ts'
import { pageOfTopic, topicFile } from './topicFolder.ts'
import { showTopicsHome, startWithWiki, type WikiWindow } from './wikiWindow.ts'

/**
 * Serves both the polling of files and, through the page's default timeout, the waits on the
 * screen.
 */
const PATIENCE = { timeout: 20_000 }
const PROSE = `<p>${'The cranes came late this year, and nobody at the estuary could say why. '.repeat(12)}</p>`
const shelf = mkdtempSync(join(tmpdir(), 'quillmere-shelf-'))

/**
 * One application serves all tests here, and what they change stays. The second test still needs
 * Lakes, which the last one renames, so their order matters.
 */
let wiki: WikiWindow
let site: FeedSite
let callTool: CallTool

/**
 * A function, because `wiki` has no value until `beforeAll` has run.
 */
const page = () => wiki.app.page
const button = (name: string) => page().getByRole('button', { name, exact: true })
const feeds = (action: string, args: Row) => callTool('manage_feeds', { action, ...args })
const topics = (action: string, args: Row) => callTool('manage_topics', { action, ...args })
const gone = (locator: Locator) => locator.waitFor({ state: 'detached' })

/**
 * The click puts the caret somewhere inside the text, and End takes it to the end of that line
 * before the typing begins.
 */
async function typeAfter(shown: string, typed: string): Promise<void> {
  await page().locator('.ProseMirror').getByText(shown).click()
  await page().keyboard.press('End')
  await page().keyboard.type(typed)
}

beforeAll(async () => {
  site = await openFeedSite()
  // `seedFeeds` writes to this object instead of a database, and the application is then started
  // with the collected rows. A second insert into the same table would replace the first.
  const rows: Record<string, Row[]> = {}
  await seedFeeds(
    { insert: async (table, tableRows) => void Object.assign(rows, { [table]: tableRows }) },
    {
      folders: [{ id: 'Nature' }],
      feeds: [{ id: 'Water', folderId: 'Nature' }, { id: 'Birds' }],
      items: [{ id: 'Ice' }, { id: 'c0ffee00', title: 'Cranes', feedId: 'Birds', contentHtml: PROSE }],
    },
  )
  const files = {
    ...topicFile('Lakes'),
    ...topicFile('Deserts'),
    '输出/Mud.md': pageOfTopic('Lakes', 'Mud remembers.'),
    '输出/Sand.md': pageOfTopic('Deserts', 'It sings.'),
    'concepts/Wind.md': pageOfTopic('Deserts', 'It carries.'),
  }
  wiki = await startWithWiki({ files, rows })
  page().setDefaultTimeout(PATIENCE.timeout)
  callTool = await connectTools(wiki.app)
}, 90_000)

afterAll(async () => {
  await wiki.app.stop()
  site.close()
  rmSync(shelf, { recursive: true })
})

test('the stream and the table of feeds follow manage_feeds', async () => {
  const items = () => page().locator('li[data-item-id]')
  await page().getByRole('button', { name: 'All items' }).first().click()
  await items().getByText('Ice', { exact: true }).waitFor()
  // The site has to offer the feed before the tool is asked to follow it.
  const target = site.publish('/tides', { title: 'Tides', entries: [{ title: 'Neap' }] })
  await feeds('follow', { target, category: 'Coast', new_category: true })
  await items().getByText('Neap').waitFor()
  await feeds('mark', { status: 'deleted', category: 'Nature' })
  await gone(items().getByText('Ice', { exact: true }))

  // Finds a row by the button with its title, so after a renaming it must be asked for under the
  // new one.
  const row = (title: string) => page().locator('tbody tr', { has: button(title) })
  await button('Manage feeds').first().click()
  await row('Tides').getByText('Coast').waitFor()
  await feeds('update', { feeds: ['Tides'], title: 'Tide tables', paused: true })
  // Feeds and categories are addressed by their present names: the feed was found as "Tides" for
  // the last time above, and from here on the category answers to "Shore".
  await feeds('update', { category: 'Coast', new_name: 'Shore' })
  await row('Tide tables').getByText('Shore').waitFor()
  await row('Tide tables').getByText('Paused').waitFor()
  await feeds('unfollow', { categories: ['Shore'], confirm: true })
  await gone(row('Tide tables'))
}, 90_000)

test('calls that are sent together run in their order, and do not wait for what another downloads', async () => {
  // `fetched` tells the test that the download has begun, and `article` holds the answer back
  // until the test gives it.
  const fetched = Promise.withResolvers<void>()
  const article = Promise.withResolvers<string>()
  site.answers['/dunes'] = () => {
    fetched.resolve()
    return article.promise
  }
  // Not awaited, because it cannot finish before the article is released further down.
  const moving = topics('move', { topic: 'Lakes', items: [`${site.origin}/dunes`, 'Sand', 'Wind'] })
  // Both calls have to finish while the download is still held. If they waited for it, this line
  // would never be passed, since the article is released only after it.
  const [deleted] = await Promise.all([
    topics('delete', { topic: 'Deserts' }),
    callTool('edit_page', { action: 'edit', title: 'Sand', position: 'end', new_text: 'Still here.' }),
  ])
  // Sand and Wind had already left Deserts when the deletion ran, although all the calls were sent
  // together.
  expect(deleted.removed_topic_pages).toBe(0)
  await fetched.promise
  article.resolve(`<title>Dunes</title><article>${PROSE}</article>`)
  // Three items were moved, but only the article counts as a source; the other two are pages of
  // the wiki.
  expect((await moving).summary).toBe('3 of 3 succeeded, 0 failed; "Lakes" now has 1 source(s).')
  for (const rel of ['输出/Sand.md', 'concepts/Wind.md']) expect(wiki.read(rel)).toMatch(/topic: .*Lakes/)
  // The edit was sent after the move and must find the page in its new state, so the file shows
  // both changes.
  expect(wiki.read('输出/Sand.md')).toContain('Still here.')
}, 90_000)

test('the topics home follows manage_topics', async () => {
  const cell = (status: string) => page().locator(`[data-status-group="${status}"] [data-topic-rel$="/Fog.md"]`)
  await showTopicsHome(page())
  await topics('create', { name: 'Fog', intro: 'Where it comes from.' })
  // The tool and the screen use different words: a new topic appears in this group, and the status
  // 研究中 set below appears as 部分回答.
  await cell('未解答').waitFor()
  await topics('set_status', { topic: 'Fog', status: '研究中' })
  await cell('部分回答').waitFor()
  await topics('delete', { topic: 'Fog' })
  await gone(cell('部分回答'))
}, 90_000)

test('an open topic shows what is filed in it and follows its rename; what is typed in its page stays', async () => {
  const listing = (title: string) => page().getByRole('region', { name: `This topic · ${title}` })
  await wiki.open('Lakes')
  site.answers['/reeds'] = `<title>Reeds</title><article>${PROSE}</article>`
  const walden = join(shelf, 'Walden.epub')
  writeFileSync(walden, epub({ title: 'Walden', pages: [PROSE] }))
  // One item for each outcome: a stored feed item, a web page, a book, the same book again, an
  // address without a page and a path without a file. The results come back in this order, so the
  // second Walden is the one already in the library.
  const items = ['c0ffee00', `${site.origin}/reeds`, walden, walden, `${site.origin}/missing`, join(shelf, 'No.pdf')]
  const { results } = await topics('move', { topic: 'Lakes', items })
  expect(results.map(({ status }: Row) => status)).toEqual([
    'imported',
    'imported',
    'imported',
    'already in library',
    'failed',
    'failed',
  ])
  expect(results.at(-1).reason).toContain('no file at this path')
  for (const title of ['Cranes', 'Reeds', 'Walden']) await listing('Lakes').getByText(title, { exact: true }).waitFor()

  await listing('Lakes').getByText('Mud', { exact: true }).click()
  await typeAfter('Mud remembers.', ' Silt too.')
  // The rename runs while the keys are being pressed. Four characters at 100 ms each take about
  // 0.4 s, which gives the two time to overlap.
  const renaming = topics('rename', { topic: 'Lakes', new_name: 'Meres' })
  await page().keyboard.type(' And', { delay: 100 })
  await renaming
  await page().getByRole('navigation', { name: 'Topic navigation' }).getByText('Meres').waitFor()
  // Typed without a new click, so the caret and the focus must have survived the change of the
  // topic's name.
  await page().keyboard.type(' clay.')
  await topics('move', { topic: 'Ponds', new_topic: true, intro: 'Small.', from_topic: 'Meres', with_pages: true })
  // The pattern wants the new topic and the whole typed sentence in one reading of the file, so
  // neither the tool nor the editor may have overwritten the other. It is polled because the
  // editor's text may reach the disk later.
  await expect.poll(() => wiki.read('输出/Mud.md'), PATIENCE).toMatch(/topic: .*Ponds[\s\S]*Silt too\. And clay\./)
}, 90_000)
