// Types in the real window and times each key. `timeKeys` and `bridgeFallsQuiet` run in the page.

import type { Page } from 'playwright-core'

declare global {
  interface Window {
    /** The time from each key to the end of the frame that shows it, without the wait for that frame. */
    keyTimes: number[]
  }
}

/** In a page of 2,000 blocks the browser's own layout takes about 34 ms for a key, with any editor. */
export const BROWSER_KEY_LIMIT_MS = 40

export async function type(page: Page, bursts: string[]): Promise<number[]> {
  await page.evaluate(() => window.keyTimes.splice(0))
  for (const burst of bursts) {
    await page.keyboard.type(burst, { delay: 90 })
    await page.waitForTimeout(900)
  }
  return page.evaluate(() => window.keyTimes)
}

/** Waits until the page has sent nothing for 3 s: a new folder is first indexed, which is measured elsewhere. */
export function bridgeFallsQuiet(): Promise<void> {
  return new Promise((resolve) => {
    const { send } = WebSocket.prototype
    let timer = setTimeout(resolve, 3000)
    WebSocket.prototype.send = function (data) {
      clearTimeout(timer)
      timer = setTimeout(resolve, 3000)
      send.call(this, data)
    }
  })
}

export function timeKeys(): void {
  window.keyTimes = []
  let pressedAt = 0
  addEventListener(
    'keydown',
    () => {
      pressedAt = performance.now()
    },
    true,
  )
  addEventListener(
    'input',
    () => {
      const start = pressedAt
      let handledAt = Number.POSITIVE_INFINITY
      const channel = new MessageChannel()
      channel.port1.onmessage = () => {
        handledAt = performance.now()
      }
      channel.port2.postMessage(null)
      requestAnimationFrame(() => {
        const waited = Math.max(0, performance.now() - handledAt)
        setTimeout(() => window.keyTimes.push(performance.now() - start - waited))
      })
    },
    true,
  )
}

/** Times the work of the page's thread until the next frame is painted, without what it spends waiting. */
export async function workTimer(page: Page): Promise<(act: () => Promise<unknown>) => Promise<number>> {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  async function workedMs(): Promise<number> {
    const { metrics } = await session.send('Performance.getMetrics')
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000
  }
  return async (act) => {
    const before = await workedMs()
    await act()
    await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))))
    return (await workedMs()) - before
  }
}
