// How long a key takes while 50 changes of the assistant wait in the page, and how long keeping one and a save do.

import type { Page } from 'playwright-core'
import { changedPages } from '../../test/reviewedPages.ts'
import { startWithWiki } from '../../test/wikiWindow.ts'
import type { Measurement } from '../bench.ts'
import { median } from './median.ts'

const CHANGES = 50
const KEYS = 'the lake turns over twice a year'

export async function reviewSpeed(): Promise<Measurement[]> {
  const measurements: Measurement[] = []
  for (const count of [200, 2000]) {
    const blocks = Array.from({ length: count }, (_, n) =>
      `Block ${n}: ${'the lake turns over twice a year, '.repeat(3)}`.trim(),
    )
    const changed = blocks.map((block, n) => (n % (count / CHANGES) === 0 ? block.replace('twice', 'once') : block))
    const wiki = await startWithWiki(changedPages({ '输出/Long.md': [blocks.join('\n\n'), changed.join('\n\n')] }))
    const { page } = wiki.app
    await page.setViewportSize({ width: 1400, height: 900 })
    await wiki.open('Long')
    const cards = page.locator('[data-review-card]')
    await cards.nth(CHANGES - 1).waitFor()
    await page.getByText('Block 1:').click()

    const keys: number[] = []
    for (const key of KEYS) keys.push(await timeOf(page, 'keydown', () => page.keyboard.press(key)))
    const pauses = await page.evaluateHandle(() => {
      const durations = [0]
      const observer = new PerformanceObserver((tasks) =>
        durations.push(...tasks.getEntries().map((task) => task.duration)),
      )
      observer.observe({ type: 'longtask' })
      return durations
    })
    await page.locator('[data-save-state="saved"]').waitFor()
    await page.waitForTimeout(500)
    const pause = await pauses.evaluate((durations) => Math.max(...durations))
    const keeps: number[] = []
    for (let run = 0; run < 5; run++) {
      keeps.push(await timeOf(page, 'click', () => cards.first().getByRole('button', { name: 'Keep' }).click()))
    }
    await wiki.app.stop()

    measurements.push(
      { name: `a key under a review of 50 changes, in ${count} blocks`, milliseconds: median(keys), limit: 16 },
      { name: '  the longest pause of its save (0: under 50 ms)', milliseconds: pause },
      { name: '  keeping a change', milliseconds: median(keeps) },
    )
  }
  return measurements
}

/** The page's own work from the event until the next frame is painted, without the wait for that frame. */
async function timeOf(page: Page, type: string, act: () => Promise<void>): Promise<number> {
  const timing = await page.evaluateHandle(
    (type) => ({
      done: new Promise<number>((resolve) => {
        function onEvent(): void {
          const start = performance.now()
          let handled = Number.POSITIVE_INFINITY
          const { port1, port2 } = new MessageChannel()
          port1.onmessage = () => {
            handled = performance.now()
          }
          port2.postMessage(null)
          requestAnimationFrame(() => {
            const waited = Math.max(0, performance.now() - handled)
            setTimeout(() => resolve(performance.now() - start - waited))
          })
        }
        window.addEventListener(type, onEvent, { capture: true, once: true })
      }),
    }),
    type,
  )
  await act()
  return timing.evaluate(({ done }) => done)
}
