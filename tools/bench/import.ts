// What it costs to import 100 books at once: no book may stay in memory, and the window has to go on responding.

import { execFileSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { linkSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { startApplication } from '../../test/application.ts'
import { epub } from '../books.ts'
import { pdf } from '../pdfs.ts'
import type { Measurement } from './measurement.ts'

const BOOKS = 100
const PAGES = 50
const TEXT = '浅水湖泊的富营养化已经持续了五十年。'.repeat(80)

declare global {
  interface Window {
    /** The longest that a timer had to wait. */
    longestWait: number
  }
}

export async function importSpeed(): Promise<Measurement[]> {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-bench-'))
  // The books are made before the application starts, and their paths are what its file dialog
  // will answer. So the click on the button below imports them without a real dialog.
  const app = await startApplication({ home, dialogAnswers: [makeBooks(join(home, 'books'))] })
  const { page } = app
  for (const name of ['Later', 'Sources', 'Import']) await page.getByRole('button', { name, exact: true }).click()
  // Taken with the import view already open, so that the difference at the end leaves out what the
  // view itself needs.
  const before = await pageMemory(page)
  await page.evaluate(watchWaits)

  const start = performance.now()
  await page.getByRole('button', { name: 'Click to choose files' }).click()
  await page.getByText(`Imported ${BOOKS} files`).waitFor({ timeout: 120_000 })
  const imported = performance.now() - start
  await allRead(page)
  const read = performance.now() - start
  // Read before the memory is measured, because collecting the garbage can stop the page and would
  // count as a wait.
  const longestWait = await page.evaluate(() => window.longestWait)
  const kept = (await pageMemory(page)) - before
  await app.stop()
  return [
    { name: `${BOOKS} books imported at once`, milliseconds: imported },
    { name: '  and read whole', milliseconds: read },
    { name: '  the longest that the window did not answer', milliseconds: longestWait, limit: 200 },
    { name: '  memory that the page has kept', megabytes: kept, limit: 200 },
  ]
}

/** Makes the books, half of them EPUBs of 30 MB and half PDFs. */
function makeBooks(folder: string): string[] {
  mkdirSync(folder)
  // Random bytes can't be compressed, so 30 pictures of 1 MB really give a file of about 30 MB.
  const pictures = Object.fromEntries(Array.from({ length: 30 }, (_, index) => [`${index}.jpg`, randomBytes(2 ** 20)]))
  writeFileSync(join(folder, 'epub'), epub({ pages: Array(PAGES).fill(`<p>${TEXT}</p>`), files: pictures }))
  writeFileSync(join(folder, 'pdf'), pdf(Array(PAGES).fill({ lines: [TEXT] })))
  return Array.from({ length: BOOKS }, (_, index) => {
    const format = index % 2 ? 'pdf' : 'epub'
    const path = join(folder, `${index}.${format}`)
    // All paths are hard links to one of two files, so the fifty EPUBs take about 30 MB on the
    // disk and not 1.5 GB. Even numbers are EPUBs, odd ones PDFs.
    linkSync(join(folder, format), path)
    return path
  })
}

/**
 * The timer has no delay, so its ticks come a few milliseconds apart while the thread is free.
 * Work that blocks the thread for 150 ms shows as a gap of at least that. The function runs in the
 * page and may use nothing from this module.
 */
export function watchWaits(): void {
  window.longestWait = 0
  let last = performance.now()
  setInterval(() => {
    const now = performance.now()
    window.longestWait = Math.max(window.longestWait, now - last)
    last = now
  })
}

/**
 * A book counts as read once its total_chars is set. An empty table would pass as well, so this
 * has to follow the import.
 */
async function allRead(page: Page): Promise<void> {
  const isRead = () =>
    window.velto.db.select('SELECT 1 FROM books WHERE total_chars IS NULL LIMIT 1').then(({ length }) => length === 0)
  while (!(await page.evaluate(isRead))) await page.waitForTimeout(200)
}

/** Returns the memory of the browser's largest page process, in megabytes. */
export async function pageMemory(page: Page): Promise<number> {
  // Garbage is collected first, so that only memory still in use by the page's scripts adds to the
  // figure. The sessions speak the DevTools protocol, which needs a Chromium browser.
  const session = await page.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  const browser = await page.context().browser()?.newBrowserCDPSession()
  const { processInfo = [] } = (await browser?.send('SystemInfo.getProcessInfo')) ?? {}
  // There can be several page processes, and the largest is taken. ps gives the resident memory in
  // kilobytes, hence the division.
  const sizes = processInfo
    .filter(({ type }) => type === 'renderer')
    .map(({ id }) => Number(execFileSync('ps', ['-o', 'rss=', '-p', String(id)], { encoding: 'utf8' })) / 1024)
  return Math.max(...sizes)
}
