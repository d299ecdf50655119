// Starts the real application on a wiki folder that the test has filled, with the first-run dialog out of the way.

import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { Row } from '@quillmere/core/db/connection.ts'
import { latestSchemaVersion } from '@quillmere/core/db/migrations.ts'
import { databaseAt } from '@quillmere/core/db/testing/databaseAt.ts'
import type { UiLanguage } from '@quillmere/core/language.ts'
import { type RunningApplication, type StartOptions, startApplication } from './application.ts'

export interface WikiOptions extends Pick<StartOptions, 'dialogAnswers' | 'env' | 'launcher'> {
  /** From a path inside the folder to the file's content. */
  files?: Record<string, string | Uint8Array>
  /** Rows for the database, by table; "{root}" as a value stands for the folder. */
  rows?: Record<string, Row[]>
  language?: UiLanguage
}

export interface WikiWindow {
  readonly app: RunningApplication
  readonly root: string
  read(rel: string): string
  /** As another program would. */
  write(rel: string, content: string | Uint8Array): void
  /** Goes to the topics home and opens the page of this title. */
  open(title: string): Promise<void>
}

export async function startWithWiki(options: WikiOptions = {}): Promise<WikiWindow> {
  const { files = {}, rows = {}, language = 'en', ...start } = options
  const home = mkdtempSync(join(tmpdir(), 'quillmere-wiki-'))
  const root = join(home, 'wiki')
  function write(rel: string, content: string | Uint8Array): void {
    mkdirSync(dirname(join(root, rel)), { recursive: true })
    writeFileSync(join(root, rel), content)
  }
  mkdirSync(root)
  for (const [rel, content] of Object.entries(files)) write(rel, content)

  mkdirSync(join(home, 'data'))
  const database = await databaseAt(latestSchemaVersion(), join(home, 'data', 'tarnel-qox.db'))
  await database.insert('settings', [
    { key: 'ui_language', value: language },
    { key: 'wiki_root', value: root },
  ])
  const withRoot = (row: Row) =>
    Object.fromEntries(Object.entries(row).map(([column, value]) => [column, value === '{root}' ? root : value]))
  for (const [table, tableRows] of Object.entries(rows)) await database.insert(table, tableRows.map(withRoot))
  database.connection.close()

  const app = await startApplication({ home, ...start })
  await app.page.evaluate(() => localStorage.setItem('velto.onboarding.keys.seen', '1'))
  await app.page.reload()
  await app.page.getByRole('radio', { name: language === 'en' ? 'EN' : '中文', checked: true }).waitFor()

  async function open(title: string): Promise<void> {
    const { page } = app
    await page
      .getByRole('button', { name: /^(Topics|主题)$/ })
      .first()
      .click()
    await page.getByRole('main').getByText(title, { exact: true }).first().click()
  }
  return { app, root, write, open, read: (rel) => readFileSync(join(root, rel), 'utf8') }
}
