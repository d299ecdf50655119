// A picture that no browser finishes drawing costs the user half a minute, and no word.

import type { Row } from '@quillmere/core/db/connection.ts'
import { isFeedIcon } from '@quillmere/core/feedIcon.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seedFeeds } from '../app/renderer/feeds/testing/testFeeds.ts'
import { endlessSvg } from '../shell/src/testing/endlessSvg.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

/** The page counts as frozen after 25 s, and later on a busy machine. */
const PATIENCE_MS = 240_000

const SQUARE = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><path d="M0 0h9v9z"/></svg>'

let wiki: WikiWindow

const page = () => wiki.app.page
const editor = () => page().locator('.page-text[contenteditable="true"]:visible')
const unsaved = () => page().getByRole('group', { name: 'External changes' })
const summary = (text: string) => `---\ntopic: Lakes\n---\n\n${text}\n`

beforeAll(async () => {
  const rows: Record<string, Row[]> = {}
  await seedFeeds(
    { insert: async (table, tableRows) => void Object.assign(rows, { [table]: tableRows }) },
    {
      feeds: [
        { id: 'Tides', iconDataUrl: `data:image/svg+xml;base64,${btoa(endlessSvg())}` },
        { id: 'Birds', iconDataUrl: `data:image/svg+xml;base64,${btoa(SQUARE)}` },
      ],
      items: [{ id: 'Ebb' }, { id: 'Terns', feedId: 'Birds' }],
    },
  )
  wiki = await startWithWiki({
    files: {
      'questions/Lakes.md': '',
      '输出/Notes.md': summary('Typed:'),
      '输出/Trap.md': summary('![](endless.svg)'),
      '输出/endless.svg': endlessSvg(),
    },
    rows,
    // The user leaves the page with the unsaved words.
    dialogAnswers: [true],
  })
})
afterAll(() => wiki?.app.stop())

test('icons that were stored as their sites sent them freeze no list, since only bitmaps are shown', async () => {
  const icons = () => page().locator('main img')
  const isShown = (feed: string) => page().locator('li, tr', { hasText: feed }).locator('img').waitFor()
  for (const list of ['All items', 'Manage feeds']) {
    await page().getByRole('button', { name: list, exact: true }).click()
    await isShown('Birds')
    const addresses = await icons().evaluateAll((images) => images.map((image) => (image as HTMLImageElement).src))
    expect(addresses.filter((address) => !isFeedIcon(address))).toEqual([])
  }
})

test('a page that froze is named by the next one, which opens without it and with all unsaved words', {
  timeout: PATIENCE_MS,
}, async () => {
  await wiki.open('Notes')
  await editor().getByText('Typed:').click()
  await page().keyboard.press('End')
  await page().keyboard.insertText(' mine')
  // Until the user has chosen a version, the words are only in the database.
  wiki.write('输出/Notes.md', summary('Other.'))
  await unsaved().waitFor()

  const loadedAnew = new Promise((resolve) => page().once('load', resolve))
  await wiki.open('Trap')
  await loadedAnew
  await wiki.app.reattach()
  await page().getByText('"Trap" did not respond').waitFor()
  await page().getByRole('heading', { name: 'Recent' }).waitFor()

  await wiki.open('Notes')
  await editor().getByText('Typed: mine').waitFor()
  await unsaved().waitFor()
  expect(await page().getByRole('tab').allInnerTexts()).toEqual(['Notes'])
})
