// How quickly the topics home answers with 500 topics, 5,000 pages and 10,000 sources.

import { createCanvas } from '@napi-rs/canvas'
import { pageOfTopic, topicFile } from '../../test/topicFolder.ts'
import { startWithWiki } from '../../test/wikiWindow.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'
import { makeFilesOld } from './oldFiles.ts'
import { timeUntil } from './timeUntil.ts'

const TOPICS = 500
const PAGES = 5000
const SOURCES_PER_TOPIC = 20
const RUNS = 5
/** The pause in which the scan after a change ends. */
const SETTLE_MS = 1500

/**
 * An element with the attribute but no content does not count, so a wait for this selector ends
 * only when a card has been filled.
 */
const CARD = '[data-topic-rel]:not(:empty)'
const NOTICE = '[data-sonner-toast][data-removed=false]'
/**
 * The folder layout has to stay last, because the scrolling and the status changes after the loop
 * are measured in the layout that it leaves behind.
 */
const LAYOUTS = ['list', 'board', 'folder'] as const

const range = (count: number, from = 0) => Array.from({ length: count }, (_, n) => from + n)

export async function topicsHomeSpeed(): Promise<Measurement[]> {
  const files = largeFolder()
  const { app, root } = await startWithWiki({ files, rows: { books: largeLibrary() } })
  const { page } = app
  makeFilesOld(root, Object.keys(files))
  page.setDefaultTimeout(120_000)
  const text = (words: string) => page.getByText(words, { exact: true }).first()
  const entry = (words: string) => page.locator('[role=menu]').getByText(words, { exact: true })
  const search = page.locator('input[type=search]')
  await text('Topics').click()
  await page.locator(CARD).first().waitFor()

  const times: Record<string, number[]> = {}
  // Does not pause by itself. Callers settle first where an earlier change could still be causing
  // work.
  async function time(name: string, act: () => Promise<void>, ...shown: string[]): Promise<void> {
    times[name] = [...(times[name] ?? []), await timeUntil(page, act, shown)]
  }
  async function settle(): Promise<void> {
    await page.mouse.move(0, 0)
    await page.locator(NOTICE).waitFor({ state: 'detached' })
    await page.waitForTimeout(SETTLE_MS)
  }

  for (const layout of LAYOUTS) {
    // Stores the layout directly instead of clicking through a menu. The first run below then
    // leaves the home and opens it again.
    await page.evaluate((prefs) => localStorage.setItem('velto.topicsDisplay', prefs), JSON.stringify({ layout }))
    for (const _ of range(RUNS)) {
      await text('Overview').click()
      await settle()
      await time(layout, () => text('Topics').click(), CARD)
    }
    await settle()
    await search.focus()
    // Eight keys: "c", a space, "1", "2" and four times Backspace. "c 12" occurs in "Topic 12" and
    // in "Topic 120" to "Topic 129". The field is empty again afterwards, so the selection clicks
    // meet the unfiltered list.
    for (const key of [...'c 12', ...range(4).map(() => 'Backspace')]) {
      await time(`${layout} key`, () => page.keyboard.press(key))
      await page.waitForTimeout(100)
    }
    // Clicks the boxes of the first five cards, a different one each time, so that every click
    // selects and none takes a selection back.
    for (const at of range(RUNS)) {
      await time(`${layout} select`, () => page.locator(`${CARD} input`).nth(at).click())
    }
  }
  await page.keyboard.press('Escape')
  await page.locator(CARD).first().hover()
  const frames = await page.evaluate(scrollFrames)

  for (const run of range(RUNS)) {
    // Gives 101, 103, 105, 107 and 109. Odd topics are still to be researched, so "In progress"
    // really moves them. Three digits match one topic only, so any card found in the target group
    // is the one that moved.
    await search.fill(`Topic ${101 + 2 * run}`)
    await settle()
    await page.locator(`${CARD} [aria-haspopup]`).click()
    await time('status', () => entry('In progress').click(), NOTICE, `[data-status-group=部分回答] ${CARD}`)
  }
  // Matches topics 2, 20 to 29 and 200 to 299. The 55 odd ones among them are still to be
  // researched, more than the 20 needed.
  await search.fill('Topic 2')
  await settle()
  const waiting = page.locator('[data-status-group=未解答] [data-topic-rel]')
  await waiting.nth(0).click({ modifiers: ['Control'] })
  // The index counts from 0, so the Shift click extends the selection from the first topic to the
  // twentieth.
  await waiting.nth(19).click({ modifiers: ['Shift'] })
  await text('Set status').click()
  await time('many', () => entry('Done for now').click(), NOTICE)
  await app.stop()

  const of = (name: string) => median(times[name] ?? [])
  return [
    ...LAYOUTS.flatMap((layout) => [
      { name: `500 topics, ${layout} layout: shown`, milliseconds: of(layout), limit: 300 },
      { name: '  a key in the search field', milliseconds: of(`${layout} key`), limit: 50 },
      { name: '  the slowest key', milliseconds: Math.max(...(times[`${layout} key`] ?? [])) },
      { name: '  a selection click', milliseconds: of(`${layout} select`), limit: 50 },
    ]),
    { name: 'scrolling the folders: a frame', milliseconds: frames, limit: 25 },
    { name: 'on the home: a status', milliseconds: of('status'), limit: 500 },
    { name: '  of 20 topics', milliseconds: of('many'), limit: 4000 },
  ]
}

/** Returns the mean time of a frame, while folders that have not been shown yet pass at the speed of a wheel. */
async function scrollFrames(): Promise<number> {
  // These are declared inside the function because it runs in the page, where the module's
  // constants do not exist. Together they scroll up to 7,200 px.
  const [FRAMES, STEP_PX] = [180, 40]
  let scroller = document.querySelector('[data-topic-rel]')
  // Climbs from the first card to the nearest element that does not let its content overflow
  // visibly, which is the one to scroll.
  while (scroller && getComputedStyle(scroller).overflowY === 'visible') scroller = scroller.parentElement
  const start = await new Promise(requestAnimationFrame)
  for (let frame = 0; frame < FRAMES; frame++) {
    scroller?.scrollBy(0, STEP_PX)
    await new Promise(requestAnimationFrame)
  }
  // Without movement the loop would time idle frames and report a good result. A missing scroller
  // ends here too.
  if (!scroller?.scrollTop) throw new Error('The folders did not scroll')
  // A total of 4,500 ms over 180 frames gives 25 ms, exactly the limit.
  const mean = (performance.now() - start) / FRAMES
  scroller.scrollTo(0, 0)
  return mean
}

/** Returns the folder's files. Topics with an odd number are still to be researched. */
function largeFolder(): Record<string, string> {
  const files: Record<string, string> = {}
  for (const topic of range(TOPICS)) {
    // Topic 3 gets b60 to b79. The ids match those of `largeLibrary`, which has 500 × 20 = 10,000
    // rows.
    const ids = range(SOURCES_PER_TOPIC, topic * SOURCES_PER_TOPIC).map((n) => `b${n}`)
    for (const [rel, file] of Object.entries(topicFile(`Topic ${topic}`, ids))) {
      files[rel] = topic % 2 ? file.replace('部分回答', '未解答') : file
    }
  }
  for (const n of range(PAGES - TOPICS)) {
    files[`${n % 2 ? '输出' : 'concepts'}/Page ${n}.md`] = pageOfTopic(`Topic ${n % TOPICS}`, `See [[Page ${n + 1}]].`)
  }
  return files
}

/** Returns the library's rows. The first source of every topic has a cover. */
function largeLibrary() {
  const canvas = createCanvas(800, 1200)
  const context = canvas.getContext('2d')
  // The 120 stripes of 10 px fill the height of 1,200 px, with hues from 0 to 357.
  for (const n of range(120)) {
    context.fillStyle = `hsl(${n * 3} 40% 40%)`
    context.fillRect(0, n * 10, 800, 10)
  }
  const cover = canvas.toDataURL('image/jpeg')
  // All 500 covers are the same data URL, drawn once. Rows b0, b20, b40 and so on carry it.
  return range(TOPICS * SOURCES_PER_TOPIC).map((n) => ({
    id: `b${n}`,
    title: `Source ${n} 湖水`,
    file_path: `/b${n}`,
    created_at: n,
    format: ['epub', 'pdf', 'article'][n % 3] ?? 'epub',
    cover_data: n % SOURCES_PER_TOPIC === 0 ? cover : null,
  }))
}
