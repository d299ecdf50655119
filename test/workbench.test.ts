// The first screen: to-dos in the user's own file and how they become topics, recently opened pages, the topic intros.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { topicFile } from './topicFolder.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

/**
 * Written by the user and by the application alike, so the tests compare its text down to the line
 * endings.
 */
const TODOS = '待办.md'
const INTROS = '主题介绍.md'
const PATIENCE = { timeout: 20_000 }

/**
 * All tests share this one window and folder and run in order. The to-do `研究 纸张` that the first
 * test adds is the one that later tests turn into a topic and link to Lakes, so they can't run
 * alone.
 */
let wiki: WikiWindow
let page: Page

beforeAll(async () => {
  // Each odd detail here is needed by a test: `[[Gone]]` has no file and so shows as a deleted
  // topic, the CRLF endings and the `*` bullet must survive edits, Moon is a page to link, and
  // `b1` is the source that gets moved.
  wiki = await startWithWiki({
    files: {
      ...topicFile('Lakes'),
      [TODOS]: '# Mine\r\n\r\n* [ ] Read on [[Gone]]\r\n',
      '输出/Moon.md': 'Craters',
    },
    rows: { books: [{ id: 'b1', file_path: 'a.pdf', title: 'Walden', format: 'pdf', created_at: 1 }] },
  })
  page = wiki.app.page
})
// If the start failed, `wiki` is still unset, and the `?.` keeps this hook from hiding that first
// error behind its own.
afterAll(() => wiki?.app.stop())

const field = () => page.getByRole('textbox', { name: 'New to-do' })
const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * The text may be any part of an item, so `纸张` finds `研究 纸张`, and `Task` matches every row of the
 * long list at once.
 */
const row = (text: string) => page.getByRole('main').getByRole('listitem').filter({ hasText: text })
const undo = (notice: string) =>
  page.getByRole('listitem').filter({ hasText: notice }).getByRole('button', { name: 'Undo' }).click()

test("a to-do is added and checked off in the user's file, and an input method keeps its Enter", async () => {
  await row('Read on').getByText('Topic deleted').waitFor()
  await field().click()
  const keys = await page.context().newCDPSession(page)
  await keys.send('Input.imeSetComposition', { text: 'yanjiu', selectionStart: 6, selectionEnd: 6 })
  // Key code 229 is what a browser reports for a key that an input method handles. This Enter
  // belongs to the composition and must not add `yanjiu` as a to-do. The text then replaces the
  // composition, and only the plain Enter after it adds the line.
  await keys.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 229 })
  await keys.send('Input.insertText', { text: '研究 纸张' })
  await page.keyboard.press('Enter')
  await page.getByRole('checkbox', { name: 'Mark as done: Read on' }).click()
  await row('Done manually').waitFor()
  // Anchored at both ends, so the whole file is checked: the heading stays, the new line goes
  // above the old one, and the old line keeps its `*` and gains only the mark and a date of ten
  // characters.
  expect(wiki.read(TODOS)).toMatch(
    /^# Mine\r\n\r\n- \[ \] 研究 纸张\r\n\* \[x\] Read on \[\[Gone\]\] ✅ [\d-]{10}\r\n$/,
  )
})

test('a to-do becomes a topic, and Undo takes back the topic, its intro and the link', async () => {
  const before = wiki.read(TODOS)
  await row('纸张').getByRole('button', { name: 'Start research' }).click()
  const intro = page.getByRole('dialog').getByRole('textbox').last()
  await intro.fill('Why it yellows')
  await page.mouse.click(5, 5) // beside the dialog, which keeps what was written
  await intro.press('Enter')
  await row('纸张').getByRole('button', { name: 'To research · 纸张' }).waitFor()
  expect(wiki.read(INTROS)).toContain('Why it yellows')
  await undo('Created topic')
  // Undo goes on after the click returns, hence the polling. As the intro is taken back last, the
  // to-do file and the topic's file can then be checked without waiting.
  await expect.poll(() => wiki.read(INTROS), PATIENCE).not.toContain('Why it yellows')
  expect([wiki.read(TODOS), existsSync(join(wiki.root, 'questions/纸张.tiptap.json'))]).toEqual([before, false])
})

test('a to-do that links a page keeps its words as it becomes a topic, whose title is a valid file name', async () => {
  const before = wiki.read(TODOS)
  wiki.write(TODOS, `* [ ] Why is it dark? [[Moon]]\r\n${before}`)
  await page.reload()
  await row('Why is it dark? Moon').getByRole('button', { name: 'Start research' }).click()
  await page.getByRole('dialog').getByRole('textbox').last().fill('On craters')
  await page.keyboard.press('Enter')
  // The title comes from `Why is it dark? [[Moon]]`: the brackets go, and so does the question
  // mark, which some systems forbid in file names. The to-do itself keeps both and gets the new
  // link at its end.
  await button('To research · Why is it dark Moon').waitFor()
  expect(wiki.read(TODOS)).toMatch(/^\* \[ \] Why is it dark\? \[\[Moon\]\] \[\[Why is it dark Moon\]\]\r\n/)
  await undo('Created topic')
  await row('Why is it dark? Moon').getByRole('button', { name: 'Start research' }).waitFor()
  // Undo takes back the intro last. A reload would cut it short.
  await expect.poll(() => wiki.read(INTROS), PATIENCE).not.toContain('On craters')
  wiki.write(TODOS, before)
  await page.reload()
})

test('a to-do is linked by the keyboard, and its topic, once opened, is among the recent ones', async () => {
  await button('More actions: 研究 纸张').click()
  await page.getByRole('menuitem', { name: 'Link to existing topic…' }).click()
  // The keys typed next go to whatever has the focus, so the test waits until that is the
  // combobox. `lak` narrows the list to Lakes and `\n` presses Enter.
  await page.getByRole('combobox').and(page.locator(':focus')).waitFor()
  await page.keyboard.type('lak\n')
  await row('纸张').getByRole('button', { name: 'In progress · Lakes' }).click()
  await page.getByRole('heading', { name: 'Lakes' }).first().waitFor()
  await button('Overview').click()
  await page.getByRole('region', { name: 'Recent' }).getByText('Topic · In progress').waitFor()
})

test('a to-do that cannot be saved returns to its field, and is still there after a reload', async () => {
  const before = wiki.read(TODOS)
  // Neither of these bytes can occur in UTF-8, so the file can't be read as text, and adding a
  // to-do has to fail rather than replace it.
  wiki.write(TODOS, Uint8Array.of(0xff, 0xfe))
  await field().fill('Keep these words')
  await page.keyboard.press('Enter')
  await page.locator('[data-sonner-toast][data-type=error]').waitFor()
  await expect.poll(() => field().inputValue()).toBe('Keep these words')
  wiki.write(TODOS, before)
  await button('Sources').click()
  // Once the field has left the page, the words can't come from the old element. The reload then
  // clears the page's memory too, so they must have been stored elsewhere.
  await field().waitFor({ state: 'detached' })
  await page.reload()
  await button('Overview').click()
  await expect.poll(() => field().inputValue()).toBe('Keep these words')
})

test('saving the intros keeps a line that was added while they were open', async () => {
  wiki.write(INTROS, '- [[Lakes]]：old\n')
  await button('Topic intros').click()
  await page.getByRole('textbox', { name: 'Topic intros' }).fill('- [[Lakes]]：new\n')
  // Now the file differs both from what the dialog opened with and from what was typed. Writing
  // the typed text as it is would lose the Paper line; the save has to change only the Lakes line.
  wiki.write(INTROS, '- [[Lakes]]：old\n- [[Paper]]：added\n')
  await page.keyboard.press('Control+Enter')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(wiki.read(INTROS)).toBe('- [[Lakes]]：new\n- [[Paper]]：added\n')
})

test('a source is added to a topic, then moved to a new one, and Undo moves it back', async () => {
  // Reads the file anew at each call, so that it can also be polled after Undo.
  const lakes = () => wiki.read('questions/Lakes.tiptap.json')
  async function openDialog(): Promise<void> {
    await button('More actions: Walden').click()
    await page.getByRole('menuitem', { name: 'Add to topic…' }).click()
  }
  await button('Sources').click()
  await page.getByText('Walden', { exact: true }).click()
  await page.getByRole('row').first().waitFor({ state: 'detached' })
  await openDialog()
  await page.getByRole('radio', { name: 'No topic (Unsorted)', checked: true }).waitFor()
  await page.getByRole('radio', { name: 'Lakes' }).click()
  await button('OK').click()
  await page.getByText('Added to “Lakes”').waitFor()
  expect(lakes()).toContain('b1')

  await openDialog()
  await page.getByRole('searchbox', { name: 'Search topics' }).fill('Ponds')
  await button('New topic').click()
  await page.getByRole('dialog').getByRole('textbox').last().fill('Small lakes')
  await page.keyboard.press('Enter')
  await page.getByText('Created topic with 1 source').waitFor()
  expect(lakes()).not.toContain('b1')
  await undo('Created topic with 1 source')
  await expect.poll(lakes, PATIENCE).toContain('b1')
  // Checked without polling, so the new topic's file must be gone by the time `b1` is back in
  // Lakes.
  expect(existsSync(join(wiki.root, 'questions/Ponds.tiptap.json'))).toBe(false)
})

test('a long list draws only what is near the screen', async () => {
  wiki.write(TODOS, Array.from({ length: 2000 }, (_, n) => `- [ ] Task ${n}\n`).join(''))
  await page.reload()
  // The wheel scrolls what lies under the mouse, so the mouse has to be over the list first.
  await row('Task 0').hover()
  await page.mouse.wheel(0, 100_000)
  await row('Task 1999').waitFor()
  // Counts the rows in the page after scrolling to the end. Drawing all of them, or keeping those
  // scrolled past, would give up to 2000.
  expect(await row('Task').count()).toBeLessThan(200)
})
