// Starts the real application on a wiki folder that the test has filled, with the first-run dialog out of the way.

import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { Row } from '@quillmere/core/db/connection.ts'
import { newestDatabase } from '@quillmere/core/db/testing/databaseAt.ts'
import type { UiLanguage } from '@quillmere/core/language.ts'
import type { Locator, Page } from 'playwright-core'
import { type RunningApplication, type StartOptions, startApplication } from './application.ts'

export interface WikiOptions extends Pick<StartOptions, 'dialogAnswers' | 'env' | 'launcher' | 'through'> {
  /** The content of each file, by its path inside the folder. */
  files?: Record<string, string | Uint8Array>
  /** Rows for the database, by table; "{root}" as a value stands for the folder. */
  rows?: Record<string, Row[]>
  language?: UiLanguage
}

export interface WikiWindow {
  readonly app: RunningApplication
  readonly root: string
  read(rel: string): string
  /** Writes a file as another program would. */
  write(rel: string, content: string | Uint8Array): void
  /** Goes to the topics home and opens the page of this title: a topic by its folder, any other by the map's search. */
  open(title: string): Promise<void>
}

/** Makes only the folder and the database, for an application to be started later in `home`. */
export async function homeWithWiki({ files = {}, rows = {}, language = 'en' }: WikiOptions) {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-wiki-'))
  const root = join(home, 'wiki')
  const write = writerInto(root)
  mkdirSync(root)
  for (const [rel, content] of Object.entries(files)) write(rel, content)

  mkdirSync(join(home, 'data'))
  const database = await newestDatabase(join(home, 'data', 'tarnel-qox.db'))
  await database.insert('settings', [
    { key: 'ui_language', value: language },
    { key: 'wiki_root', value: root },
  ])
  const withRoot = (row: Row) =>
    Object.fromEntries(Object.entries(row).map(([column, value]) => [column, value === '{root}' ? root : value]))
  for (const [table, tableRows] of Object.entries(rows)) await database.insert(table, tableRows.map(withRoot))
  database.connection.close()
  return { home, root, write }
}

export async function startWithWiki(options: WikiOptions = {}): Promise<WikiWindow> {
  return startInHome((await homeWithWiki(options)).home, options)
}

/** Starts the application in a home that `homeWithWiki` has made, or in which an earlier run has ended. */
export async function startInHome(home: string, { language = 'en', ...start }: WikiOptions = {}): Promise<WikiWindow> {
  const root = join(home, 'wiki')
  const app = await startApplication({ home, ...start })
  await app.page.evaluate(() => localStorage.setItem('velto.onboarding.keys.seen', '1'))
  await app.page.reload()
  await app.page.getByRole('radio', { name: language === 'en' ? 'EN' : '中文', checked: true }).waitFor()

  async function open(title: string): Promise<void> {
    const isTopic = ['md', 'tiptap.json'].some((ending) => existsSync(join(root, `questions/${title}.${ending}`)))
    const button = isTopic ? await findTopic(app.page, title) : await findOnMap(app.page, title)
    await button.click()
  }
  return { app, root, open, write: writerInto(root), read: (rel) => readFileSync(join(root, rel), 'utf8') }
}

function writerInto(root: string): WikiWindow['write'] {
  return (rel, content) => {
    mkdirSync(dirname(join(root, rel)), { recursive: true })
    writeFileSync(join(root, rel), content)
  }
}

/** Returns the button that opens the page. */
export async function findOnMap(page: Page, title: string): Promise<Locator> {
  const home = await showTopicsHome(page)
  const toggle = home.getByRole('button', { name: /^(Map|地图)$/ })
  if ((await toggle.getAttribute('aria-pressed')) === 'false') await toggle.click()
  await home.getByRole('combobox').fill(title)
  // A source may have the same title, but only the entry of a page shows a path.
  await home
    .getByRole('option')
    .filter({ hasText: `/${title}.md` })
    .first()
    .click()
  return home.getByRole('button', { name: /^(Open|打开)$/ })
}

async function findTopic(page: Page, title: string): Promise<Locator> {
  const home = await showTopicsHome(page)
  await home.getByRole('searchbox').fill(title)
  return home.locator(`[data-topic-rel=${JSON.stringify(`questions/${title}.md`)}] .folder`)
}

export async function showTopicsHome(page: Page): Promise<Locator> {
  await page
    .getByRole('button', { name: /^(Topics|主题)$/ })
    .first()
    .click()
  await page.getByRole('navigation', { name: /^(Topics navigation|主题首页导航)$/ }).waitFor()
  return page.getByRole('main')
}
