// How long the user waits for the stream of items, for its search, and for an item. Part of the feeds' benchmark.

import type { Page } from 'playwright-core'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'

const RUNS = 9
const ROW = 'li[data-item-id]'

export async function streamSpeed(page: Page): Promise<Measurement[]> {
  const entry = (name: string) => page.getByRole('button', { name }).first()
  // Opens the stream once before anything is timed, so that the cost of the very first showing
  // stays out of the median.
  await entry('All items').click()
  await page.locator(ROW).first().waitFor()

  const shown: number[] = []
  for (let run = 0; run < RUNS; run++) {
    await entry('Overview').click()
    // The old rows must be gone first. Otherwise `clickUntilPainted` would find one of them at
    // once and report a time that is too short.
    await page.locator(ROW).first().waitFor({ state: 'detached' })
    shown.push(await entry('All items').evaluate(clickUntilPainted, ROW))
  }

  const search = page.getByRole('searchbox')
  // The handle keeps the list inside the page, where the listener goes on adding to it.
  // `jsonValue` below copies out what has been collected by then.
  const typed = await search.evaluateHandle(timeInputs)
  for (const text of ['legibility', 'Feed 12', '活字']) {
    await search.pressSequentially(text, { delay: 60 })
    await search.clear()
  }
  const letters = await typed.jsonValue()

  const opened: number[] = []
  for (let run = 0; run < RUNS; run++) {
    // Each run opens a different row, so no run repeats an item that an earlier one has opened.
    const title = page.locator(ROW).nth(run).getByRole('button').first()
    opened.push(await title.evaluate(clickUntilPainted, '.article-text p'))
    await page.keyboard.press('Escape')
    // An article still on the page would satisfy the selector of the next run before its own item
    // is shown.
    await page.getByRole('article').waitFor({ state: 'detached' })
  }
  return [
    { name: '130,000 items: the stream shown', milliseconds: median(shown), limit: 300 },
    { name: '130,000 items: searched by one more letter', milliseconds: median(letters), limit: 50 },
    { name: '  the slowest letter', milliseconds: Math.max(...letters) },
    { name: '130,000 items: an item opened', milliseconds: median(opened), limit: 100 },
  ]
}

/**
 * Runs in the page, so the time contains no round trip to the test driver. It must not use
 * anything from this module, because only its source text is sent.
 */
async function clickUntilPainted(button: HTMLElement, awaited: string): Promise<number> {
  const start = performance.now()
  button.click()
  // The check comes after a frame callback and before that frame is painted. The timeout that
  // follows lets the painting finish before the clock is read.
  do await new Promise(requestAnimationFrame)
  while (!document.querySelector(awaited))
  await new Promise((resolve) => setTimeout(resolve))
  return performance.now() - start
}

/** Returns a list to which each typed letter adds the time until its result is painted. */
function timeInputs(field: HTMLElement): number[] {
  const times: number[] = []
  field.addEventListener('input', ({ timeStamp }) =>
    requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp))),
  )
  return times
}
