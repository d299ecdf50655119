// How long an interactive module takes to start, and what ten of them cost the page that holds them.

import type { Page } from 'playwright-core'
import { SAMPLE_HTML_MODULE, SAMPLE_REACT_MODULE } from '../../app/renderer/editor/modules/sampleModules.ts'
import { htmlModule, reactModule, summaryFiles } from '../../test/modulePages.ts'
import { startWithWiki } from '../../test/wikiWindow.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'

const RUNS = 5
const KEYS = 40

/** Times by `performance.now()`, for the page that was opened last. */
interface Moments {
  /**
   * Set anew by every click, so it holds the last click before the page appeared.
   */
  clicked: number
  /**
   * Zero means that it has not happened yet, here and in `nodeShown`.
   */
  textShown: number
  nodeShown: number
  /**
   * One entry for each module that reported itself ready, in order of arrival.
   */
  ready: number[]
}

/**
 * Exists only in the page, where `recordMoments` puts it on `window`. Code here can reach it
 * solely from functions that the driver runs there.
 */
declare const moments: Moments

export async function moduleSpeed(): Promise<Measurement[]> {
  const [html, react] = [htmlModule('html', SAMPLE_HTML_MODULE), reactModule('react', SAMPLE_REACT_MODULE)]
  // `Ten` is the pair of modules five times over. The length of each list is also the number of
  // ready messages to wait for, which is 0 for `Plain`.
  const pages = { Plain: [], Html: [html], React: [react], Ten: Array(5).fill([html, react]).flat() }
  const wiki = await startWithWiki({ files: summaryFiles(pages) })
  const { page } = wiki.app
  await page.evaluate(recordMoments)

  const runs: Record<keyof typeof pages, Moments[]> = { Plain: [], Html: [], React: [], Ten: [] }
  for (let run = 0; run < RUNS; run++) {
    for (const title of ['Plain', 'Html', 'React', 'Ten'] as const) {
      await wiki.open(title)
      await page.getByText(`Before ${title}`).waitFor()
      await page.waitForFunction(
        (count) => moments.textShown > 0 && moments.ready.length === count,
        pages[title].length,
      )
      // The driver returns a serialised copy, so the reset at the next click does not touch the
      // stored runs.
      runs[title].push(await page.evaluate(() => moments))
    }
  }
  // Has to follow the loop, which ends on `Ten`, the page that is typed into.
  const keys = await typingTimes(page)
  await wiki.app.stop()

  // Counts until the last module is ready: a node at 100 with ready times of 130 and 180 gives 80.
  // It needs at least one entry, as the maximum of none is -Infinity.
  const untilReady = ({ nodeShown, ready }: Moments) => Math.max(...ready) - nodeShown
  const untilText = ({ clicked, textShown }: Moments) => textShown - clicked
  // The first start of a React module is kept apart so that it does not blur the median of the
  // four later ones.
  const [firstReact, ...laterReact] = runs.React.map(untilReady)
  return [
    { name: 'an HTML module, from its node to ready', milliseconds: median(runs.Html.map(untilReady)), limit: 250 },
    { name: 'a React module, the first time', milliseconds: firstReact, limit: 1000 },
    { name: '  after that', milliseconds: median(laterReact), limit: 500 },
    { name: 'a page without modules: text shown', milliseconds: median(runs.Plain.map(untilText)) },
    { name: 'a page with ten modules: text shown', milliseconds: median(runs.Ten.map(untilText)) },
    { name: '  all ten ready', milliseconds: median(runs.Ten.map(untilReady)) },
    { name: '  a key', milliseconds: median(keys), limit: 16 },
  ]
}

function recordMoments(): void {
  const reset = () =>
    Object.assign(window, { moments: { clicked: performance.now(), textShown: 0, nodeShown: 0, ready: [] } })
  reset()
  // In the capture phase the time is taken before the page's own handlers start their work, and
  // even if one of them stops the event.
  window.addEventListener('click', reset, { capture: true })
  window.addEventListener('message', ({ data }) => data?.type === 'ready' && moments.ready.push(performance.now()))
  new MutationObserver(() => {
    // `||=` keeps the first time, although the observer is called again with later changes.
    if (document.querySelector('.node-interactiveModule')) moments.nodeShown ||= performance.now()
    if (!document.querySelector('.page-text p')) return
    // A click may replace `moments` before the timeout runs. The late time then goes to the old
    // object and not to the newly opened page.
    const current = moments
    requestAnimationFrame(() =>
      setTimeout(() => {
        current.textShown ||= performance.now()
      }),
    )
  }).observe(document.body, { subtree: true, childList: true })
}

/** Returns the time of the page's own work for each key, its layout included. */
async function typingTimes(page: Page): Promise<number[]> {
  await page.getByText('Before Ten').click()
  return page.evaluate(async (count) => {
    const times: number[] = []
    for (let key = 0; key < count; key++) {
      await new Promise((resolve) => setTimeout(resolve, 50))
      const start = performance.now()
      document.execCommand('insertText', false, 'a')
      await new Promise((resolve) => setTimeout(resolve))
      // Asking for a box forces any pending layout to be done now, inside the measured time.
      document.body.getBoundingClientRect()
      times.push(performance.now() - start)
    }
    return times
  }, KEYS)
}
