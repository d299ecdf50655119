// The card of a page in a topic's tab: its title, its outline, and the editing of a page that topics share.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { pageOfTopic, topicFile } from './topicFolder.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

const PATIENCE = { timeout: 15_000 }
/**
 * The address is on this machine, so no request leaves it. The picture stands inside a heading,
 * whose entry in the outline must do without it.
 */
const heldPicture = 'http://127.0.0.1:9/held.png'
/**
 * Thirty paragraphs before and after a heading make the page much taller than the window, so that
 * a click in the outline really has to scroll.
 */
const prose = Array.from({ length: 30 }, (_, line) => `Line ${line}.`).join('\n\n')

let wiki: WikiWindow
let page: Page

beforeAll(async () => {
  wiki = await startWithWiki({
    files: {
      ...topicFile('Lakes'),
      ...topicFile('Rivers'),
      '输出/Phosphorus.md': pageOfTopic(
        'Lakes',
        `## Inflow\n\n${prose}\n\n#### Rain ![](${heldPicture}) on<br>$km^2$\n\n${prose}\n\n## Mud ![](lost.png)\n\nLast.`,
      ),
      '输出/Weeds.md': pageOfTopic('Lakes', 'Weeds.'),
      '输出/Currents.md': pageOfTopic('Rivers', 'See [[Turnover]].'),
      'concepts/Turnover.md': pageOfTopic('Lakes', 'Twice a year.'),
    },
  })
  page = wiki.app.page
  // At this width the outline has room beside the text. The last test narrows the window and sets
  // it back.
  await page.setViewportSize({ width: 1280, height: 800 })
  await wiki.open('Lakes')
})
afterAll(() => wiki?.app.stop())

/**
 * The panels of other tabs stay in the document and are marked as hidden. The locator is evaluated
 * anew at each use, so it follows a switch of tabs.
 */
const card = () => page.locator('[data-tab-panel]:not([data-hidden-panel])')
const button = (name: string) => card().getByRole('button', { name, exact: true })
const editableText = () => card().locator('.page-text[contenteditable="true"]')
/**
 * A rename may not have created the file yet. Then the value is false, which differs from the
 * text, and the poll goes on instead of failing in the read.
 */
const expectBody = (rel: string, body: string) =>
  expect.poll(() => existsSync(join(wiki.root, rel)) && wiki.read(rel), PATIENCE).toBe(pageOfTopic('Lakes', body))

async function openTab(title: string): Promise<void> {
  await page.getByRole('heading', { level: 1 }).getByRole('button').click()
  await page.getByRole('region', { name: 'This topic · Lakes' }).getByText(title, { exact: true }).click()
  await card().locator('.page-text').waitFor()
}

/**
 * The click gives the focus but puts the caret where it lands, so Control+End has to move it to
 * the end.
 */
async function typeAtEnd(text: string): Promise<void> {
  await editableText().click()
  await page.keyboard.press('Control+End')
  await page.keyboard.type(text)
}

test('a shared page is edited only between Edit and Done, or a switch to another tab', async () => {
  await openTab('Turnover')
  // The page belongs to Lakes, and Rivers shares it through the link in "Currents". These are the
  // 2 topics of the notice below.
  await card().getByRole('group', { name: 'Shared page' }).getByRole('button', { name: 'Rivers' }).waitFor()
  expect(await editableText().count()).toBe(0)
  await button('Edit').click()
  await typeAtEnd(' One.')
  await button('Done').click()
  await page.getByText('All 2 topics now show the new version').waitFor()
  // The file is read once, without a poll, so the notice may appear only after the file is
  // written.
  expect(wiki.read('concepts/Turnover.md')).toContain('Twice a year. One.')

  await button('Edit').click()
  await typeAtEnd(' Two.')
  // Done is not pressed here: the switch of tabs alone has to save the text. The Edit button,
  // waited for at the end, shows that it has also ended the editing.
  await openTab('Weeds')
  await expectBody('concepts/Turnover.md', 'Twice a year. One. Two.')
  await page.getByRole('tab', { name: 'Turnover' }).click()
  await button('Edit').waitFor()
})

test("Enter in a summary's title leads to the end of its text, also across a rename; Escape renames nothing", async () => {
  await openTab('Weeds')
  const title = card().getByRole('textbox', { name: 'Summary title' })
  // Without the wait for the focus, the words could still go into the title's field.
  const typeInText = async (text: string) => {
    await card().locator('.page-text:focus').waitFor()
    await page.keyboard.type(text)
  }
  await title.fill('Dropped')
  await title.press('Escape')
  expect(await title.inputValue()).toBe('Weeds')
  await title.press('Enter')
  await typeInText(' One.')
  await title.fill('Plants')
  // This Enter renames the file as well. The text typed afterwards has to arrive in the file of
  // the new name, together with what was typed before.
  await title.press('Enter')
  await typeInText(' Two.')
  await expectBody('输出/Plants.md', 'Weeds. One. Two.')
})

test('the outline follows the text and the scrolling, and floats in a narrow card without changing its setting', async () => {
  await openTab('Phosphorus')
  const outline = card().getByRole('navigation', { name: 'Doc outline' })
  const indents = () =>
    outline
      .locator('button[title]')
      .evaluateAll((rows) => rows.map((row) => `${row.textContent} ${row.style.paddingLeft}`))
  // Rain is a heading of level 4 between two of level 2, so it stands 24px further in. Its entry
  // drops the picture, turns the line break into a space and keeps the formula's source.
  await expect.poll(indents, PATIENCE).toEqual(['Inflow 10px', 'Rain on km^2 34px', 'Mud 10px'])
  // Mud has a single short line after it, so it may not be able to scroll up to the top of the
  // view. It must be marked as current all the same.
  for (const heading of ['Rain', 'Mud']) {
    await outline.getByRole('button', { name: heading }).click()
    await outline.locator('[aria-current]', { hasText: heading }).waitFor()
  }
  await typeAtEnd('\n### Ice')
  await outline.getByRole('button', { name: 'Ice' }).waitFor()

  await page.setViewportSize({ width: 800, height: 800 })
  await outline.waitFor({ state: 'detached' })
  // Opening and closing the floating outline must not count as the user's choice for the wide
  // card: at 1280 pixels it has to come back by itself.
  await button('Expand outline').click()
  await button('Collapse outline').click()
  await outline.waitFor({ state: 'detached' })
  await page.setViewportSize({ width: 1280, height: 800 })
  await outline.waitFor()
})
