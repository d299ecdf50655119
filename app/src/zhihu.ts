// Reads an answer on Zhihu in a real browser window, since the site shows it only there. The page's reports go to the
// interface as they arrive. The cookies are kept, so the user has to log in only once.

import { join } from 'node:path'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { type CaptureWindow, openCapture } from '@quillmere/shell/capture.ts'
import { flag, optional, text } from './arguments.ts'
import { registerCommand } from './commands/registry.ts'
import { emit } from './ipc.ts'
import { tr } from './language.ts'
import { profileDir } from './profileDir.ts'
import { TAKE_REPORTS, zhihuFetchScript } from './zhihuCapture.ts'

const SAFARI_UA =
  'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.4 Safari/605.1.15'
const INTERVAL_MS = 500
const LIFETIME_MS = 100_000

/** Two windows cannot share the cookies, so each opens only when the one before has closed. */
const inOrder = serialQueue()
let current: CaptureWindow | null = null

registerCommand('zhihu_fetch_run', { answerUrl: text, visible: optional(flag) }, ({ answerUrl, visible = false }) => {
  const url = parseAddress(answerUrl)
  return inOrder(async () => {
    await current?.close()
    current = await openCapture({
      url,
      visible,
      width: 1100,
      height: 800,
      userAgent: SAFARI_UA,
      profileDir: join(profileDir(), 'zhihu'),
      script: zhihuFetchScript(answerUrl, INTERVAL_MS),
    })
    forwardReports(current)
  })
})

registerCommand('zhihu_fetch_close', {}, () => inOrder(() => current?.close()))

function parseAddress(answerUrl: string): string {
  const invalid = tr('URL 无效', 'Invalid URL')
  let url: URL
  try {
    url = new URL(answerUrl)
  } catch (error) {
    throw new Error(`${invalid}: ${(error as Error).message}`)
  }
  if (!/^https?:$/.test(url.protocol)) throw new Error(invalid)
  return url.href
}

function forwardReports(window: CaptureWindow): void {
  const poll = setInterval(async () => {
    const reports = await window.evaluate(TAKE_REPORTS).catch(() => null) // this fails between two pages
    for (const report of Array.isArray(reports) ? reports : []) emit('zhihu-fetch-progress', String(report))
  }, INTERVAL_MS)
  const end = setTimeout(() => window.close(), LIFETIME_MS)
  void window.closed.then(() => {
    clearInterval(poll)
    clearTimeout(end)
  })
}
