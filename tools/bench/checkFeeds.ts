// How long an assistant waits for `check_feeds` with 200 feeds and 50,000 items of 8 KB, from its call to the answer.

import { connectTools } from '../../test/toolCalls.ts'
import { startWithFeeds } from './feeds.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'

const RUNS = 5

export async function checkFeedsSpeed(): Promise<Measurement[]> {
  const app = await startWithFeeds('http://127.0.0.1:9', 50_000, 8)
  try {
    const callTool = await connectTools(app)
    const { items } = await callTool('check_feeds', { action: 'list', offset: 0 })
    // While the test driver is attached, the browser sends it a copy of every message of the bridge.
    await app.browser.close()

    async function measure(name: string, limit: number, argsOfRun: (run: number) => object): Promise<Measurement> {
      const times: number[] = []
      for (let run = 0; run < RUNS; run++) {
        const start = performance.now()
        await callTool('check_feeds', { action: 'list', ...argsOfRun(run) })
        times.push(performance.now() - start)
      }
      return { name: `check_feeds, 50,000 items: ${name}`, milliseconds: median(times), limit }
    }

    return [
      await measure('the overview', 500, () => ({})),
      await measure('a month listed', 300, () => ({ period: 'month' })),
      await measure('a category listed', 300, () => ({ category: 'Folder 3', status: 'all' })),
      await measure('a rare status listed', 300, () => ({ status: 'saved' })),
      await measure('a search that finds many', 300, () => ({ query: 'tide tables' })),
      await measure('a search that finds nothing', 300, () => ({ query: 'glacier' })),
      await measure('an item read and marked', 50, (run) => ({ action: 'read', item: items[run].item })),
    ]
  } finally {
    await app.reattach()
    await app.stop()
  }
}
