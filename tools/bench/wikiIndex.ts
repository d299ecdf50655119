// How long the index of a wiki of 5,000 pages takes in the real window, whether the user would feel it, and how long
// a rename in that wiki takes.

import { startWithWiki, type WikiWindow } from '../../test/wikiWindow.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'
import { makeFilesOld } from './oldFiles.ts'

const PAGES = 5000
const TOPICS = 200
const RUNS = 7
const EDITED = relOf(PAGES - 1)
/** A topic that every tenth page links to. */
const RENAMED = titleOf(1)
const PROSE =
  '湖水在夏天变绿，是因为藻类得到了光和养分。The lake turns green when **algae** find light and food. '.repeat(3)

interface IndexState {
  index: { byRel: Map<string, unknown> }
  attribution: Map<string, unknown>
  loading: boolean
  refresh(): Promise<void>
  updatePageSoon(rel: string): void
  applyDraft(rel: string, text: string): void
}

declare global {
  interface Window {
    indexStore: { getState(): IndexState; subscribe(listener: () => void): () => void }
    /** Returns the time at which the condition first held. */
    indexReaches(condition: (state: IndexState) => boolean): Promise<number>
    pauses: PerformanceEntry[]
  }
}

export async function wikiIndexSpeed(): Promise<Measurement[]> {
  const wiki = await startWithWiki({ rows: { wiki_page_state: pagesToReview() } })
  const { app, root, write } = wiki
  const { page } = app
  for (let number = 0; number < PAGES; number++) {
    const file = number < TOPICS ? relOf(number).replace('.md', '.tiptap.json') : relOf(number)
    write(file, number < TOPICS ? topicOf(number) : bodyOf(number))
    makeFilesOld(root, [file])
  }
  await page.reload()
  await page.evaluate(findIndexStore)
  const indexed = await page.evaluate((pages) => window.indexReaches(({ index }) => index.byRel.size === pages), PAGES)
  await page.evaluate((pages) => window.indexReaches(({ attribution }) => attribution.size === pages), PAGES)
  const pauseAtStart = await page.evaluate(takeLongestPause)
  // The folder is read again on focus only while a screen lists pages, so one is opened. The pause of opening it does
  // not count.
  await page.getByRole('button', { name: 'Topics', exact: true }).first().click()
  await page.getByRole('main').getByText(/ \d+$/).first().waitFor()
  await page.evaluate(takeLongestPause)

  const times = { unchanged: [] as number[], changed: [] as number[], saved: [] as number[], typed: [] as number[] }
  for (let run = 0; run < RUNS; run++) {
    await page.waitForTimeout(2100)
    await page.evaluate(() => window.indexStore.getState().refresh())
    times.unchanged.push(await page.evaluate(returnToWindow))
    times.typed.push(await page.evaluate(typeLink, { rel: EDITED, text: `${bodyOf(run)} [[${titleOf(run)}]]` }))
    write(EDITED, bodyOf(run))
    times.saved.push(await page.evaluate(updatePage, EDITED))
    await page.waitForTimeout(600)
    times.changed.push(await page.evaluate(returnToWindow))
  }
  const longestPause = Math.max(pauseAtStart, await page.evaluate(takeLongestPause))
  const renamed = await renameTopic(wiki)
  await app.stop()
  return [
    { name: '5,000 pages: first index, from the start of the page', milliseconds: indexed, limit: 3000 },
    { name: '5,000 pages: a focus with nothing changed', milliseconds: median(times.unchanged), limit: 500 },
    { name: '  with one page changed', milliseconds: median(times.changed) },
    { name: '5,000 pages: one page updated', milliseconds: median(times.saved), limit: 100 },
    { name: '5,000 pages: a typed link laid over the index, and drawn', milliseconds: median(times.typed) },
    { name: '5,000 pages: longest pause (0: none of 50 ms)', milliseconds: longestPause, limit: 200 },
    { name: '5,000 pages: a rename with 500 linking pages', milliseconds: renamed, limit: 5000 },
  ]
}

/** Returns the time from Enter until the index has the topic under its new name only. */
async function renameTopic({ app: { page }, root, read }: WikiWindow): Promise<number> {
  await page.evaluate((root) => window.velto.invoke('wiki_commit', { root }), root)
  await page.getByRole('main').getByRole('searchbox').fill(RENAMED)
  await page.getByRole('button', { name: `Rename: ${RENAMED}`, exact: true }).press('Enter')
  await page.keyboard.type('Short lines')
  const start = await page.evaluate(() => performance.now())
  await page.keyboard.press('Enter')
  const end = await page.evaluate((rel) => window.indexReaches(({ index }) => !index.byRel.has(rel)), relOf(1))
  if (!read(relOf(PAGES - 10)).includes('[[Short lines]]')) throw new Error('The links did not follow')
  return end - start
}

/** Finds the index's store among the exports of the loaded scripts, since no screen shows that a scan found nothing. */
async function findIndexStore(): Promise<void> {
  window.pauses = []
  new PerformanceObserver((list) => window.pauses.push(...list.getEntries())).observe({
    type: 'longtask',
    buffered: true,
  })
  const scripts = performance.getEntriesByType('resource').filter(({ name }) => name.endsWith('.js'))
  const exported = (await Promise.all(scripts.map(({ name }) => import(name)))).flatMap(Object.values)
  window.indexStore = exported.find((value) => value?.getState?.().applyDraft)
  window.indexReaches = (condition) =>
    new Promise((resolve) => {
      function check(): void {
        if (!condition(window.indexStore.getState())) return
        stop()
        resolve(performance.now())
      }
      const stop = window.indexStore.subscribe(check)
      check()
    })
}

async function takeLongestPause(): Promise<number> {
  await new Promise((resolve) => setTimeout(resolve, 200))
  return Math.max(0, ...window.pauses.splice(0).map(({ duration }) => duration))
}

async function returnToWindow(): Promise<number> {
  const start = performance.now()
  dispatchEvent(new FocusEvent('focus'))
  if (!window.indexStore.getState().loading) throw new Error('The focus started no scan')
  return (await window.indexReaches(({ loading }) => !loading)) - start
}

/** Returns the time of the update, without the 1.5 s that the store first waits for further saves. */
async function updatePage(rel: string): Promise<number> {
  const before = window.indexStore.getState()
  const due = performance.now() + 1500
  before.updatePageSoon(rel)
  return (await window.indexReaches(({ index }) => index !== before.index)) - due
}

async function typeLink({ rel, text }: { rel: string; text: string }): Promise<number> {
  const before = window.indexStore.getState()
  const start = performance.now()
  before.applyDraft(rel, text)
  // The wait also includes the drawing of the views, which happens in a microtask.
  await window.indexReaches(({ index }) => index !== before.index)
  return performance.now() - start
}

/** Returns the pages, of which every tenth has a change that the user has not reviewed. */
function pagesToReview() {
  return Array.from({ length: PAGES / 10 }, (_, tenth) => ({
    root: '{root}',
    rel: relOf(tenth * 10),
    last_seen_hash: '',
    edited_by_user: 1,
    updated_at: 1,
    review_snapshot: bodyOf(tenth * 10).replace('green', 'blue'),
  }))
}

function titleOf(number: number): string {
  return `${['湖水为什么变绿', 'Long lines', '木活字', 'Tide tables'][number % 4]} ${number}`
}

function relOf(number: number): string {
  return `${number < TOPICS ? 'questions' : ['concepts', 'entities', 'excerpts', '输出'][number % 4]}/${titleOf(number)}.md`
}

function linksOf(number: number): string[] {
  const links = Array.from({ length: 10 }, (_, link) => titleOf((number * 31 + link * 499) % PAGES))
  return number % 10 === 0 ? links.with(0, RENAMED) : links
}

/** Returns a text of about 4 KB. */
function bodyOf(number: number): string {
  const paragraphs = linksOf(number).map((title) => `${PROSE}[[${title}]]`)
  return `---\ncreated_at: 2026-01-01\ntopic: ${titleOf(number % TOPICS)}\n---\n\n${paragraphs.join('\n\n')}\n`
}

function topicOf(number: number): string {
  const content = linksOf(number).map((target) => ({
    type: 'paragraph',
    content: [
      { type: 'text', text: PROSE },
      { type: 'wikiLink', attrs: { raw: `[[${target}]]`, target } },
    ],
  }))
  return JSON.stringify({ format: 'quillmere-topic', version: 1, head: '', doc: { type: 'doc', content } }, null, 2)
}
