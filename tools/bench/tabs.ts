// How long a switch between tabs takes, with long pages and a book open in them.

import type { Page } from 'playwright-core'
import { lakesFolder, pageOfTopic } from '../../test/topicFolder.ts'
import { startWithWiki } from '../../test/wikiWindow.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'

const RUNS = 9
const LIMIT_MS = 50
const PAGE_BLOCKS = { Short: 200, Long: 2000 }

export async function tabSpeed(): Promise<Measurement[]> {
  const { files, rows } = lakesFolder()
  for (const [title, count] of Object.entries(PAGE_BLOCKS)) {
    const blocks = Array.from(
      { length: count },
      (_, n) => `${title} ${n}: ${'the lake turns over twice a year, '.repeat(3)}`,
    )
    files[`输出/${title}.md`] = pageOfTopic('Lakes', blocks.join('\n\n'))
  }
  const wiki = await startWithWiki({ files, rows })
  const { page } = wiki.app
  await wiki.open('Lakes')
  const titles = ['Short', 'Long', 'Walden'] as const
  for (const title of titles) {
    await page.keyboard.press('Control+1')
    await page.getByRole('region').getByText(title, { exact: true }).click()
    // The click places a caret, which a switch back to the tab has to restore.
    if (title !== 'Walden') await page.getByText(`${title} 3:`).click()
  }
  await page.frameLocator('[data-embedded-reader] iframe').first().getByText('The Ponds').waitFor()

  const times = { Short: [] as number[], Long: [] as number[], Walden: [] as number[] }
  for (let run = 0; run < RUNS; run++) for (const title of titles) times[title].push(await switchTo(page, title))
  await wiki.app.stop()

  return [
    { name: 'a switch to a tab with 200 blocks', milliseconds: median(times.Short), limit: LIMIT_MS },
    { name: '  with 2,000 blocks', milliseconds: median(times.Long), limit: LIMIT_MS },
    { name: '  with a book', milliseconds: median(times.Walden), limit: LIMIT_MS },
  ]
}

/** Returns the time from the press on the tab until the next frame has been painted. */
async function switchTo(page: Page, title: string): Promise<number> {
  const timing = await page.evaluateHandle(() => ({
    done: new Promise<number>((resolve) => {
      const onPress = ({ timeStamp }: Event) =>
        requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - timeStamp)))
      window.addEventListener('pointerdown', onPress, { capture: true, once: true })
    }),
  }))
  await page.locator('[role=tab]', { hasText: title }).click()
  return timing.evaluate(({ done }) => done)
}
