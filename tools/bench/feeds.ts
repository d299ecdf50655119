// How long a user with 200 feeds and 130,000 items waits for the stream and its items, and while feeds are fetched.

import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { BatchStatement } from '@quillmere/core/db/connection.ts'
import { newestDatabase } from '@quillmere/core/db/testing/databaseAt.ts'
import { buildCountUpdatesQuery, buildSearchItemsQuery } from '@quillmere/core/tools/feedQueries.ts'
import type { Page } from 'playwright-core'
import { buildListItemsQuery } from '../../app/renderer/feeds/feedStatements.ts'
import { type FeedSite, openFeedSite, rssText } from '../../app/renderer/feeds/testing/feedSite.ts'
import { seedFeeds } from '../../app/renderer/feeds/testing/testFeeds.ts'
import { type RunningApplication, startApplication } from '../../test/application.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'
import { streamSpeed } from './stream.ts'

const FEEDS = 200
const ITEMS = 130_000
const RUNS = 5
const DAY_MS = 86_400_000
/** The number of feeds that never answer, and of those that answer slowly. Both are fetched first. */
const SILENT_OR_SLOW = 5
/**
 * Titles repeat in turn, so a word from one of them is found in a quarter of the items.
 */
const TITLES = ['湖水为什么变绿', 'On the legibility of long lines', '木活字的制作与排检', 'How tide tables are made']
const SENTENCE = 'The lake turns green in spring and clears in autumn, and nobody could say why. '
const PARAGRAPH = `<p>${SENTENCE.repeat(3)}<a href="/more">More</a> <em>soon</em>.</p>`
/**
 * Sizes are rounded to whole paragraphs of 283 characters: 6 KB gives 21 of them, 5,943
 * characters, and 8 KB gives 28, 7,924 characters.
 */
const contentOf = (kilobytes: number) => PARAGRAPH.repeat(Math.round((kilobytes * 1000) / PARAGRAPH.length))
const CONTENT = contentOf(6)

declare global {
  interface Window {
    /**
     * The time at which all feeds that answer at once were stored, and the longest pauses of the window and the
     * database.
     */
    pass: Promise<{ storedAt: number; window: number; database: number }>
  }
}

/**
 * The pass comes last because it changes what the others measure: it marks all feeds as due, adds
 * items and detaches the test driver for a while.
 */
export async function feedsSpeed(): Promise<Measurement[]> {
  const site = await openFeedSite()
  const app = await startWithFeeds(site.origin, ITEMS, 6)
  try {
    const { page } = app
    return [...(await statementSpeed(page)), ...(await streamSpeed(page)), ...(await passSpeed(app, site))]
  } finally {
    await app.stop()
    site.close()
  }
}

/** Starts with 200 feeds in ten folders, none of them due, and a year of items. The last two weeks' are unseen. */
export async function startWithFeeds(origin: string, items: number, kilobytes: number): Promise<RunningApplication> {
  const app = await startApplication({ home: await homeWithFeeds(origin, items, contentOf(kilobytes)) })
  const { page } = app
  await page.evaluate(() => localStorage.setItem('velto.onboarding.keys.seen', '1'))
  // Waits until the first start has made the database's indexes.
  while ((await count(page, "sqlite_master WHERE name = 'idx_feed_items_counts'").catch(() => 0)) === 0)
    await sleep(100)
  // The reload lets the page start with the setting stored above and with a database whose indexes
  // are complete.
  await page.reload()
  return app
}

async function statementSpeed(page: Page): Promise<Measurement[]> {
  // Both bounds are taken once, so that all runs ask for the same day and the same rows.
  const [since, until] = [Date.now() - DAY_MS, Date.now()]
  const statements: Record<string, BatchStatement> = {
    'the newest 3,000 loaded': buildListItemsQuery({ statuses: ['unseen', 'seen', 'saved', 'archived'], limit: 3000 }),
    "a day's arrivals listed": buildSearchItemsQuery({ since, until }),
    'the updates of each feed counted': buildCountUpdatesQuery(since, until),
  }
  const measurements: Measurement[] = []
  for (const [name, { sql, params }] of Object.entries(statements)) {
    const times: number[] = []
    for (let run = 0; run < RUNS; run++) times.push(await page.evaluate(timeStatement, { sql, params: [...params] }))
    measurements.push({ name: `130,000 items: ${name}`, milliseconds: median(times) })
  }
  return measurements
}

/**
 * Runs in the page, so the time includes the way over the bridge to the database and back, but not
 * that of the test driver.
 */
async function timeStatement({ sql, params }: { sql: string; params: unknown[] }): Promise<number> {
  const start = performance.now()
  await window.velto.db.select(sql, params)
  return performance.now() - start
}

/** Every feed that answers has five new entries among twenty, and one is a podcast with 1,000 that are all new. */
async function passSpeed(app: RunningApplication, site: FeedSite): Promise<Measurement[]> {
  // Holds back all answers of the site. Requests may arrive earlier, but none is answered before
  // this is resolved, which is the moment the clock starts.
  const opening = Promise.withResolvers<void>()
  for (let feed = 0; feed < FEEDS; feed++) {
    const isPodcast = feed === FEEDS / 2
    const entries = Array.from({ length: isPodcast ? 1000 : 20 }, (_, index) => {
      // Item n was seeded into feed n % 200 with the guid n, so the other guids name items that
      // the feed already has. Entry 7 of feed 3 gets 7 * 200 + 3 = 1403, and 1403 % 200 is 3
      // again.
      const guid = isPodcast || index < 5 ? `new ${index}` : `${index * FEEDS + feed}`
      return { title: titleOf(index), guid, content: CONTENT, published: Date.now() - index * 60_000 }
    })
    // The text is made here and not in the answer, so that building it does not count towards the
    // pass.
    const text = rssText({ title: `Feed ${feed}`, entries })
    site.answers[`/${feed}`] = async () => {
      await opening.promise
      // Feeds 0 to 4 stay silent, 5 to 9 answer after 12 seconds, and the other 190 at once.
      // Twelve seconds is more than the limit of ten, so the 190 can't keep to it if they have to
      // wait for the slow ones.
      if (feed < SILENT_OR_SLOW) return null
      if (feed < 2 * SILENT_OR_SLOW) await sleep(12_000)
      return [200, 'application/rss+xml', text]
    }
  }
  // A start fetches the feeds that are due. The site answers only afterwards, so that the fetching causes all pauses.
  await app.page.evaluate(() => window.velto.db.execute('UPDATE feeds SET last_fetched_at = 1'))
  await app.page.reload()
  await sleep(2000)
  // The call returns at once and leaves its promise in window.pass. So the watching goes on in the
  // page without the driver, and the result is collected after the driver is attached again.
  await app.page.evaluate(watchPass, { all: FEEDS, answering: FEEDS - 2 * SILENT_OR_SLOW })
  // While the test driver is attached, the browser sends it a copy of every message of the bridge.
  await app.browser.close()
  // The wall clock is used because storedAt is taken in the page, where performance.now() counts
  // from another origin.
  const start = Date.now()
  opening.resolve()
  await sleep(15_000)
  await app.reattach()
  const pass = await app.page.evaluate(() => window.pass)
  return [
    {
      name: '200 feeds, five silent and five slow: the others stored',
      milliseconds: pass.storedAt - start,
      limit: 10_000,
    },
    { name: '  the longest pause of the window', milliseconds: pass.window, limit: 200 },
    { name: '  the longest pause of the database', milliseconds: pass.database, limit: 200 },
  ]
}

/**
 * Two loops run side by side until all feeds were fetched, failed ones included. Only the database
 * loop updates the number fetched, and the window loop ends through it too. The function runs in
 * the browser, so all it needs comes in as arguments.
 */
function watchPass({ all, answering }: { all: number; answering: number }): void {
  const figures = { storedAt: 0, window: 0, database: 0 }
  const nextMoment = () => new Promise((resolve) => setTimeout(resolve, 10))
  let fetched = 0
  async function countFetched(): Promise<void> {
    // The benchmark has set last_fetched_at to 1 in all feeds, so a greater value means that this
    // pass has dealt with the feed. TOTAL adds up the feeds without a failure and gives 0, not
    // null, when no row matches.
    const [row] = await window.velto.db.select<{ fetched: number; stored: number }>(
      'SELECT COUNT(*) AS fetched, TOTAL(fail_count = 0) AS stored FROM feeds WHERE last_fetched_at > 1',
    )
    fetched = row?.fetched ?? 0
    // Keeps the first moment at which 190 feeds were stored. Slow feeds that succeed later raise
    // the number but no longer change the time.
    if (row && row.stored >= answering) figures.storedAt ||= Date.now()
  }
  async function watch(what: 'window' | 'database', ask: () => Promise<unknown>): Promise<void> {
    while (fetched < all) {
      const start = performance.now()
      await ask()
      // The figure for the window includes the 10 ms that its timer asks for, so it never falls to
      // zero.
      figures[what] = Math.max(figures[what], performance.now() - start)
      // The pause keeps the questions from becoming a constant load on the database that they
      // measure.
      if (what === 'database') await nextMoment()
    }
  }
  window.pass = Promise.all([watch('window', nextMoment), watch('database', countFetched)]).then(() => figures)
}

/**
 * The text goes into the statement as it is, so it can carry a condition behind the table's name.
 * It must therefore be a constant of this code.
 */
async function count(page: Page, rows: string): Promise<number> {
  const [row] = await page.evaluate(
    (sql) => window.velto.db.select<{ count: number }>(sql),
    `SELECT COUNT(*) AS count FROM ${rows}`,
  )
  return row?.count ?? 0
}

async function homeWithFeeds(origin: string, items: number, contentHtml: string): Promise<string> {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-bench-'))
  mkdirSync(join(home, 'data'))
  const database = await newestDatabase(join(home, 'data', 'tarnel-qox.db'))
  const now = Date.now()
  // One transaction for all rows: otherwise each statement would be committed by itself, which is
  // far slower with this many items.
  await database.connection.execute('BEGIN')
  await database.insert('settings', [{ key: 'ui_language', value: 'en' }])
  await seedFeeds(database, {
    folders: Array.from({ length: 10 }, (_, index) => ({ id: `Folder ${index}` })),
    feeds: Array.from({ length: FEEDS }, (_, index) => ({
      id: `Feed ${index}`,
      url: `${origin}/${index}`,
      folderId: `Folder ${index % 10}`,
    })),
    items: Array.from({ length: items }, (_, index) => {
      // The year is spread evenly: with 130,000 items they lie 242,585 ms apart, about four
      // minutes, and items 0 to 4,986 are younger than 14 days and thus unseen. Item 0 is the
      // newest, and the list is reversed so that the oldest are inserted first, as they would have
      // arrived.
      const ageMs = index * Math.round((365 * DAY_MS) / items)
      return {
        id: crypto.randomUUID(),
        feedId: `Feed ${index % FEEDS}`,
        guid: `${index}`,
        title: titleOf(index),
        link: `${origin}/items/${index}`,
        summary: SENTENCE.repeat(3),
        contentHtml,
        publishedAt: now - ageMs - 60_000,
        fetchedAt: now - ageMs,
        status: ageMs < 14 * DAY_MS ? ('unseen' as const) : ('archived' as const),
      }
    }).reverse(),
  })
  await database.connection.execute('COMMIT')
  // Closed before the application starts on this folder, so that the two do not hold the database
  // at the same time.
  database.connection.close()
  return home
}

function titleOf(index: number): string {
  return `${TITLES[index % TITLES.length]} ${index}`
}
