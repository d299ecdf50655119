// How long the application takes from the start of its process to the first text on the screen, beside the same browser
// with an empty page.

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findBrowser, startBrowser } from '@quillmere/shell/browser.ts'
import { takeFirstPage } from '@quillmere/shell/firstPage.ts'
import { openBareWindow } from './bareWindow.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'

const RUNS = 7

/** Runs in the page. Returns when the page showed its first text, by the machine's clock. */
function whenPainted(): Promise<number> {
  return new Promise((resolve) => {
    const observer = new PerformanceObserver((list) => {
      for (const { startTime } of list.getEntriesByName('first-contentful-paint')) {
        resolve(performance.timeOrigin + startTime)
      }
    })
    observer.observe({ type: 'paint', buffered: true })
  })
}

export async function startSpeed(): Promise<Measurement[]> {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-bench-'))
  const { application, browser } = await timeStarts(home)
  rmSync(home, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 })
  return [
    { name: 'start to painted window', milliseconds: application, limit: 1000 },
    { name: '  the browser alone, with one word on the page', milliseconds: browser },
  ]
}

/** Starts the application in this home and the bare browser by turns, and returns the median time of each. */
export async function timeStarts(home: string): Promise<{ application: number; browser: number }> {
  const application: number[] = []
  const emptyWindow: number[] = []
  for (let run = 0; run <= RUNS; run++) {
    application.push(await startedApplication(home))
    emptyWindow.push(await startedBrowser(join(home, 'browser')))
  }
  // The first run of each makes its profile and warms the disk.
  return { application: median(application.slice(1)), browser: median(emptyWindow.slice(1)) }
}

async function startedApplication(home: string): Promise<number> {
  const start = Date.now()
  const app = await openBareWindow({ home, leaveAloneMs: 1500 })
  const painted = await app.evaluate(whenPainted, null)
  await app.close()
  return painted - start
}

async function startedBrowser(profileDir: string): Promise<number> {
  const start = Date.now()
  const url = 'data:text/html,Quillmere'
  const browser = startBrowser({ executable: findBrowser() ?? '', profileDir, url, width: 1280, height: 900 })
  const page = await takeFirstPage(browser.tools)
  const askPainted = () =>
    page.send('Runtime.evaluate', { expression: `(${whenPainted})()`, awaitPromise: true, returnByValue: true })
  // The first try fails when the real document replaces the browser's empty one meanwhile.
  const { result } = await askPainted().catch(askPainted)
  await browser.close()
  return result.value - start
}
