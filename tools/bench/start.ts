// From the start of the process to the first text on the screen, beside the same browser with an empty page.

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findBrowser, startBrowser } from '@quillmere/shell/browser.ts'
import { startApplication } from '../../test/application.ts'
import type { Measurement } from '../bench.ts'
import { median } from './median.ts'

const RUNS = 7
/** When the page showed its first text, on the machine's clock. */
const PAINTED = `new Promise((resolve) => new PerformanceObserver((list) => {
  for (const entry of list.getEntriesByName('first-contentful-paint')) resolve(performance.timeOrigin + entry.startTime)
}).observe({ type: 'paint', buffered: true }))`

export async function startSpeed(): Promise<Measurement[]> {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-bench-'))
  const application: number[] = []
  const emptyWindow: number[] = []
  for (let run = 0; run <= RUNS; run++) {
    application.push(await startedApplication(join(home, 'application')))
    emptyWindow.push(await startedBrowser(join(home, 'browser')))
  }
  rmSync(home, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 })
  // The first run of each makes its profile and warms the disk.
  return [
    { name: 'start to painted window', milliseconds: median(application.slice(1)), limit: 1000 },
    { name: '  the browser alone, with one word on the page', milliseconds: median(emptyWindow.slice(1)) },
  ]
}

async function startedApplication(home: string): Promise<number> {
  const start = Date.now()
  const app = await startApplication({ home })
  await app.page.waitForFunction(() => performance.getEntriesByName('first-contentful-paint').length > 0)
  const painted = (await app.page.evaluate(PAINTED)) as number
  await app.close()
  return painted - start
}

async function startedBrowser(profileDir: string): Promise<number> {
  const start = Date.now()
  const url = 'data:text/html,Quillmere'
  const browser = startBrowser({ executable: findBrowser() ?? '', profileDir, url, width: 1280, height: 900 })
  const { targetInfos } = await browser.tools.send('Target.getTargets')
  const { targetId } = targetInfos.find(({ type }: { type: string }) => type === 'page')
  const { sessionId } = await browser.tools.send('Target.attachToTarget', { targetId, flatten: true })
  const { result } = await browser.tools.send(
    'Runtime.evaluate',
    { expression: PAINTED, awaitPromise: true, returnByValue: true },
    sessionId,
  )
  await browser.close()
  return result.value - start
}
