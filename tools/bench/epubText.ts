// What the user notices while the text of a huge EPUB is read and stored in the background.

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { homeWithWiki } from '../../test/wikiWindow.ts'
import { openBareWindow } from './bareWindow.ts'
import { watchWaits } from './import.ts'
import type { Measurement } from './measurement.ts'
import { hugeEpub } from './reader.ts'

/**
 * The home holds a single book, so the first row in content_raw means that its text is stored. The
 * book lies in a folder of its own outside the home, and both folders are removed at the end.
 */
export async function epubTextSpeed(): Promise<Measurement[]> {
  const shelf = mkdtempSync(join(tmpdir(), 'quillmere-bench-'))
  const file_path = join(shelf, 'huge.epub')
  writeFileSync(file_path, hugeEpub())
  const { home } = await homeWithWiki({ rows: { books: [{ id: 'huge', title: 'Huge', file_path, created_at: 1 }] } })
  // The application reads the book five seconds after its start.
  const page = await openBareWindow({ home, leaveAloneMs: 4000 })
  // This has to come before untilStored, which returns the window.longestWait that watchWaits sets
  // and keeps up to date.
  await page.evaluate(watchWaits, null)
  const { stored, slowestStatement, longestWait } = await page.evaluate(untilStored, null)
  await page.close()
  for (const folder of [shelf, home]) rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 })
  return [
    { name: 'an EPUB of 80 million characters gets its text', milliseconds: stored },
    { name: '  the longest that the window did not answer', milliseconds: longestWait, limit: 200 },
    { name: '  the longest that a statement waited', milliseconds: slowestStatement },
  ]
}

/**
 * Runs in the page and asks the database again 50 ms after each answer, so the time until stored
 * can be late by about that much. Each question is timed too: it shows how long any other
 * statement would have waited at that moment.
 */
async function untilStored() {
  const start = performance.now()
  let slowestStatement = 0
  for (let isStored = false; !isStored; ) {
    const asked = performance.now()
    isStored = (await window.velto.db.select('SELECT 1 FROM content_raw')).length > 0
    slowestStatement = Math.max(slowestStatement, performance.now() - asked)
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
  return { stored: performance.now() - start, slowestStatement, longestWait: window.longestWait }
}
