// Every control can be reached: in a narrow window, beside the assistant's disc, and with the keyboard.

import type { Row } from '@quillmere/core/db/connection.ts'
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { button, page, shareWindow } from './sharedWindow.ts'
import { topicFile } from './topicFolder.ts'

const ROWS = 60
/**
 * The ids run from 10 to 69. As all have two digits, their order as text is also their order as
 * numbers, and no title is the beginning of another.
 */
const rows = (row: (id: string) => Row) => Array.from({ length: ROWS }, (_, n) => row(String(n + 10)))

shareWindow({ width: 1280, height: 700 }, () => ({
  files: { ...topicFile('Lakes'), ...topicFile('Rivers'), '待办.md': '- [ ] Ice\n- [ ] Thaw\n' },
  rows: {
    books: rows((id) => ({ id, title: `Source ${id}`, format: 'pdf', file_path: `/${id}.pdf`, created_at: 1 })),
    feeds: rows((id) => ({ id, title: `Feed ${id}`, url: `http://127.0.0.1:9/${id}`, enabled: 0, created_at: 1 })),
  },
}))

/**
 * Returns the table's buttons that reach further right than the left edge of the assistant's disc, which covers them or
 * would after scrolling.
 */
async function buttonsOutOfReach(): Promise<Array<string | null>> {
  // Without a disc the limit below is 0, so every button in sight counts as out of reach and the
  // test fails instead of passing for lack of a disc.
  const disc = await page.locator('[data-assistant-disc]').boundingBox()
  return page
    .locator('main tbody button')
    .evaluateAll(
      (buttons, limit) =>
        buttons.filter((one) => one.getBoundingClientRect().right > limit).map((one) => one.ariaLabel),
      disc?.x ?? 0,
    )
}

test.each([
  ['the sources', ['Sources'], 'Source'],
  ['the feeds', ['Manage feeds'], 'Feed'],
  ['the directory', ['Manage feeds', 'Discover more feeds'], 'Subscribe'],
])('the rows of %s keep their buttons left of the disc at every width', async (_name, way, text) => {
  for (const name of way) await button(name).first().click()
  // An empty table would have no buttons out of reach either, so the first row has to be there
  // before anything is measured.
  await page.locator('main tbody').getByText(text).first().waitFor()
  for (const width of [1280, 1023, 800]) {
    await page.setViewportSize({ width, height: 700 })
    // The layout may need a moment after the change of width. On failure the labels show which
    // buttons are covered.
    await expect.poll(buttonsOutOfReach, { timeout: 10_000 }).toEqual([])
  }
})

test('the keyboard reaches every feed, also in rows that are not drawn yet', async () => {
  // Going by way of another screen opens the list of feeds afresh, wherever the test before has
  // ended.
  await button('Overview').click()
  await button('Manage feeds').click()
  await page.locator('main tbody').getByRole('checkbox').first().focus()
  // End leads to the last row and ArrowUp to the one before it. The header counts as row 1, so the
  // 60 feeds have the rows 2 to 61, and Space selects row 60.
  for (const key of ['End', 'ArrowUp', 'Space']) await page.keyboard.press(key)
  await page.locator(`tr[aria-rowindex="${ROWS}"][aria-selected="true"]`).waitFor()
})

test('after topics are picked by keyboard the focus is back in the table of sources', async () => {
  // Everything here goes through the keyboard, because the place of the focus afterwards depends
  // on where it was when the list opened.
  async function pickLakes(opener: Locator): Promise<void> {
    await opener.press('Enter')
    await page.getByRole('combobox', { name: 'Search topics' }).fill('Lakes')
    await page.keyboard.press('Enter')
  }
  await button('Sources').first().click()
  const topic = button(/^Topic: /).first()
  await pickLakes(topic)
  // Both conditions have to hold for the same element: the button that opened the list has the
  // focus again, and it now names the topic.
  await topic.and(page.locator(':focus')).getByText('Lakes').waitFor()
  for (const place of [0, 1])
    await page
      .getByRole('checkbox', { name: /^Select: / })
      .nth(place)
      .click()
  // With several sources selected the list opens from a button for the whole selection. Afterwards
  // the focus is expected on a row of the table, not on that button.
  await pickLakes(page.locator('#topic-of-selection'))
  await page.locator('tr:focus').waitFor()
})

test("the focus moves from a topic's menu into the question, and from its name field back to its card", async () => {
  // The menu has to be gone before the test goes on, or the next key could still reach it.
  async function choose(entry: RegExp): Promise<void> {
    await button('Topic actions: Lakes').focus()
    await page.keyboard.press('Enter')
    await page.getByRole('menuitem', { name: entry }).press('Enter')
    await page.getByRole('menu').waitFor({ state: 'detached' })
  }
  await button('Topics').first().click()
  await choose(/^Delete/)
  // The key is pressed on the focused button of the question, so this fails if the focus has
  // stayed outside. Escape declines, and the topic is still there to be renamed.
  await page.getByRole('alertdialog').locator('button:focus').press('Escape')
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })
  await choose(/^Rename/)
  await page.getByRole('textbox', { name: 'Topic name' }).press('Escape')
  await page.locator('[data-topic-rel] button:focus').waitFor()
})

test('deleting by keyboard keeps the focus in the list, and after the last row moves it to the beginning', async () => {
  await button('Overview').click()
  // The order matters: while Thaw is left, the focus moves on to it. When Thaw goes too, the list
  // is empty and the focus has to go to the field or button for a new entry.
  for (const [text, next] of [
    ['Ice', 'Mark as done: Thaw'],
    ['Thaw', 'New to-do'],
  ]) {
    await button(`More actions: ${text}`).focus()
    await page.keyboard.press('Enter')
    await page.getByRole('menuitem', { name: 'Delete' }).press('Enter')
    await page.locator(`:focus[aria-label="${next}"]`).waitFor()
  }
  // This deletes Rivers for good, so a test that needs two topics has to stand above. Lakes is the
  // remaining card and has to receive the focus.
  await button('Topics').first().click()
  await button('Topic actions: Rivers').focus()
  await page.keyboard.press('Enter')
  await page.getByRole('menuitem', { name: /^Delete/ }).press('Enter')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).press('Enter')
  await page.locator('[data-topic-rel="questions/Lakes.md"] :focus').waitFor()
})

test('a tooltip names a shortcut by the keys of this system', async () => {
  await button('Collapse sidebar').hover()
  await page.getByText('Collapse sidebar (Ctrl+B)').waitFor()
})
