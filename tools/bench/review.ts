// How long a key, a save and keeping a change take while a page has 50 changes of the assistant to review.

import { changedPages } from '../../test/reviewedPages.ts'
import { startWithWiki } from '../../test/wikiWindow.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'
import { BROWSER_KEY_LIMIT_MS, workTimer } from './typing.ts'

/**
 * Has to divide both block counts evenly, since the step between changed blocks is `count /
 * CHANGES`: 4 for 200 blocks and 40 for 2,000.
 */
const CHANGES = 50
const KEYS = 'the lake turns over twice a year'

export async function reviewSpeed(): Promise<Measurement[]> {
  // The second measurement starts only after the first has stopped its application, so the two
  // never compete for the processor.
  return [...(await measureOn(200)), ...(await measureOn(2000))]
}

async function measureOn(count: number): Promise<Measurement[]> {
  const blocks = Array.from({ length: count }, (_, n) => `Block ${n}: ${KEYS}, ${KEYS}, ${KEYS}.`)
  // Of 200 blocks, 0, 4, 8 and so on up to 196 change, which makes 50. `replace` with a string
  // changes the first match only, so one word differs in each of them.
  const changed = blocks.map((block, n) => (n % (count / CHANGES) === 0 ? block.replace('twice', 'once') : block))
  const wiki = await startWithWiki(changedPages({ '输出/Long.md': [blocks.join('\n\n'), changed.join('\n\n')] }))
  const { page } = wiki.app
  await page.setViewportSize({ width: 1800, height: 900 })
  await wiki.open('Long')
  await page
    .locator('[data-review-card]')
    .nth(CHANGES - 1)
    .waitFor()
  // Block 1 is unchanged at both sizes, so the keys go into a paragraph without a change of its
  // own.
  await page.getByText('Block 1:').click()
  const timeOf = await workTimer(page)

  async function timeOfKey(): Promise<number> {
    const times: number[] = []
    for (const key of KEYS) times.push(await timeOf(() => page.keyboard.press(key)))
    return median(times)
  }

  const key = await timeOfKey()
  // The timer counts the thread's work, not its waiting. Polling every 200 ms instead of on each
  // frame keeps the check itself from adding much to the result.
  const save = await timeOf(() =>
    page.waitForFunction(() => document.querySelector('[data-save-state=saved]'), null, { polling: 200 }),
  )
  const keeps: number[] = []
  for (let run = 0; run < 5; run++) {
    keeps.push(
      await timeOf(() =>
        page.evaluate(() => document.querySelector<HTMLElement>('[data-review-card] button')?.click()),
      ),
    )
  }
  await page.getByRole('button', { name: 'Hide notes' }).click()
  const plainKey = await timeOfKey()
  await wiki.app.stop()

  return [
    {
      name: `a key under a review of 50 changes, in ${count} blocks`,
      milliseconds: key,
      limit: count > 200 ? BROWSER_KEY_LIMIT_MS : 16,
    },
    { name: '  with the notes hidden', milliseconds: plainKey },
    { name: '  the save that follows', milliseconds: save },
    { name: '  keeping a change', milliseconds: median(keeps) },
  ]
}
