// Citing, copying and pasting in the running application: from an article and from other pages into a summary.

import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

/**
 * Ends with the blank line that sets the front matter off from the body, so a body can be added to
 * it directly, both in the files written here and in the text expected of them.
 */
const HEAD = '---\ntopic: Ice\n---\n\n'
const SUMMARY = '输出/Winter notes.md'
const WRAPPED = '输出/Wrapped.md'
const CONCEPT = 'concepts/Density.md'
/**
 * The line ends, the underscores and the asterisks are the point of this text: an editor that
 * wrote the page anew in a style of its own would change them, and the comparison of the whole
 * file would fail.
 */
const WRAPPED_BODY = 'A first line\r\nand a _second_ one.\r\n\r\n* one\r\n* two\r\n\r\n[A site](https://a.org/ice)\r\n'

const scratch = mkdtempSync(join(tmpdir(), 'quillmere-citing-'))
const opened = join(scratch, 'opened')
let wiki: WikiWindow
let page: Page

beforeAll(async () => {
  // Created empty, so that reading it before a link is opened gives an empty string.
  writeFileSync(opened, '')
  writeFileSync(join(scratch, 'xdg-open'), `#!/bin/sh\necho "$1" >> ${opened}\n`, { mode: 0o755 })
  // The scratch folder comes first in PATH, so the script above is found before a real `xdg-open`.
  // It adds a line with its first argument to `opened`, which makes an opened address visible to
  // the test.
  wiki = await startWithWiki({
    env: { PATH: scratch + delimiter + process.env.PATH },
    files: {
      'questions/Ice.md': '---\nstatus: 未解答\nbook_ids:\n  - lake\n---\n',
      [SUMMARY]: `${HEAD}My own words.\n`,
      [WRAPPED]: HEAD + WRAPPED_BODY,
      [CONCEPT]: 'Water is _densest_ at four degrees.\n\nIce floats.\n\nSalt lowers the freezing point.\n',
    },
    rows: {
      books: [{ id: 'lake', title: 'The lake', file_path: 'https://a.org/lake', format: 'article', created_at: 1 }],
      content_raw: [{ book_id: 'lake', raw_text: '<p>The ice is a lid.</p><p>Fish live below it.</p>' }],
    },
  })
  page = wiki.app.page
})
afterAll(() => wiki?.app.stop())

const shown = (words: string) => page.getByText(words).filter({ visible: true }).first()
const button = (name: string) => page.getByRole('button', { name, exact: true }).filter({ visible: true })
/**
 * Gives "ab12cd" for a file with "Ice floats. ^ab12cd", and undefined as long as the words carry
 * no id, which is what the polls below wait on. The words are used as a pattern.
 */
const idOf = (words: string) => new RegExp(`${words} \\^(\\w{6})`).exec(wiki.read(CONCEPT))?.[1]

/** Selects by a triple click, whose selection reaches into the next block. */
async function select(paragraph: Locator): Promise<void> {
  // One triple click may come too early to bring up the toolbar. Each try clicks again and waits
  // up to two seconds; a timeout is swallowed, so the count is 0 and the poll goes on.
  await expect
    .poll(
      async () => {
        await paragraph.click({ clickCount: 3, position: { x: 8, y: 8 } })
        await page
          .getByRole('toolbar')
          .filter({ visible: true })
          .first()
          .waitFor({ timeout: 2000 })
          .catch(() => {})
        return page.getByRole('toolbar').filter({ visible: true }).count()
      },
      { timeout: 20_000 },
    )
    .toBeGreaterThan(0)
}

/**
 * Splits the page right below "My own words.", so what is typed or pasted next lands there, ahead
 * of anything that already follows.
 */
async function startNewParagraph(): Promise<void> {
  await shown('My own words.').click()
  await page.keyboard.press('End')
  await page.keyboard.press('Enter')
}

/**
 * Returns once the status line offers to cite, so that the selections a test makes next are made
 * while citing is on.
 */
async function pickSource(query: string): Promise<void> {
  await startNewParagraph()
  await page.keyboard.type('/')
  await page.getByRole('menuitem', { name: /^Reference/ }).click()
  await page.getByRole('dialog', { name: 'Reference' }).getByRole('combobox').waitFor()
  await page.getByRole('dialog', { name: 'Reference' }).getByRole('combobox').fill(query)
  await page.keyboard.press('Enter')
  await page.getByRole('status').filter({ hasText: 'Cite to' }).waitFor()
}

const summary = () => expect.poll(() => wiki.read(SUMMARY), { timeout: 20_000 })

test('a typed word changes one line of a page that is wrapped by hand, and a click opens its link', async () => {
  await wiki.open('Wrapped')
  await shown('A first line').click({ position: { x: 1, y: 8 } })
  await page.keyboard.press('Home')
  await page.keyboard.type('New. ')
  await expect.poll(() => wiki.read(WRAPPED), { timeout: 20_000 }).toBe(`${HEAD}New. ${WRAPPED_BODY}`)

  await shown('A site').hover()
  await page.getByRole('tooltip').filter({ hasText: 'https://a.org/ice' }).waitFor()
  await shown('A site').click()
  await expect.poll(() => readFileSync(opened, 'utf8'), { timeout: 20_000 }).toBe('https://a.org/ice\n')
})

test('an article opens beside the summary, and what is cited or copied there lands at the caret', async () => {
  await wiki.open('Winter notes')
  await pickSource('lake')
  await select(shown('The ice is a lid.'))
  await button('Cite').click()
  // The position is "para:0" with its colon escaped, counted from zero. The end of the pattern
  // also shows that the empty paragraph, in which the slash was typed, is gone.
  await summary().toMatch(/My own words\.\n\n:::excerpt\{src=book:lake pos=para%3A0\}\nThe ice is a lid\.\n:::\n$/)

  await select(shown('Fish live below it.'))
  await page.keyboard.press('Control+c')
  await button('Done').click()
  // Typing has to wait until the focus is back in an editor, or the first keys would go elsewhere.
  await page.locator('[contenteditable=true]:focus').waitFor()
  await page.keyboard.type('Mine below.')
  await summary().toMatch(/\nThe ice is a lid\.\n:::\n\nMine below\.\n$/)
  await startNewParagraph()
  await page.keyboard.press('Control+v')
  await summary().toContain('My own words.\n\nFish live below it.[[book:lake?pos=para%3A1]]\n\n:::excerpt')
})

test('citing a page that is only read writes block ids to its file, and it can be edited afterwards', async () => {
  await wiki.open('Density')
  await select(shown('Ice floats.'))
  await button('Reference').click()
  await page.getByRole('menuitem', { name: 'Winter notes' }).click()
  await shown('Added to “Winter notes”').waitFor()
  await expect.poll(() => idOf('Ice floats.'), { timeout: 20_000 }).toBeDefined()
  // The expected text is put together once, when this line is reached, and not at each try. The id
  // must therefore be in the file already, which the poll above ensures.
  await summary().toContain(`:::excerpt{src=concepts/Density.md block=${idOf('Ice floats.')}}\nIce floats.\n:::\n`)

  // Drops the earlier selection, since `select` is content with any toolbar in sight.
  await shown('Salt lowers').click()
  await select(shown('Water is'))
  await button('Copy').click()
  await expect.poll(() => idOf('four degrees.'), { timeout: 20_000 }).toBeDefined()
  const withIds = wiki.read(CONCEPT)
  // The paragraph about salt was neither cited nor copied, and so gets no id.
  expect(withIds).toMatch(/^Water is _densest_ at four degrees\. \^\w{6}\n\nIce floats\. \^\w{6}\n\nSalt.*point\.\n$/)

  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await shown('Salt lowers').click()
  await page.keyboard.press('End')
  await page.keyboard.type('!')
  await expect.poll(() => wiki.read(CONCEPT), { timeout: 20_000 }).toBe(withIds.replace('point.', 'point.!'))

  await wiki.open('Winter notes')
  await startNewParagraph()
  await page.keyboard.press('Control+v')
  // The paste takes on the summary's own form: `_densest_` becomes `*densest*`, and the id written
  // while copying becomes the target of the link.
  await summary().toContain(`\n\nWater is *densest* at four degrees.[[Density#^${idOf('four degrees.')}]]\n\n`)
})
