// A real browser reads pages from a server on loopback, which are built like those of the real site.

import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { CaptureProgress } from '@quillmere/core/bridge/zhihu.ts'
import { openCapture } from '@quillmere/shell/capture.ts'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { runCommand } from './commands/registry.ts'
import { setUiLanguage } from './language.ts'
import { openTestWindow } from './testing/testWindow.ts'
import './zhihu.ts'
import { TAKE_REPORTS, zhihuFetchScript } from './zhihuCapture.ts'

/**
 * A picture that has not loaded yet: a copy in a "noscript", then a placeholder whose real address
 * is in data-actualsrc. The capture should reduce this to one image with the real address.
 */
const picture = (address: string) =>
  `<figure><noscript><img src="${address}"></noscript><img src="data:image/svg+xml;utf8,&lt;svg&gt;" data-actualsrc="${address}"></figure>`

const answer = (name: string, content: string) => ({
  question: { title: '湖水为什么变绿？' },
  author: { name },
  voteupCount: 42,
  content,
})
/**
 * Answer 11 comes first, and the capture falls back to the first answer when the address names
 * none that it knows. Getting 乙 therefore proves that the 22 in the path was used.
 */
const data = {
  initialState: {
    entities: {
      answers: {
        11: answer('甲', '<p>另一个回答</p>'),
        22: answer('乙', `<p>磷。</p>${picture('https://pic/1.jpg')}`),
      },
    },
  },
}

/**
 * In the embedded data each "<" is written as an escape, so no tag in an answer can end the script
 * element early, and JSON.parse restores it. In the drawn answer a blank block comes first, which
 * the search has to skip. The last four pages hold no answer, and the final one shows no known
 * obstacle either.
 */
const PAGES: Record<string, string> = {
  '/question/1/answer/22': `<div class="QuestionHeader-title">湖水</div>
    <script id="js-initialData" type="text/json">${JSON.stringify(data).replaceAll('<', '\\u003c')}</script>`,
  // A script draws this answer after a delay, and the page has no embedded data.
  '/question/1/answer/33': `<meta property="og:title" content="湖水为什么变绿？ - 知乎"><div id="root"></div><script>
    setTimeout(() => { document.getElementById('root').innerHTML = ${JSON.stringify(
      `<div class="RichContent-inner"> </div>
       <div class="AnswerCard"><a class="AuthorInfo-name"><b>丙</b></a><div class="RichContent-inner"><p>还有氮。</p></div></div>`,
    )} }, 50)</script>`,
  '/login': '<title>知乎</title><div class="signFlowModal">登录知乎，您可以享受以下权益</div>',
  '/risk': '<title>安全中心</title><p>系统监测到您的网络环境存在异常，请点击下方验证按钮进行验证</p>',
  '/challenge': '<meta id="zh-zse-ck" content="003_b2"><script src="/zse-ck.js"></script>',
  '/deleted': '<title>你似乎来到了没有知识存在的荒原</title>',
}

let site: Server
let home: string
let address: string

beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), 'quillmere-zhihu-'))
  for (const name of ['HOME', 'XDG_CONFIG_HOME', 'APPDATA']) vi.stubEnv(name, home)
  site = createServer((request, response) => {
    const page = PAGES[request.url ?? '']
    response.writeHead(page ? 200 : 404, { 'Content-Type': 'text/html; charset=utf-8' }).end(page)
  }).listen(0, '127.0.0.1')
  // The system chooses the port, so the address is known only once the server listens.
  await new Promise((resolve) => site.once('listening', resolve))
  address = `http://127.0.0.1:${(site.address() as AddressInfo).port}`
})
afterEach(() => setUiLanguage('zh'))
afterAll(async () => {
  // The window has to be closed before its folder is removed. The retries allow for files that
  // stay in use a moment longer.
  await runCommand('zhihu_fetch_close')
  vi.unstubAllEnvs()
  site.close()
  rmSync(home, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 })
})

/**
 * Reverses the encoding that the script in the page applies to each report.
 */
const decode = (report: string): CaptureProgress => JSON.parse(decodeURIComponent(report))

test('the answer at the address arrives as events, and a new capture ends the one before', async () => {
  const window = openTestWindow()
  const reports = () => window.received('zhihu-fetch-progress').map(decode)
  const abandoned = `${address}/deleted`
  const answerUrl = `${address}/question/1/answer/22`
  // Both commands are sent at once. The queue opens the second window only after closing the
  // first, and the second command resolves once its own window is open.
  await Promise.all([abandoned, answerUrl].map((url) => runCommand('zhihu_fetch_run', { answerUrl: url })))
  await vi.waitFor(() => expect(reports().at(-1)?.stage).toBe('content'), 20_000)
  const common = { answerUrl, t: expect.any(Number) }
  // The abandoned page may or may not have reported before it closed, so its reports are left out.
  // No "waiting" report is expected, since the first would come at the sixth attempt, about 3
  // seconds in. The count is 2 for "磷。", because pictures add no text.
  expect(reports().filter((report) => report.answerUrl !== abandoned)).toEqual([
    { ...common, stage: 'init', hostname: '127.0.0.1' },
    {
      ...common,
      stage: 'content',
      source: 'initialData',
      title: '湖水为什么变绿？',
      author: '乙',
      voteup: 42,
      charCount: 2,
      contentHtml: '<p>磷。</p><figure><img src="https://pic/1.jpg"></figure>',
    },
  ])
  window.close()
}, 60_000)

// The first address parses but has the wrong protocol, which gives the bare message. The second
// cannot be parsed without a base, so the parser's reason follows the colon.
test('an invalid address is refused before a window opens', async () => {
  const run = (answerUrl: string) => runCommand('zhihu_fetch_run', { answerUrl })
  await expect(run('ftp://www.zhihu.com/question/1/answer/2')).rejects.toThrow(/^URL 无效$/)
  setUiLanguage('en')
  await expect(run('question/1')).rejects.toThrow(/^Invalid URL: ./)
})

test('an answer that a script draws is found, and for a page without one the obstacle is named', async () => {
  const { origin } = new URL(address)
  // Opened directly, not through the command, to set an interval of 10 ms. The search gives up at
  // attempt 61, so a timeout takes about 0.6 seconds here, where the command's 500 ms would need
  // about 30. The profile folder is separate because two windows cannot share one.
  const capture = await openCapture({
    url: `${origin}/question/1/answer/33`,
    profileDir: join(home, 'other'),
    userAgent: 'Reader/1',
    width: 1100,
    height: 800,
    visible: false,
    script: zhihuFetchScript('', 10),
  })
  // Taking the reports removes them from the page, so they are gathered across attempts. A read
  // that fails while the page changes is simply tried again.
  const lastReport = async (...stages: string[]) => {
    const found: CaptureProgress[] = []
    await vi.waitFor(async () => {
      found.push(...((await capture.evaluate(TAKE_REPORTS)) as string[]).map(decode))
      expect(stages).toContain(found.at(-1)?.stage)
    }, 10_000)
    return found.at(-1)
  }
  // With no embedded data, the answer comes from the drawn page, and the title from its metadata
  // because no question header exists.
  expect(await lastReport('content')).toMatchObject({
    source: 'dom',
    title: '湖水为什么变绿？ - 知乎',
    author: '丙',
    charCount: 4,
    contentHtml: '<p>还有氮。</p>',
  })
  for (const [page, wall] of [
    ['login', 'login-wall'],
    ['risk', 'risk-wall'],
    ['challenge', 'zse-ck-challenge'],
    ['deleted', null],
  ]) {
    // A finished search reports nothing more, so a read that still reaches the old page cannot
    // pass for the new one's timeout.
    await capture.evaluate(`location.href = '/${page}'`)
    // The page's name is compared too, so that a failure shows which page it was.
    expect([page, await lastReport('timeout')]).toEqual([page, expect.objectContaining({ stage: 'timeout', wall })])
  }
  await capture.close()
}, 60_000)
