// How quickly the page of a topic with 200 members answers, among 500 topics, 5,000 pages and 10,000 sources.

import { pageOfTopic, topicFile } from '../../test/topicFolder.ts'
import { startWithWiki } from '../../test/wikiWindow.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'
import { makeFilesOld } from './oldFiles.ts'
import { timeUntil } from './timeUntil.ts'

const TOPICS = 500
const PAGES = 5000
const SOURCES = 10_000
/** The number of sources in the topic that is measured, and also that of its pages. */
const HALF_OF_MEMBERS = 100
const RUNS = 5
/** The pause in which the scans and the map's layout after a change end. */
const SETTLE_MS = 2000

/**
 * This and `NOTICE` go to `document.querySelector` through `timeUntil`, so they must be plain CSS
 * and not Playwright's own selector syntax.
 */
const MEMBER_ROWS = 'section[aria-label="This topic · Lakes"] li'
const NOTICE = '[data-sonner-toast][data-removed=false]'

const range = (count: number, from = 0) => Array.from({ length: count }, (_, n) => from + n)

export async function topicPageSpeed(): Promise<Measurement[]> {
  const files = largeFolder()
  const books = range(SOURCES).map((n) => ({
    id: `b${n}`,
    title: `Source ${n} 湖水`,
    format: 'pdf',
    file_path: `/b${n}.pdf`,
    created_at: n,
  }))
  const { app, root } = await startWithWiki({ files, rows: { books } })
  const { page } = app
  makeFilesOld(root, Object.keys(files))
  // Playwright gives up after 30 s by default. With the longer limit a slow step ends as a bad
  // number instead of an error.
  page.setDefaultTimeout(120_000)
  const button = (name: string | RegExp) => page.getByLabel(name, { exact: true })
  const text = (words: string) => page.getByText(words, { exact: true })
  const entry = (words: string) => page.locator('[role=menu]').getByText(words, { exact: true })
  await text('Lakes').first().waitFor()

  const times: Record<string, number[]> = {}
  // Adds one time to the list under this name. The pause comes before the clock starts, so work
  // left over from the previous step is not counted. Without selectors, `timeUntil` ends at the
  // first frame after the key or click, which is what "key" and "select" measure.
  async function time(name: string, act: () => Promise<void>, ...shown: string[]): Promise<void> {
    await page.waitForTimeout(SETTLE_MS)
    times[name] = [...(times[name] ?? []), await timeUntil(page, act, shown)]
  }
  async function awaitNoNotice(): Promise<void> {
    // Sonner keeps a notice open while the pointer is over it, so the pointer moves to the corner
    // first. A notice left over would also end the next wait for `NOTICE` too early.
    await page.mouse.move(0, 0)
    await page.locator(NOTICE).waitFor({ state: 'detached' })
  }

  for (const run of range(RUNS)) {
    // Leaves the topic's page, so that its rows are gone and "open" has to wait for new ones.
    await text('Sources').first().click()
    await time('open', () => text('Lakes').first().click(), MEMBER_ROWS)
    await time('dialog', () => text('Add sources').click(), '[role=dialog] input[type=checkbox]')
    await time('key', () => page.keyboard.press('7'))
    const box = page.locator('[role=dialog] input[type=checkbox]').first()
    // The label is read after the key has been typed, since the search may change which source
    // comes first. "Add" then ends only when this very source has a row on the page, not just when
    // the notice appears.
    const row = `${MEMBER_ROWS} [title="${await box.getAttribute('aria-label')}"]`
    await time('select', () => box.click())
    await time('add', () => text('Add').click(), NOTICE, row)
    await awaitNoNotice()

    // Alternates so that every run is a real change: Lakes starts in progress, goes to "To
    // research" in run 0, back in run 1, and so on.
    const status = run % 2 === 0 ? 'To research' : 'In progress'
    await button(/^Research status: /).click()
    await time('status', () => entry(status).click(), NOTICE, `[aria-label="Research status: ${status}"]`)
    await awaitNoNotice()

    // Runs 0 to 4 move sources b0 to b4, which `largeFolder` puts into Lakes. A source can be
    // moved away only once, hence a new one each time. Opening the menus is not timed, only the
    // final choice.
    await button(`Source actions: Source ${run} 湖水`).click()
    await entry('Move to another topic…').click()
    await time('move', () => page.locator('[role=menu] [role=option]').first().click(), NOTICE)
    await awaitNoNotice()
  }
  await app.stop()

  const of = (name: string) => median(times[name] ?? [])
  return [
    { name: 'a topic with 200 members', milliseconds: of('open'), limit: 300 },
    { name: '  the first time', milliseconds: times.open?.[0] ?? 0 },
    { name: 'the add-sources dialog, 10,000 sources', milliseconds: of('dialog'), limit: 300 },
    { name: '  a key in its search field', milliseconds: of('key'), limit: 50 },
    { name: '  a selection click', milliseconds: of('select'), limit: 50 },
    { name: 'on the topic page: a source added', milliseconds: of('add'), limit: 500 },
    { name: '  a source moved to another topic', milliseconds: of('move'), limit: 500 },
    { name: '  a status', milliseconds: of('status'), limit: 500 },
  ]
}

/** Returns the folder's files. Only "Lakes" is in progress, and is therefore pinned to the sidebar. */
function largeFolder(): Record<string, string> {
  const files = topicFile(
    'Lakes',
    range(HALF_OF_MEMBERS).map((n) => `b${n}`),
  )
  for (const topic of range(TOPICS - 1, 1)) {
    // Topic 1 gets b110 to b119 and topic 499 gets b5090 to b5099, so no source is shared with
    // Lakes (b0 to b99) or with another topic.
    const ids = range(10, HALF_OF_MEMBERS + topic * 10).map((n) => `b${n}`)
    for (const [rel, file] of Object.entries(topicFile(`Topic ${topic}`, ids)))
      files[rel] = file.replace('部分回答', '未解答')
  }
  for (const n of range(PAGES - TOPICS)) {
    // The first 100 pages go to Lakes. The rest are spread over topics 1 to 499: page 498 goes to
    // Topic 499 and page 499 to Topic 1. The 1 is added because there is no Topic 0 here.
    const topic = n < HALF_OF_MEMBERS ? 'Lakes' : `Topic ${1 + (n % (TOPICS - 1))}`
    // The remainder keeps each link on a page that exists: page 4499 links to pages 0, 1 and 4469.
    const links = [n + 1, n + 2, n * 31].map((other) => `[[Page ${other % (PAGES - TOPICS)}]]`)
    files[`${n % 2 ? '输出' : 'concepts'}/Page ${n}.md`] = pageOfTopic(topic, `The lake turns over. ${links.join(' ')}`)
  }
  return files
}
