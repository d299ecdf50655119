// How long the map's layout takes, for the whole wiki and for one added page, and how much it slows typing beside it.

import type { Page } from 'playwright-core'
import { sampleWiki } from '../../app/renderer/wiki/testing/sampleWiki.ts'
import { pageOfTopic, topicFile } from '../../test/topicFolder.ts'
import { startWithWiki } from '../../test/wikiWindow.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'
import { makeFilesOld } from './oldFiles.ts'
import { bridgeFallsQuiet, timeKeys, type } from './typing.ts'

/**
 * `firstLimit` is for laying out the whole wiki, `addedLimit` for one new page in a map that is
 * already laid out.
 */
const SIZES = [
  { nodes: 1000, firstLimit: 1000, addedLimit: 300 },
  { nodes: 5000, firstLimit: 3000, addedLimit: 500 },
  { nodes: 15_500, firstLimit: 9000, addedLimit: 1000 },
]
const RUNS = 3
const BURSTS = ['the lake turns ', 'green in summer ', 'and clear again ']

declare global {
  interface Window {
    /** For each worker, the time from its start to its answer. */
    layoutTimes: number[]
  }
}

export async function mapLayoutSpeed(): Promise<Measurement[]> {
  const measurements: Measurement[] = []
  for (const size of SIZES) measurements.push(...(await measureSize(size)))
  return measurements
}

/**
 * Measures the layout first, then the added pages, and typing last. The typing is done in `Notes`,
 * the page that links to five pages of the sample and to which the added pages link.
 */
async function measureSize({ nodes, firstLimit, addedLimit }: (typeof SIZES)[number]): Promise<Measurement[]> {
  const sample = sampleWiki(nodes)
  const links = sample.pages.slice(0, 5).map(({ title }) => `[[${title}]]`)
  const notes = ['My notes.', links.join(' '), ...Array(200).fill('A shallow lake turns green with a little rain.')]
  const files = { ...sample.files, ...topicFile('Hub'), 'concepts/Notes.md': pageOfTopic('Hub', notes.join('\n\n')) }
  const { app, root, write } = await startWithWiki({ files, rows: { books: sample.books } })
  const { page } = app
  // On a busy machine the largest layout takes several times as long.
  page.setDefaultTimeout(180_000)
  makeFilesOld(root, Object.keys(files))
  // Pins are stored under the wiki's root folder. They are written before the reload so that the
  // page finds them when it starts.
  const pins = JSON.stringify({ [root]: ['questions/Hub.md'] })
  await page.evaluate((text) => localStorage.setItem('velto.topicPins', text), pins)
  await page.reload()
  // A reload discards whatever was set on `window`, so the timers are installed after it. They
  // must also precede the click on the topic, or the first worker would go unmeasured.
  await page.evaluate(timeKeys)
  await page.evaluate(timeWorkers)
  await page.evaluate(bridgeFallsQuiet)

  await page.getByText('Hub', { exact: true }).first().click()
  await page.locator('[data-node-id="page:concepts/Notes.md"]').waitFor()
  // Entries are in the order of the answers, so the first belongs to the first worker message
  // since the reload. The node is awaited beforehand so that the answer has arrived.
  const first = await page.evaluate(() => window.layoutTimes[0])

  const added: number[] = []
  for (let run = 0; run < RUNS; run++) {
    await page.waitForTimeout(2100)
    // Each run needs a new title, because `returnToWindowAndSee` ends as soon as a node with that
    // title exists.
    write(`concepts/Added ${run}.md`, pageOfTopic('Hub', 'See [[Notes]].'))
    added.push(await page.evaluate(returnToWindowAndSee, `Added ${run}`))
  }

  await page.getByRole('region', { name: 'This topic · Hub' }).getByText('Notes', { exact: true }).click()
  // The same page and the same bursts are timed before and after the local graph opens, so the
  // difference between the two is what the map costs.
  const alone = await editAndType(page)
  await page.getByRole('tab', { name: 'Notes' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Open in this page' }).click()
  await page.getByRole('region', { name: 'Local graph' }).locator('[data-node-id]').first().waitFor()
  const beside = await editAndType(page)
  await app.stop()

  const name = `map of ${nodes.toLocaleString('en')} nodes`
  return [
    { name: `${name}: first layout, in the worker`, milliseconds: first, limit: firstLimit },
    { name: `${name}: one page added, until it is drawn`, milliseconds: median(added), limit: addedLimit },
    { name: `${name}: a key beside the local graph`, milliseconds: median(beside), limit: 16 },
    { name: '  the slowest key', milliseconds: Math.max(...beside) },
    { name: '  a key without the map', milliseconds: median(alone) },
  ]
}

async function editAndType(page: Page): Promise<number[]> {
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  // `nth` counts from zero, so this is the fourth paragraph. The notes begin with a short line and
  // the links, and the caret therefore lands in plain prose.
  await page.locator('.ProseMirror[contenteditable="true"] > p').nth(3).click()
  await page.evaluate(bridgeFallsQuiet)
  return type(page, BURSTS)
}

/**
 * Replaces the page's `Worker` with a subclass that records its own times. The base class is
 * evaluated before the assignment, so it is still the browser's own.
 */
function timeWorkers(): void {
  window.layoutTimes = []
  window.Worker = class extends Worker {
    constructor(...options: ConstructorParameters<typeof Worker>) {
      // Read before `super`, so creating the worker counts too. Each message adds an entry, so a
      // worker that answers twice appears twice.
      const start = performance.now()
      super(...options)
      this.addEventListener('message', () => window.layoutTimes.push(performance.now() - start))
    }
  }
}

/** Another program has written the page, so the time includes the scan of the folder that finds it. */
async function returnToWindowAndSee(title: string): Promise<number> {
  // The node is looked for once a frame, after the paint, so it has been drawn by the time it is
  // found and no further wait is needed.
  const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  const start = performance.now()
  // Stands for the user's return to the window, which is what sets off the scan.
  dispatchEvent(new FocusEvent('focus'))
  while (!document.querySelector(`[data-node-id="page:concepts/${title}.md"]`)) await painted()
  return performance.now() - start
}
