// Posts and answers, from pages and services that answer as the real ones do.

import type { Events } from '@quillmere/core/bridge/events.ts'
import type { CaptureProgress } from '@quillmere/core/bridge/zhihu.ts'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '../../../i18n/index.ts'
import { browserPlatform } from '../../../platform/browser.ts'
import { setPlatform } from '../../../platform/index.ts'
import { pickParser } from '../importBook.ts'
import type { ImportInput } from '../source.ts'
import { openTestSite, type TestSite } from '../testing/testSite.ts'
import { draftBlocksToHtml } from './xPostParser.ts'
import { ZHIHU_FETCH_TIMEOUT_MS } from './zhihuParser.ts'

const POST = 'https://x.com/ada_reed/status/22'
const ANSWER = 'https://www.zhihu.com/question/1/answer/22'

let site: TestSite
const commands: string[] = []
/**
 * The handlers that the stubbed platform holds at the moment. Its size tells a test when a parser
 * has begun to listen, and whether it has stopped.
 */
const listeners = new Set<(event: { payload: Events['zhihu-fetch-progress'] }) => void>()

beforeAll(async () => {
  await i18n.changeLanguage('en')
  site = await openTestSite()
  vi.stubGlobal('velto', { services: site.services('fxtwitter') })
  setPlatform({
    ...browserPlatform,
    // Each command is kept as one string, its name followed by the values of its arguments, so
    // that a test can compare the whole sequence.
    async invoke(command, args) {
      commands.push([command, ...Object.values(args ?? {})].join(' '))
      return null as never
    },
    async listen(_name, handler) {
      listeners.add(handler as never)
      return () => void listeners.delete(handler as never)
    },
  })
})
afterAll(() => {
  site.close()
  vi.unstubAllGlobals()
})
// With no answers set, the test site replies with 404. The listeners are not cleared here: a
// parser must remove its own when it ends.
beforeEach(() => {
  commands.length = 0
  site.answers = {}
})

/**
 * The parser is picked from the input, as for a real import, so these tests also cover which
 * parser takes which address.
 */
const read = (input: ImportInput) => pickParser(input).quickParse(input)
const readLink = (path: string) => read({ type: 'path', path })
const readCaptured = (url: string, html: string) =>
  read({ type: 'extension', path: url, extensionPayload: { url, title: 'Ada on X', html } })

/** Returns a post as the site draws it. */
const tweet = (handle: string, id: number, text: string, rest = '') => `
  <article data-testid="tweet"><a href="/explore">Trending</a><a href="/${handle}"><img src="https://pbs.twimg.com/profile/a.jpg"></a>
  <a href="/${handle}"><span>${handle === 'ada_reed' ? 'Ada Reed' : 'Somebody'}</span></a><a href="/${handle}">@${handle}</a>
  <a href="/${handle}/status/${id}"><time>1h</time></a><div data-testid="tweetText">${text}</div>${rest}<button>Reply</button></article>`

// The address asks for post 22, so the one before it is dropped. Post 23 has the same author and
// is joined on; post 24 has another and ends the thread, which is why 25 is left out although Ada
// wrote it. Each post starts with a link to "/explore", which must not be taken for its author's
// account, and holds a portrait, which must not appear among the photos.
test('a captured thread is the post with what its author added, and nothing of the page around it', async () => {
  const photo = '<img src="https://pbs.twimg.com/media/P?format=jpg&amp;name=small">'
  const page = `<nav>Home</nav>${tweet('eve', 21, 'Before')}${tweet('ada_reed', 22, 'On &lt;b&gt; light <img alt="💡" src="e.svg"><br>It bends.', photo)}
    ${tweet('ada_reed', 23, 'And more.')}${tweet('eve', 24, 'Buy now')}${tweet('ada_reed', 25, 'Thanks')}`
  expect(await readCaptured(POST, page)).toEqual({
    title: 'Ada Reed: On <b> light 💡',
    author: 'Ada Reed (@ada_reed)',
    language: 'zh',
    format: 'article',
    coverData: null,
    toc: [],
    rawText: `<p>On &lt;b&gt; light 💡</p><p>It bends.</p><figure><img src="https://pbs.twimg.com/media/P?format=jpg&amp;name=large" alt="" referrerpolicy="no-referrer"></figure><hr><p>And more.</p>`,
  })
})

const answerOf = (answer: object): [number, string, string] => [
  200,
  'application/json; charset=utf-8',
  JSON.stringify(answer),
]
const author = { name: 'Ada Reed', screen_name: 'ada_reed' }

test('a link gives the post that the service knows', async () => {
  site.answers['/photo'] = [200, 'image/png', 'png']
  const photos = [{ url: `${site.origin}/photo` }]
  site.answers['/ada_reed/status/22'] = answerOf({
    code: 200,
    tweet: { text: ' On light\n\nIt <bends>.', lang: 'en', author, media: { photos } },
  })
  // The query and the fragment of the link must not reach the service, whose answer is stored
  // under the bare path. The first photo becomes the cover as well as a figure in the text.
  expect(await readLink(`${POST}?s=20#m`)).toMatchObject({
    title: 'Ada Reed: On light',
    author: 'Ada Reed (@ada_reed)',
    language: 'en',
    coverData: `data:image/png;base64,${btoa('png')}`,
    rawText: `<p>On light</p><p>It &lt;bends&gt;.</p><figure><img src="${site.origin}/photo" alt="" referrerpolicy="no-referrer"></figure>`,
  })
})

// The blank item between "one" and "two" must not split their list, and the blank ordered item
// must leave no empty list behind. The atomic block adds nothing, and the line break in the code
// survives.
test('an article of the site keeps its structure and every word', async () => {
  const blocks = [
    ['header-two', 'Generics'],
    ['unstyled', 'A List<T> & more'],
    ['atomic', ' '],
    ['unordered-list-item', 'one'],
    ['unordered-list-item', ' '],
    ['unordered-list-item', 'two'],
    ['ordered-list-item', ' '],
    ['code-block', 'if (a < b)\n  return'],
  ].map(([type, text]) => ({ type, text }) as { type: string; text: string })
  expect(draftBlocksToHtml(blocks)).toBe(
    '<h2>Generics</h2><p>A List&lt;T&gt; &amp; more</p><ul><li>one</li><li>two</li></ul>' +
      '<pre><code>if (a &lt; b)\n  return</code></pre>',
  )
  const article = { title: 'On types', content: { blocks } }
  site.answers['/ada_reed/status/22'] = answerOf({ code: 200, tweet: { author, article } })
  expect(await readLink(POST)).toMatchObject({ title: 'On types', rawText: draftBlocksToHtml(blocks) })
})

// First the service has no answer, so the captured page is kept with its own title. Once it knows
// the post, the same page gives the service's text instead.
test('the service is asked for a post that its captured page does not show; the page is kept when it knows nothing', async () => {
  const page = '<main><p>Something went wrong.</p></main>'
  expect(await readCaptured(POST, page)).toMatchObject({ title: 'Ada on X', rawText: page })
  site.answers['/ada_reed/status/22'] = answerOf({ code: 200, tweet: { text: 'Light', author } })
  expect(await readCaptured(POST, page)).toMatchObject({ title: 'Ada Reed: Light', rawText: '<p>Light</p>' })
})

test('a post that cannot be fetched fails with the reason', async () => {
  // The two failures differ: here the HTTP request itself is refused, while below the request
  // succeeds and the refusal stands in the code of the JSON body.
  await expect(readLink(POST)).rejects.toThrow("HTTP 404: Couldn't fetch the post data")
  site.answers['/ada_reed/status/22'] = answerOf({ code: 401, message: 'PRIVATE_TWEET' })
  await expect(readLink(POST)).rejects.toThrow('fxtwitter: PRIVATE_TWEET')
})

/** Sends a report of the hidden page, as the main process passes it on. */
function report(progress: object, answerUrl = ANSWER): void {
  // The payload is JSON in URI encoding, so a bare "%" is one that cannot be decoded.
  const payload = encodeURIComponent(JSON.stringify({ answerUrl, t: 1, ...progress } as CaptureProgress))
  for (const listener of listeners) listener({ payload })
}
const content = (contentHtml: string, title = '') => ({ stage: 'content', title, author: '乙', contentHtml })

// Both links are requested at once, yet only one listener appears, because the second capture has
// not begun. Four reports must leave the first one pending: a malformed payload, content for the
// other answer, a notice of waiting, and content that is empty. Only the fifth settles it.
test('each answer is taken from its own page only, and each capture waits for the one before', async () => {
  const other = ANSWER.replace('22', '33')
  const answers = [readLink(ANSWER), readLink(other)]
  await vi.waitFor(() => expect(listeners.size).toBe(1))
  for (const listener of listeners) listener({ payload: '%' })
  report(content('<p>不是这个</p>'), other)
  report({ stage: 'waiting', try: 6, wall: 'login-wall' })
  report(content(''))
  report(content('<p onclick="alert(1)">磷。</p>', '湖水为什么变绿？'))
  expect(await answers[0]).toMatchObject({ title: '湖水为什么变绿？', author: '乙', rawText: '<p>磷。</p>' })
  // The second capture starts listening only after the first has ended, so its report must not be
  // sent earlier. It carries no title, and the result falls back to a general one.
  await vi.waitFor(() => expect(listeners.size).toBe(1))
  report(content('<p>氮。</p>'), other)
  expect(await answers[1]).toMatchObject({ title: '知乎回答', rawText: '<p>氮。</p>' })
  // The first page is closed before the second is opened; this order shows that the captures do
  // not overlap.
  expect(commands).toEqual([
    `zhihu_fetch_run ${ANSWER} false`,
    'zhihu_fetch_close',
    `zhihu_fetch_run ${other} false`,
    'zhihu_fetch_close',
  ])
  expect(listeners.size).toBe(0)
})

test.each([
  ['login-wall', 'ZHIHU_LOGIN_REQUIRED'],
  ['risk-wall', 'ZHIHU_RISK_WALL'],
  ['zse-ck-challenge', 'ZHIHU_CHALLENGE_FAILED'],
  [null, 'ZHIHU_TIMEOUT'],
])('a page behind %s fails with %s', async (wall, code) => {
  // The expectation is attached before the report is sent, so that the rejection finds a handler.
  // It is awaited only at the end, since the answer cannot fail until the report arrives.
  const answer = expect(readLink(ANSWER)).rejects.toThrow(code)
  await vi.waitFor(() => expect(listeners.size).toBe(1))
  report({ stage: 'timeout', wall, title: '' })
  await answer
})

// No report is sent here, so only the parser's own time limit can end the wait. The clock is faked
// to reach it at once, and the asynchronous advance lets pending promises run between timers.
test('a page that never reports is given up', async () => {
  vi.useFakeTimers()
  const answer = expect(readLink(ANSWER)).rejects.toThrow('ZHIHU_TIMEOUT')
  await vi.advanceTimersByTimeAsync(ZHIHU_FETCH_TIMEOUT_MS)
  await answer
  vi.useRealTimers()
  // The hidden page must be closed after a timeout, too.
  expect(commands.at(-1)).toBe('zhihu_fetch_close')
})
