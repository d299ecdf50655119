// How long an assistant waits for `browse_topics`, from its call on the loopback server to the answer.

import { randomUUID } from 'node:crypto'
import { rmSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { connectTools } from '../../test/toolCalls.ts'
import { pageOfTopic, topicFile } from '../../test/topicFolder.ts'
import { homeWithWiki, type WikiOptions } from '../../test/wikiWindow.ts'
import { openBareWindow } from './bareWindow.ts'
import { watchWaits } from './import.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'
import { makeFilesOld } from './oldFiles.ts'

const RUNS = 5
const SETTLE_MS = 3000
const TOPICS = 100
const PAGES = 2000

const ENGLISH = 'Shallow lakes have been growing richer in phosphorus for fifty years, and the water is green. '
const CHINESE = '浅水湖泊的富营养化已经持续了五十年，湖水因此变绿，沉水植物逐年减少。'

const range = (count: number) => Array.from({ length: count }, (_, n) => n)

export async function browsingSpeed(): Promise<Measurement[]> {
  // One after another, each with its own home and window, so that no two compete for the machine.
  return [...(await searchSpeed()), ...(await longBookSpeed()), ...(await listAndReadSpeed())]
}

/** Ten books of two million characters, and 990 sources of 30,000, half of them articles in HTML. */
async function searchSpeed(): Promise<Measurement[]> {
  const books = sources(1000)
  const content_raw = books.map(({ id, format }, n) => {
    // Pairs of sources share a language while the format alternates, so both languages occur in
    // both formats: 0 and 1 are an English book and article, 2 and 3 a Chinese book and article.
    const sentence = n % 4 < 2 ? ENGLISH : CHINESE
    const words = sentence.repeat(3)
    const paragraph = format === 'article' ? `<p>${words}<a href="https://a.org/">${n}</a></p>` : `${words}\n\n`
    // Among the first 20 sources, the ten even ones are books and get the long text. With 990
    // others of about 30,300 characters, that makes some 50 million.
    const chars = n < 20 && format === 'epub' ? 2_000_000 : 30_300
    // Counts the words without the markup and rounds up. An English paragraph has 282 characters,
    // so 30,300 takes 108 of them.
    return { book_id: id, raw_text: paragraph.repeat(Math.ceil(chars / words.length)) }
  })
  const { page, time, stop } = await start({ rows: { books, content_raw } })
  // Set up before the searches, and read after both, so the figure is the worst wait of the two
  // together.
  await page.evaluate(watchWaits, null)
  const absent = await time({ action: 'search', query: 'glacier' }, 3)
  const everywhere = await time({ action: 'search', query: 'The water' }, 3)
  const longestWait = await page.evaluate(() => window.longestWait, null)
  await stop()
  return [
    { name: 'search in 1,000 sources of 50 million characters: no hit', milliseconds: absent, limit: 4000 },
    { name: '  words that are in every sentence', milliseconds: everywhere, limit: 4000 },
    { name: '  the longest that the window did not answer', milliseconds: longestWait, limit: 100 },
  ]
}

/** One book of ten million characters, as long as the longest serial novels. */
async function longBookSpeed(): Promise<Measurement[]> {
  const books = sources(1)
  // The sentence has 34 characters, which makes 10.2 million. The query occurs once in each, so
  // there are 300,000 hits.
  const content_raw = books.map(({ id }) => ({ book_id: id, raw_text: CHINESE.repeat(300_000) }))
  const { page, time, stop } = await start({ rows: { books, content_raw } })
  await page.evaluate(watchWaits, null)
  const milliseconds = await time({ action: 'search', query: '湖水' }, 3)
  const longestWait = await page.evaluate(() => window.longestWait, null)
  await stop()
  return [
    { name: 'search in one book of 10 million characters', milliseconds },
    { name: '  the longest that the window did not answer', milliseconds: longestWait, limit: 100 },
  ]
}

async function listAndReadSpeed(): Promise<Measurement[]> {
  const books = sources(10_000)
  const ids = books.map(({ id }) => id)
  const files: Record<string, string> = {}
  // Each topic takes the next 90 sources: Topic 7 has 630 to 719. The 100 topics use 9,000, and
  // the last 1,000 sources belong to none.
  for (const n of range(TOPICS)) Object.assign(files, topicFile(`Topic ${n}`, ids.slice(n * 90, n * 90 + 90)))
  for (const n of range(PAGES - TOPICS)) {
    // The pages form a chain, each linking the next and one book, which gives the map its hops.
    // The last one, Page 1899, links a page that has no file.
    const body = `${ENGLISH.repeat(20)} [[Page ${n + 1}]] [[book:${ids[n]}]]`
    // Odd pages go to one folder and even ones to the other. Page 7 is in `输出`, belongs to Topic 7
    // and links Page 8.
    files[`${n % 2 ? '输出' : 'concepts'}/Page ${n}.md`] = pageOfTopic(`Topic ${n % TOPICS}`, body)
  }
  // Only the first source gets a text, 940,000 characters long. It is `Source 0`, the book read
  // below.
  const content_raw = [{ book_id: ids[0], raw_text: ENGLISH.repeat(10_000) }]
  const { time, stop } = await start({ files, rows: { books, content_raw } })

  const measurements: Measurement[] = []
  for (const [name, args, limit] of [
    ['10,000 sources and 2,000 pages: list the topics', { action: 'list' }, 300],
    ['  100 of them in full', { action: 'list', status: '研究中' }, 300],
    ['  one topic', { action: 'list', topic: 'Topic 7' }, 300],
    ['  all sources', { action: 'list', kind: '原文' }, 300],
    ['  read a book', { action: 'read', title: 'Source 0' }, 300],
    ['  read a page', { action: 'read', title: 'Page 7' }, 300],
    ['  map two hops', { action: 'map', title: 'Page 7', hops: 2 }, undefined],
    ['  search the concepts', { action: 'search', query: 'phosphorus', kind: '概念' }, undefined],
  ] as const) {
    // Without a limit the key is left out altogether, and the figure is then printed without a
    // verdict.
    measurements.push({ name, milliseconds: await time(args), ...(limit && { limit }) })
  }
  await stop()
  return measurements
}

function sources(count: number) {
  // Even numbers are books and odd ones articles, which the texts in `searchSpeed` rely on.
  return range(count).map((n) => ({
    id: randomUUID(),
    title: `Source ${n}`,
    file_path: `/source-${n}`,
    created_at: n + 1,
    total_chars: 1,
    format: n % 2 ? 'article' : 'epub',
  }))
}

async function start(options: WikiOptions) {
  const { home, root } = await homeWithWiki(options)
  makeFilesOld(root, Object.keys(options.files ?? {}))
  const page = await openBareWindow({ home })
  const callTool = await connectTools({ page })

  // Calls run one at a time, and the median is returned. The searches ask for 3 runs in place of
  // the usual 5.
  async function time(args: Record<string, unknown>, runs = RUNS): Promise<number> {
    const times: number[] = []
    for (const _ of range(runs)) {
      const begun = performance.now()
      await callTool('browse_topics', args)
      times.push(performance.now() - begun)
    }
    return median(times)
  }
  async function stop(): Promise<void> {
    await page.close()
    // The window deletes only a home that it made itself. This one was passed in, so it is removed
    // here, once the window has closed.
    rmSync(home, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 })
  }

  // The application's own start is not part of any figure.
  await sleep(SETTLE_MS)
  // The result is dropped: these five calls take the cost of the first use, which would otherwise
  // fall on the first figure.
  await time({ action: 'list' })
  return { page, time, stop }
}
