// The table of sources: long lists, the keyboard, and what is deleted from it.

import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { newestDatabase } from '@quillmere/core/db/testing/databaseAt.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RunningApplication, startApplication } from './application.ts'

/**
 * Fills the database with 500 books and works on them in the table of sources. The table lists the
 * newest first, so Book 499 is at the top and Book 0 at the end. The tests share one application
 * and one database, and what they delete stays deleted, so they work on different books and the
 * last one still finds Book 499.
 */
let app: RunningApplication

beforeAll(async () => {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-sources-'))
  mkdirSync(join(home, 'data'))
  const database = await newestDatabase(join(home, 'data', 'tarnel-qox.db'))
  // The creation time grows with the number: Book 0 gets 1 and Book 499 gets 500.
  const books = Array.from({ length: 500 }, (_, n) => ({
    id: `b${n}`,
    file_path: `${n}`,
    title: `Book ${n}`,
    format: n % 2 ? 'pdf' : 'epub',
    created_at: n + 1,
  }))
  await database.insert('books', books)
  await database.insert('settings', [{ key: 'ui_language', value: 'en' }])
  database.connection.close()
  app = await startApplication({ home })
  // Local storage belongs to the page, so the mark can be set only once it runs. The reload lets
  // the page start with it.
  await app.page.evaluate(() => localStorage.setItem('velto.onboarding.keys.seen', '1'))
  await app.page.reload()
  await app.page.getByRole('button', { name: 'Sources' }).click()
})
afterAll(() => app?.stop())

test('a long list draws only what is in sight, and the keyboard reaches all of it', async () => {
  const { page } = app
  await page.getByRole('row', { name: 'Book 499' }).focus()
  await page.keyboard.press('End')
  // The row must be Book 0 and hold the focus, so End has to draw it first.
  await page.getByRole('row', { name: 'Book 0 ' }).and(page.locator(':focus')).waitFor()
  await page.mouse.move(700, 500)
  // Scrolls the focused row far out of sight. ArrowUp must still start from Book 0 and lead to
  // Book 1.
  await page.mouse.wheel(0, -9000)
  await page.getByRole('row', { name: 'Book 220 ' }).waitFor()
  expect(await page.getByRole('row').count()).toBeLessThan(60)
  await page.keyboard.press('ArrowUp')
  await page.getByRole('row', { name: 'Book 1 ' }).and(page.locator(':focus')).waitFor()
})

test('deleting a range of search results deletes nothing else', async () => {
  const { page } = app
  // Finds eleven books: Book 49 and Book 490 to 499.
  await page.getByRole('searchbox').fill('book 49')
  await page.getByRole('checkbox', { name: 'Select: Book 498' }).click()
  // Shift extends the choice from 498 down to 495, which makes four rows. Of the eleven, 11 - 4 =
  // 7 remain.
  await page.getByRole('checkbox', { name: 'Select: Book 495' }).click({ modifiers: ['Shift'] })
  await page.getByRole('toolbar', { name: 'Bulk actions' }).getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('button', { name: 'Delete source' }).click()
  await page.getByText('Source deleted').waitFor()

  expect(await page.getByRole('checkbox', { name: /^Select: / }).count()).toBe(7)
  await page.getByRole('toolbar', { name: 'Bulk actions' }).waitFor({ state: 'detached' })
  // The underscore stands for exactly one character, so b49 is not among these six.
  const left = await page.evaluate(() => window.velto.db.select("SELECT id FROM books WHERE id LIKE 'b49_'", []))
  expect(left.map(({ id }) => id).sort()).toEqual(['b490', 'b491', 'b492', 'b493', 'b494', 'b499'])
})

test('"Delete" takes the ticked rows that the search shows, and the others stay ticked', async () => {
  const { page } = app
  const bar = page.getByRole('toolbar', { name: 'Bulk actions' })
  const search = page.getByRole('searchbox')
  await search.fill('book 301')
  await page.getByRole('checkbox', { name: 'Select: Book 301' }).click()
  await search.fill('book 302')
  // Book 301 is still ticked but hidden by the search, so there is nothing that "Delete" could
  // take.
  expect(await bar.getByRole('button', { name: 'Delete' }).isDisabled()).toBe(true)
  await page.getByRole('checkbox', { name: 'Select: Book 302' }).click()
  await bar.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('button', { name: 'Delete source' }).click()
  await page.getByText('No matching sources').waitFor()

  await search.fill('book 30')
  // Book 301 was ticked under an earlier search and must have outlived the deletion of 302.
  expect(await page.getByRole('checkbox', { name: 'Select: Book 301', checked: true }).count()).toBe(1)
  expect(await page.getByRole('checkbox', { name: 'Select: Book 302' }).count()).toBe(0)
})

test.each([
  ['no wiki folder is chosen', null, "“Book 499” It isn't in any topic. This can't be undone."],
  ['the wiki folder is missing', '/gone', "“Book 499” This can't be undone."],
])('while %s, the question before a deletion says no more than is known', async (_when, root, question) => {
  const { page } = app
  const sql = "INSERT INTO settings (key, value) VALUES ('wiki_root', ?)"
  // The setting stays in the database, so the case without a folder has to run first. The reload
  // below lets the page start with the new value.
  if (root) await page.evaluate(([sql, root]) => window.velto.db.execute(sql, [root]), [sql, root] as const)
  await page.reload()
  await page.getByRole('button', { name: 'Sources' }).click()
  await page.getByRole('button', { name: 'More actions: Book 499' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  // The exact match fails if the sentence about topics appears while the folder is missing.
  await page.getByRole('alertdialog').getByText(question, { exact: true }).waitFor()
})
