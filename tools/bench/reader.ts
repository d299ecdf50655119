// How long the user waits for a book or an article, and for each page of a book.

import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { newestDatabase } from '@quillmere/core/db/testing/databaseAt.ts'
import type { Page } from 'playwright-core'
import { startApplication } from '../../test/application.ts'
import { epub } from '../books.ts'
import { pdf } from '../pdfs.ts'
import { pageMemory } from './import.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'

const RUNS = 7
const TURNS = 80
const TITLES = ['article', 'document', 'long', 'huge'] as const
const SENTENCE = '湖水在春天变绿，在秋天变清，没有人说得出那是为什么。'
const ARTICLE_CHARACTERS = 200_000

export async function readerSpeed(): Promise<Measurement[]> {
  const huge = hugeEpub()
  const long = epub({ pages: [paragraphs(9000)] })
  const app = await startApplication({ home: await homeWithBooks({ huge, long }) })
  const { page } = app
  await page.evaluate(() => localStorage.setItem('velto.onboarding.keys.seen', '1'))
  await page.reload()

  const opened: Record<(typeof TITLES)[number], number[]> = { article: [], document: [], long: [], huge: [] }
  for (let run = 0; run < RUNS; run++) {
    for (const title of TITLES) opened[title].push(await openBook(page, title))
  }
  // The cover lets keys through to the page, but while it fades it slows the frames that are measured.
  await page.waitForTimeout(2500)
  const turns = await page.evaluate(turnPages, TURNS)
  const kept = await memoryOfScrolling(page)
  await app.stop()
  const megabytes = (bytes: Uint8Array) => `${Math.round(bytes.length / 1e6)} MB`
  return [
    { name: 'an article of 200,000 characters opened', milliseconds: median(opened.article), limit: 300 },
    {
      name: `a book of ${megabytes(huge)} with 2,000 sections: first page`,
      milliseconds: median(opened.huge),
      limit: 500,
    },
    { name: `a book of one chapter, ${megabytes(long)} packed: first page`, milliseconds: median(opened.long) },
    { name: 'a PDF of 2,000 pages: first page', milliseconds: median(opened.document), limit: 800 },
    { name: '  memory that scrolling through it adds', megabytes: kept, limit: 200 },
    { name: 'a page turned', milliseconds: median(turns), limit: 34 },
    { name: '  the slowest, into another section', milliseconds: Math.max(...turns) },
  ]
}

async function homeWithBooks(books: Record<string, Uint8Array>): Promise<string> {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-bench-'))
  mkdirSync(join(home, 'data'))
  const database = await newestDatabase(join(home, 'data', 'tarnel-qox.db'))
  await database.insert('settings', [{ key: 'ui_language', value: 'en' }])
  for (const [title, bytes] of Object.entries(books)) {
    const file = join(home, `${title}.epub`)
    writeFileSync(file, bytes)
    await database.insert('books', [{ id: title, title, file_path: file, created_at: 1, total_chars: 1 }])
    // Without this row the application would store the book's whole text meanwhile, which holds up the test driver for
    // a minute. `epubTextSpeed` measures that.
    await database.insert('content_raw', [{ book_id: title, raw_text: title }])
  }
  const paragraph = SENTENCE.repeat(4)
  const article = `<p>${paragraph}</p>`.repeat(ARTICLE_CHARACTERS / paragraph.length)
  await database.insert('books', [
    { id: 'article', title: 'article', format: 'article', file_path: 'https://a.org', created_at: 1 },
  ])
  await database.insert('content_raw', [{ book_id: 'article', raw_text: article }])
  const file = join(home, 'document.pdf')
  writeFileSync(file, pdf(Array(2000).fill({ lines: Array(28).fill(SENTENCE) })))
  await database.insert('books', [{ id: 'document', title: 'document', format: 'pdf', file_path: file, created_at: 1 }])
  database.connection.close()
  return home
}

/** Returns a book with 80 million characters of text. */
export function hugeEpub(): Uint8Array {
  return epub({ pages: Array.from({ length: 2000 }, (_, index) => `<h1>${index + 1}</h1>${paragraphs(58)}`) })
}

/** Returns paragraphs of random words, which compress badly, so that the book is as large as one with pictures. */
function paragraphs(count: number): string {
  const word = () =>
    Math.random()
      .toString(36)
      .slice(2, 4 + Math.floor(Math.random() * 9))
  return Array.from({ length: count }, () => `<p>${Array.from({ length: 100 }, word).join(' ')}</p>`).join('\n')
}

async function openBook(page: Page, title: string): Promise<number> {
  await page.getByRole('button', { name: 'Sources' }).click()
  await page.getByText(title, { exact: true }).waitFor()
  return page.evaluate(async (title) => {
    const isShown = (frame: HTMLIFrameElement) =>
      frame.checkVisibility({ visibilityProperty: true }) && frame.contentDocument?.body.textContent !== ''
    const name = [...document.querySelectorAll<HTMLElement>('main *')].find(
      ({ childElementCount, textContent }) => childElementCount === 0 && textContent === title,
    )
    const start = performance.now()
    name?.click()
    while (
      !document.querySelector('.article-text, .pdf-page canvas') &&
      ![...document.querySelectorAll('iframe')].some(isShown)
    ) {
      await new Promise(requestAnimationFrame)
    }
    await new Promise((resolve) => setTimeout(resolve)) // the frame has been painted
    return performance.now() - start
  }, title)
}

/** Returns by how many megabytes the page's memory grows when the user scrolls from the first page to the last. */
async function memoryOfScrolling(page: Page): Promise<number> {
  await openBook(page, 'document')
  await page.waitForTimeout(1000)
  const before = await pageMemory(page)
  await page.evaluate(async () => {
    const scroller = document.querySelector('.pdf-page')?.parentElement as HTMLElement
    while (scroller.scrollTop + scroller.clientHeight < scroller.scrollHeight) {
      scroller.scrollTop += 10 * scroller.clientHeight
      await new Promise((resolve) => setTimeout(resolve, 60))
    }
  })
  await page.waitForTimeout(1000)
  return (await pageMemory(page)) - before
}

/** Returns for each turn the time from the key until the next page is painted. */
async function turnPages(count: number): Promise<number[]> {
  const place = () => {
    const frames = [...document.querySelectorAll('iframe')]
    const shown = frames.findIndex((frame) => frame.checkVisibility({ visibilityProperty: true }))
    return `${shown} ${frames[shown]?.contentDocument?.documentElement.scrollLeft}`
  }
  const times: number[] = []
  for (let turn = 0; turn < count; turn++) {
    const before = place()
    await new Promise((resolve) => setTimeout(resolve, 100 + (turn % 16)))
    const start = performance.now()
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true, cancelable: true }))
    do await new Promise(requestAnimationFrame)
    while (place() === before)
    await new Promise((resolve) => setTimeout(resolve))
    times.push(performance.now() - start)
  }
  return times
}
