// How long a user with 10,000 sources waits for the table of sources and for its search.

import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { newestDatabase } from '@quillmere/core/db/testing/databaseAt.ts'
import { startApplication } from '../../test/application.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'

const SOURCES = 10_000
const RUNS = 9
const TITLES = ['湖水为什么变绿', 'On the legibility of long lines', '木活字的制作与排检', 'How tide tables are made']
const FORMATS = ['epub', 'pdf', 'article', 'transcript']

declare global {
  interface Window {
    /** For each typed letter, the time until the filtered table is painted. */
    typed: number[]
  }
}

export async function librarySpeed(): Promise<Measurement[]> {
  const app = await startApplication({ home: await homeWithSources() })
  const { page } = app
  await page.evaluate(() => localStorage.setItem('velto.onboarding.keys.seen', '1'))
  await page.reload()
  await page.getByRole('button', { name: 'Sources' }).click()
  // The last source made, "How tide tables are made 9999", appears only when the table has its
  // rows. Waiting for it keeps the first loading out of the runs below.
  await page.getByRole('checkbox', { name: `Select: ${titleOf(SOURCES - 1)}` }).waitFor()

  const shown: number[] = []
  for (let run = 0; run < RUNS; run++) {
    // Leaves the table first. With its rows still in the document, openTable would be done after a
    // single frame.
    await page.getByRole('button', { name: 'Overview' }).click()
    shown.push(await page.evaluate(openTable))
  }

  await page.evaluate(() => {
    window.typed = []
    // An event's timeStamp is on the same clock as performance.now(), so the figure includes the
    // time that the event waited for a busy thread. The timeout inside the frame callback runs
    // after that frame's work.
    addEventListener('input', ({ timeStamp }) =>
      requestAnimationFrame(() => setTimeout(() => window.typed.push(performance.now() - timeStamp))),
    )
  })
  const search = page.getByRole('searchbox')
  // The texts match different things: a Latin title, the address of a source, and a Chinese title.
  for (const text of ['legibility', 'site-12', '活字']) {
    // The 60 ms between two letters are more than the limit of 50, so a table that keeps to the
    // limit is painted before the next letter comes.
    await search.pressSequentially(text, { delay: 60 })
    await search.clear()
  }
  const typed = await page.evaluate(() => window.typed)
  await app.stop()
  return [
    { name: '10,000 sources: their table shown', milliseconds: median(shown), limit: 300 },
    { name: '10,000 sources: filtered by one more letter', milliseconds: median(typed), limit: 50 },
    { name: '  the slowest letter', milliseconds: Math.max(...typed) },
  ]
}

/**
 * Runs in the page and clicks the button itself, so that the driver's own checks and messages are
 * not timed. The loop waits for at least one frame before it looks for a row.
 */
async function openTable(): Promise<number> {
  const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  const start = performance.now()
  const entries = [...document.querySelectorAll('button')]
  entries.find(({ textContent }) => textContent === 'Sources')?.click()
  do await painted()
  while (!document.querySelector('tbody tr'))
  return performance.now() - start
}

async function homeWithSources(): Promise<string> {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-bench-'))
  mkdirSync(join(home, 'data'))
  const { connection, insert } = await newestDatabase(join(home, 'data', 'tarnel-qox.db'))
  await connection.execute('BEGIN')
  await insert('settings', [{ key: 'ui_language', value: 'en' }])
  // Every source has a cover of 20,000 characters, 200 MB in all, so a table that loaded the
  // covers with its rows would show it in the times. Only articles, each fourth source, have an
  // address: source 98 gets site-1, since 98 % 97 is 1.
  await insert(
    'books',
    Array.from({ length: SOURCES }, (_, index) => ({
      id: crypto.randomUUID(),
      title: titleOf(index),
      file_path: `/books/${index}`,
      format: FORMATS[index % 4],
      created_at: 1.7e12 + index * 1e6,
      cover_data: 'x'.repeat(20_000),
      source_url: index % 4 === 2 ? `https://www.site-${index % 97}.org/${index}` : null,
    })),
  )
  await connection.execute('COMMIT')
  connection.close()
  return home
}

function titleOf(index: number): string {
  return `${TITLES[index % TITLES.length]} ${index}`
}
