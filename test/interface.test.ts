// What the window shows after a start, and what it keeps over a change of language and a reload.

import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { newestDatabase } from '@quillmere/core/db/testing/databaseAt.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RunningApplication, startApplication } from './application.ts'

let app: RunningApplication

beforeAll(async () => {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-interface-'))
  mkdirSync(join(home, 'data'))
  // The database is filled before the application starts, so the window finds a folder, a feed and
  // a language at its first look.
  const database = await newestDatabase(join(home, 'data', 'tarnel-qox.db'))
  await database.insert('feed_folders', [{ id: 'f', name: 'Lakes', sort_order: 0, created_at: 1 }])
  await database.insert('feeds', [{ id: 'a', title: 'A', url: 'a', folder_id: 'f', created_at: 1 }])
  await database.insert('settings', [{ key: 'ui_language', value: 'zh' }])
  // Closed first, so that the application doesn't share the file with this connection.
  database.connection.close()
  app = await startApplication({ home })
})
afterAll(() => app?.stop())

test("the window shows the database's feeds, and a change of language keeps the current screen", async () => {
  const { page } = app
  // The buttons are Chinese because of the stored language.
  await page.getByRole('button', { name: '稍后' }).click()
  await page.getByRole('button', { name: 'Lakes' }).click()
  await page.getByRole('heading', { name: 'Lakes' }).waitFor()
  await page.getByRole('radio', { name: 'EN' }).click()
  // The English word beside the folder's name proves both at once: the language has changed, and
  // the Lakes screen is still open.
  await page
    .getByRole('main')
    .getByRole('navigation')
    .filter({ hasText: /Feeds.*Lakes/ })
    .waitFor()

  await page.keyboard.press('Control+b')
  // The reload goes back to the overview, but the language and the folded sidebar remain. The
  // button to expand exists because Control+b has folded it.
  await page.reload()
  await page.getByRole('heading', { name: 'Overview' }).waitFor()
  await page.getByRole('button', { name: 'Expand sidebar' }).waitFor()
  expect(await page.evaluate("window.__verify.run('no-js-errors')")).toMatchObject({ verdict: 'PASS' })
})
