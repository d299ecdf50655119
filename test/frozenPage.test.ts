// A picture that no browser finishes drawing costs the user half a minute, and no word.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { endlessSvg } from '../shell/src/testing/endlessSvg.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

/** The page counts as frozen after 25 s, and later on a busy machine. */
const PATIENCE_MS = 240_000

let wiki: WikiWindow

const page = () => wiki.app.page
const editor = () => page().locator('.page-text[contenteditable="true"]:visible')
const unsaved = () => page().getByRole('group', { name: 'External changes' })
const summary = (text: string) => `---\ntopic: Lakes\n---\n\n${text}\n`

beforeAll(async () => {
  wiki = await startWithWiki({
    files: {
      'questions/Lakes.md': '',
      '输出/Notes.md': summary('Typed:'),
      '输出/Trap.md': summary('![](endless.svg)'),
      '输出/endless.svg': endlessSvg(),
    },
    // The user leaves the page with the unsaved words.
    dialogAnswers: [true],
  })
})
afterAll(() => wiki?.app.stop())

test('the page after one that froze opens without it and with all unsaved words', {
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
  await page().getByText('did not respond').waitFor()
  await page().getByRole('heading', { name: 'Recent' }).waitFor()

  await wiki.open('Notes')
  await editor().getByText('Typed: mine').waitFor()
  await unsaved().waitFor()
  expect(await page().getByRole('tab').allInnerTexts()).toEqual(['Notes'])
})
