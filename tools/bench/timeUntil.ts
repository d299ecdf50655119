// How long the user waits for what a click or a key does.

import type { Page } from 'playwright-core'

/**
 * Returns the time from the press or the key until a frame has been painted in which every selector finds something.
 */
export async function timeUntil(page: Page, act: () => Promise<void>, selectors: string[]): Promise<number> {
  const timing = await page.evaluateHandle(
    (selectors) => ({
      done: new Promise<number>((resolve) => {
        const listening = new AbortController()
        function start({ timeStamp }: Event): void {
          listening.abort()
          requestAnimationFrame(function look() {
            if (!selectors.every((selector) => document.querySelector(selector))) requestAnimationFrame(look)
            else setTimeout(() => resolve(performance.now() - timeStamp))
          })
        }
        for (const type of ['pointerup', 'keydown'])
          addEventListener(type, start, { capture: true, signal: listening.signal })
      }),
    }),
    selectors,
  )
  await act()
  return timing.evaluate(({ done }) => done)
}
