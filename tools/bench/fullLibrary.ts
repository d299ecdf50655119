// How fast the application starts after years of use, with 10,000 sources, 5,000 pages and 200 feeds, and how much
// processor time it takes while nobody uses it.

import { randomUUID } from 'node:crypto'
import { readdirSync, readFileSync, rmSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { openFeedSite } from '../../app/renderer/feeds/testing/feedSite.ts'
import { pageOfTopic, topicFile } from '../../test/topicFolder.ts'
import { homeWithWiki } from '../../test/wikiWindow.ts'
import { openBareWindow } from './bareWindow.ts'
import type { Measurement } from './measurement.ts'
import { makeFilesOld } from './oldFiles.ts'
import { timeStarts } from './start.ts'

const [SOURCES, PAGES, TOPICS, FEEDS, ITEMS] = [10_000, 5000, 100, 200, 20_000]
const MAX_TIMES_BROWSER = 1.6
/** Half a minute after a start the page is busy once more, for 0.3 s, which does not count as idle time. */
const SETTLE_MS = 45_000
/** The time is long enough for the feed scheduler to look once for feeds that are due. */
const IDLE_MS = 60_000
/** The unit of a process's times in /proc. */
const TICK_MS = 10
const SENTENCE = 'Shallow lakes have been growing richer in phosphorus for fifty years. '

const range = (count: number) => Array.from({ length: count }, (_, n) => n)

export async function fullLibrarySpeed(): Promise<Measurement[]> {
  const site = await openFeedSite()
  const home = await fullHome(site.origin)
  try {
    // Only the first start makes the database's indexes and the folder's history.
    const first = await openBareWindow({ home })
    await first.evaluate(() => localStorage.setItem('velto.onboarding.keys.seen', '1'), null)
    await sleep(SETTLE_MS)
    await first.close()

    const { application, browser } = await timeStarts(home)
    return [
      {
        name: '10,000 sources, 5,000 pages, 200 feeds: start to painted window',
        milliseconds: application,
        limit: Math.round(MAX_TIMES_BROWSER * browser),
      },
      { name: '  the browser alone, with one word on the page', milliseconds: browser },
      ...(process.platform === 'linux' ? [await idleLoad(home)] : []),
    ]
  } finally {
    await site.close()
    rmSync(home, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 })
  }
}

async function idleLoad(home: string): Promise<Measurement> {
  const app = await openBareWindow({ home })
  await sleep(SETTLE_MS)
  const before = busyMs(app.pid)
  await sleep(IDLE_MS)
  const percent = (100 * (busyMs(app.pid) - before)) / IDLE_MS
  await app.close()
  return { name: '  idle, all its processes together', percent, limit: 1 }
}

/** Returns the processor time of a process and of all that it has started, ended ones included. */
function busyMs(pid: number): number {
  const stat = readFileSync(`/proc/${pid}/stat`, 'utf8')
  // Behind the name, which may hold blanks, these four fields are the process's own time in user and kernel mode, and
  // that of its ended children.
  const ticks = stat
    .slice(stat.lastIndexOf(')') + 2)
    .split(' ')
    .slice(11, 15)
    .map(Number)
  const children = readdirSync(`/proc/${pid}/task`).flatMap((thread) =>
    readFileSync(`/proc/${pid}/task/${thread}/children`, 'utf8').split(' ').filter(Boolean).map(Number),
  )
  return [...ticks.map((count) => count * TICK_MS), ...children.map(busyMs)].reduce((sum, ms) => sum + ms)
}

async function fullHome(origin: string): Promise<string> {
  const now = Date.now()
  const books = range(SOURCES).map((n) => ({
    id: randomUUID(),
    title: `Source ${n}`,
    file_path: `/source-${n}`,
    created_at: n + 1,
    format: 'article',
    total_chars: 1,
  }))
  const ids = books.map(({ id }) => id)
  const feeds = range(FEEDS).map((n) => ({
    id: `feed ${n}`,
    title: `Feed ${n}`,
    url: `${origin}/${n}`,
    last_fetched_at: now,
    created_at: n + 1,
  }))
  const feed_items = range(ITEMS).map((n) => ({
    id: randomUUID(),
    feed_id: `feed ${n % FEEDS}`,
    guid: `${n}`,
    title: `Item ${n}`,
    summary: SENTENCE,
    content_html: `<p>${SENTENCE.repeat(50)}</p>`,
    fetched_at: now - n * 60_000,
    status: 'unseen',
  }))
  const files: Record<string, string> = {}
  for (const n of range(TOPICS)) Object.assign(files, topicFile(`Topic ${n}`, ids.slice(n * 90, n * 90 + 90)))
  for (const n of range(PAGES - TOPICS)) {
    const body = `${SENTENCE.repeat(20)} [[Page ${n + 1}]] [[book:${ids[n]}]]`
    files[`${n % 2 ? '输出' : 'concepts'}/Page ${n}.md`] = pageOfTopic(`Topic ${n % TOPICS}`, body)
  }

  const { home, root } = await homeWithWiki({ files, rows: { books, feeds, feed_items } })
  makeFilesOld(root, Object.keys(files))
  return home
}
