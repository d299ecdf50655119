// Web pages from a stand-in site, with the scripts, late pictures and old encodings of real ones.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { i18n } from '../../../i18n/index.ts'
import { browserPlatform } from '../../../platform/browser.ts'
import { setPlatform } from '../../../platform/index.ts'
import { openTestSite, type TestSite } from '../testing/testSite.ts'
import { articleParser } from './articleParser.ts'

/**
 * Set in beforeAll, so only the bodies of tests can use it, not the tables of test.each. The tests
 * share it and never clear its answers, so each one uses paths of its own.
 */
let site: TestSite

const TEXT = '湖水在春天变绿，在秋天变清，没有人说得出那是为什么，直到有人数了数里面的东西。'.repeat(4)
/**
 * About 500 characters. It ends with a blank, which has to be trimmed where a whole paragraph is
 * compared.
 */
const ENGLISH =
  'The lake turns green in spring and clears in autumn, and nobody could say why until it was measured. '.repeat(5)
/** "春天的湖水" in the encoding of old Chinese pages. */
const SPRING = Uint8Array.from([0xb4, 0xba, 0xcc, 0xec, 0xb5, 0xc4, 0xba, 0xfe, 0xcb, 0xae])

beforeAll(async () => {
  // The failures below are matched by their English wording.
  await i18n.changeLanguage('en')
  site = await openTestSite()
  // Only the address of this one service leads to the test site; the others keep their own. This
  // lets /s/1 below pass for an article of WeChat.
  vi.stubGlobal('velto', { services: site.services('wechat') })
  setPlatform(browserPlatform)
})
afterAll(() => {
  // This also ends connections that are still open, so a request that never got its answer cannot
  // hold the server.
  site.close()
  vi.unstubAllGlobals()
})

const read = (path: string) => articleParser.quickParse({ type: 'path', path: site.origin + path })
/**
 * Strings are written as UTF-8 and byte arrays are taken as they are, so a page can have plain
 * markup around a title in GBK.
 */
const bytes = (...parts: Array<string | Uint8Array>) =>
  Uint8Array.from(parts.flatMap((part) => [...(typeof part === 'string' ? new TextEncoder().encode(part) : part)]))

test('only the article of a web page is kept, with its pictures, links and formulas', async () => {
  // The picture has a placeholder in src and its real address in data-src. One formula comes as
  // KaTeX, which holds it as MathML, as TeX and as visible text; the other is a script of type
  // math/tex.
  site.answers['/notes/lake'] = `<!doctype html><html lang="en-US"><head><title>The lake | Notes</title>
    <meta property="og:title" content="The lake"><meta property="og:image" content="/cover.png">
    <meta name="author" content="Ada Reed"><script>document.write('tracked')</script></head><body>
    <nav><a href="/">Home</a><a href="/about">About</a></nav>
    <article><h1>The lake</h1><p>${ENGLISH}</p><figure><img src="data:image/gif;base64,R0lGOD" data-src="lake.jpg"></figure>
    <p>${ENGLISH}See <a href="../data#year">the data</a>. It grows as <span class="katex"><span class="katex-mathml"><math>
    <semantics><mrow><msup><mi>x</mi><mn>2</mn></msup></mrow><annotation encoding="application/x-tex">x^2 &lt; 1</annotation>
    </semantics></math></span><span class="katex-html" aria-hidden="true">x2</span></span>.</p><p onclick="alert(1)">${ENGLISH}</p>
    <script type="math/tex; mode=display">\\sum x</script><script>alert(1)</script></article><footer>Cookies</footer></body></html>`
  // The body need not be a real picture: the cover is expected to hold these same three bytes in
  // base64.
  site.answers['/cover.png'] = [200, 'image/png', 'png']
  // The text is split off, so that all other fields can be compared exactly.
  const { rawText = '', ...article } = await read('/notes/lake')
  expect(article).toEqual({
    title: 'The lake',
    author: 'Ada Reed',
    language: 'en',
    format: 'article',
    toc: [],
    coverData: `data:image/png;base64,${btoa('png')}`,
  })
  // The address is relative to the page: lake.jpg on /notes/lake is /notes/lake.jpg, and ../data
  // is /data.
  expect(rawText).toContain(`<img src="${site.origin}/notes/lake.jpg" referrerpolicy="no-referrer">`)
  expect(rawText).toContain(`<a href="${site.origin}/data#year">`)
  // The formula must appear once, from its TeX annotation. The "<" in it stays escaped, or it
  // could be read as the start of a tag.
  expect(rawText).toContain('It grows as \\(x^2 &lt; 1\\).')
  // Display mode gives square brackets, where the inline formula above has round ones.
  expect(rawText).toContain('\\[\\sum x\\]')
  expect(rawText).not.toMatch(/alert|tracked|Cookies|About|class=/)
})

test('a page of many short sections is kept whole, without its menu and its comments', async () => {
  const sections = Array.from(
    { length: 30 },
    (_, n) => `<article><header><h2>Part ${n}</h2></header><div><dl><dt>${n}<dd>${ENGLISH}
      <code><i class="comment"># Wait</i></code></dl></div></article>`,
  )
  // The first block has three times the text of any one section, so a choice of the single longest
  // block would lose all thirty.
  site.answers['/manual'] = `<title>Manual</title><nav>Home</nav><div><p>${ENGLISH.repeat(2)}</p><p>${ENGLISH}</p></div>
    ${sections.join('')}<div id="comments">First!</div>`
  const { rawText = '' } = await read('/manual')
  // The class "comment" marks a comment in program code here, so it must not be removed like a
  // comment of a visitor.
  expect([rawText.match(/<h2>/g)?.length, rawText.match(/# Wait/g)?.length]).toEqual([30, 30])
  expect(rawText).not.toMatch(/Home|First!/)
})

test('a chapter on comments is kept, but not the comments of visitors', async () => {
  // Both blocks have the id "comments", so the id alone cannot decide. The one to keep is a
  // section of the main part, under a heading of the same name.
  site.answers['/language'] =
    `<title>A language</title><main><section id="values"><h2>Values</h2><p>${ENGLISH}</p></section>
    <section id="comments"><h2>Comments</h2><p>They begin with a dash. ${ENGLISH}</p></section></main>
    <div id="comments"><p>First! ${ENGLISH}</p></div>`
  const { rawText } = await read('/language')
  expect(rawText).toContain('They begin with a dash.')
  expect(rawText).not.toContain('First!')
})

test('a chapter of a manual keeps the sections behind anchors that are not closed, and its boxes', async () => {
  // HTML ignores the slash in an anchor that closes itself, so the anchor stays open and takes in
  // what follows. Dropping it with its content would lose the section. The class "sidebar" is a
  // box of the text here, not a menu.
  const section = (n: number) => `<div class="section"><h2 class="title"><a id="s${n}"/>Part ${n}</h2><p>${ENGLISH}</p>
    <div class="sidebar"><p>Box ${n}. ${ENGLISH}</p></div></div>`
  site.answers['/chapter'] = `<title>Ice</title><div class="chapter"><h1><a id="ice"/>Ice</h1><p>${ENGLISH}</p>
    ${[1, 2, 3].map(section).join('')}</div>`
  // Comparing the whole list also checks the order, and that nothing appears twice.
  expect((await read('/chapter')).rawText?.match(/(Part|Box) \d/g)).toEqual(
    [1, 2, 3].flatMap((n) => [`Part ${n}`, `Box ${n}`]),
  )
})

/**
 * Only 81 characters, so nearly everything put beside it is longer.
 */
const ICE = 'Ice came late to the lake this year, and the ferry ran until the end of December.'
const IMPRINT = 'Whoever prints this must name the author, the newspaper and the day.'
/**
 * Five comments of 512 characters make 2560, over thirty times the length of ICE, so length alone
 * would pick the comments.
 */
const COMMENTS = `<ol class="comment-list">${`<li class="comment"><p>First! ${ENGLISH}</p></li>`.repeat(5)}</ol>`
// Each row has a body and a pattern for the text that is kept. A pattern with both ^ and $ also
// proves that nothing else is left before or after. Similar class names stand on text to keep in
// some rows and on text to drop in others, so a rule that is changed for one row has to be tried
// against them all.
test.each([
  ['a short article is kept without its longer comments', `<p>${ICE}</p>${COMMENTS}`, /^Ice came late.*December\.$/],
  [
    'an article is kept that is open for comments',
    `<h1>Lake</h1><div class="comments-open"><p>${ICE}</p></div><p>${IMPRINT}</p>`,
    /Ice/,
  ],
  ['a page that consists of comments keeps them', `<p>Lake</p>${COMMENTS}`, /First!/],
  [
    'an opinion piece keeps its text, whose class calls it a comment',
    `<h1>Lake</h1><p>${ICE}</p><div class="tone-comment text"><p>${ENGLISH}</p></div>`,
    /^Ice.*measured\.$/,
  ],
  [
    'an opinion piece keeps its text, whose class names the category "Comment & Analysis"',
    `<h1>Lake</h1><p>${ICE}</p><div class="post category-comment-analysis"><p>${ENGLISH}</p></div>`,
    /^Ice.*measured\.$/,
  ],
  [
    'an opinion piece keeps its text, whose class ends in "-tone-comment"',
    `<h1>Lake</h1><p>${ICE}</p><div class="main--tone-comment"><p>${ENGLISH}</p><p>${ENGLISH}</p></div>`,
    /^Ice.*measured\.$/,
  ],
  [
    'a post that is open for comments keeps its text',
    `<h1>Lake</h1><p>${ICE}</p><div class="post hentry comments-open"><p>${ENGLISH}</p></div>`,
    /^Ice.*measured\.$/,
  ],
  [
    'an opinion piece that holds the title keeps its text, however long the imprint below it',
    `<div class="story-comment"><h1>Lake</h1><p>${ENGLISH}</p><p>${ENGLISH}</p></div><p>${IMPRINT.repeat(8)}</p>`,
    /^The lake/,
  ],
  [
    'a short article is kept without the teasers of opinion pieces',
    `<p>${ICE}</p><div class="item--tone-comment"><h3>Ferries</h3><p>${ENGLISH}</p></div>`,
    /^Ice came late.*December\.$/,
  ],
  [
    'a short article is kept without a comment that is marked as an entry, too',
    `<p>${ICE}</p><div class="hentry comment"><p>First! ${ENGLISH}</p></div>`,
    /^Ice came late.*December\.$/,
  ],
  [
    'chapters, headings and terms are kept, whose ids repeat their titles',
    `<p>${ENGLISH}</p><div class="sect1" id="sidebars"><h2><span id="Comments">Comments</span></h2><p>${ENGLISH}</p>
    <h4 id="related-work">Related work</h4><p>${ENGLISH}</p><dl><dt id="headers">Headers<dd>${ENGLISH}</dl></div>`,
    /Comments.*Related work.*Headers/s,
  ],
  [
    'a short article is kept without the only comment',
    `<p>${ICE}</p><div class="user-comment"><p>First! ${ENGLISH}</p></div>`,
    /^Ice came late.*December\.$/,
  ],
  [
    'a short article is kept without comments whose class only contains that of an opinion piece',
    `<p>${ICE}</p><div class="cornerstone-comments"><p>First! ${ENGLISH}</p></div>`,
    /^Ice came late.*December\.$/,
  ],
])('%s', async (_what, body, kept) => {
  // The title equals the h1 of many rows, and their patterns begin after that heading: it must not
  // be repeated in the text.
  site.answers['/ice'] = `<title>Lake</title>${body}`
  const { rawText = '' } = await read('/ice')
  // The HTML is turned back into plain text, so that the patterns need not know its tags.
  expect(new DOMParser().parseFromString(rawText, 'text/html').body.textContent.trim()).toMatch(kept)
})

test('a menu that stands among the paragraphs of a page is left out', async () => {
  site.answers['/plain'] = `<title>Lake</title><nav><a href="/">Home</a></nav><p>${ENGLISH}</p><p>${ENGLISH}</p>`
  expect((await read('/plain')).rawText).not.toContain('Home')
})

test('a short article is kept without its menus, however much white space these hold', async () => {
  // Each menu has over 9000 characters but only four that are visible, while the article has 312.
  // Counting white space as text would make the menus win.
  const menu = `<div><a href="/">首页</a>${' '.repeat(9000)}<span>网友</span></div>`
  site.answers['/news'] = `<title>湖水</title>${menu}<div><p>${TEXT}</p><p>${TEXT}</p></div>${menu}`
  const { rawText } = await read('/news')
  expect(rawText).toContain(TEXT)
  expect(rawText).not.toContain('网友')
})

// The title is in GBK in every row but the last, which is UTF-8 under a name that no decoder
// knows. In the row with the wrong header, the first byte, b4, cannot begin a character in UTF-8,
// so the bytes disprove the header.
test.each<[string, type: string, Uint8Array]>([
  ['the response', 'text/html; charset=GB2312', bytes('<title>', SPRING, '</title>')],
  ['the page', 'text/html', bytes('<meta charset="gbk"><title>', SPRING, '</title>')],
  [
    'an old meta tag',
    'text/html',
    bytes('<meta http-equiv="Content-Type" content="text/html; charset=gb2312"><title>', SPRING, '</title>'),
  ],
  ['nobody', 'text/html', bytes('<title>', SPRING, '</title>')],
  ['a wrong header', 'text/html; charset=utf-8', bytes('<title>', SPRING, '</title>')],
  ['a header with an unknown encoding', 'text/html; charset=x-lake', bytes('<title>春天的湖水</title>')],
])('a page is read in its real encoding, whatever declares it: %s', async (_who, type, head) => {
  site.answers['/encoded'] = [200, type, bytes(head, '<p>Water.</p>')]
  expect((await read('/encoded')).title).toBe('春天的湖水')
})

test('an article of WeChat keeps its late pictures, and its author is the account', async () => {
  // The article is hidden by its style, as its scripts would show it later, and must be kept all
  // the same. The meta tag names another author than the account does.
  site.answers['/s/1'] =
    `<html><head><meta property="og:title" content="湖"><meta name="author" content="someone"></head><body>
    <a id="js_name"> 湖边笔记 </a><div id="js_content" style="visibility: hidden; opacity: 0">
    <section><p>${TEXT}</p><p><img data-src="https://pic/1?wx_fmt=png"></p><p>${TEXT}</p></section></div></body></html>`
  const { title, author, language, rawText } = await read('/s/1')
  // The page declares no language, yet "zh" is expected.
  expect([title, author, language]).toEqual(['湖', '湖边笔记', 'zh'])
  expect(rawText).toContain(`${TEXT}</p><p><img src="https://pic/1?wx_fmt=png" referrerpolicy="no-referrer">`)
})

test('a page that its scripts would fill gives its description, and fails without one', async () => {
  site.answers['/app'] = `<meta property="og:title" content="Lake"><meta property="og:description" content="a &lt; b">
    <div id="root"></div>`
  // The attribute is decoded to "a < b" when the page is parsed, so it has to be escaped again on
  // its way into the HTML.
  expect(await read('/app')).toMatchObject({ title: 'Lake', rawText: '<p>a &lt; b</p>', coverData: null })
  site.answers['/empty'] = '<div id="root"></div>'
  // The code comes first in the message, as BookParser asks of each failure.
  await expect(read('/empty')).rejects.toThrow(/^READABILITY_FAILED: Couldn't extract/)
})

test('a plain text keeps its paragraphs and every word', async () => {
  const text = `${ENGLISH}\n\nA List<T> holds them.\n\n${ENGLISH}`
  site.answers['/lake.txt'] = [200, 'text/plain', text]
  // Left without its closing tag, because the short line that follows is expected to join this
  // paragraph.
  const paragraph = `<p>${ENGLISH.trim()}`
  expect((await read('/lake.txt')).rawText).toContain(`${paragraph} A List&lt;T&gt; holds them.</p>${paragraph}</p>`)
  // The type still says plain text, but the body begins as an HTML page and must be read as one.
  site.answers['/lake.txt'] = [200, 'text/plain', `<!DOCTYPE html><title>Lake</title><p>${ENGLISH}</p>`]
  expect(await read('/lake.txt')).toMatchObject({ title: 'Lake', rawText: expect.stringContaining(paragraph) })
})

test('a PDF behind a link and a page that needs a login fail with the reason', async () => {
  // The address has no extension, so only the answer can show that this is a PDF.
  site.answers['/paper'] = [200, 'application/pdf', '%PDF-1.7']
  await expect(read('/paper')).rejects.toThrow('Unsupported format: application/pdf')
  // The body is readable HTML, but with this status it must not be stored as an article.
  site.answers['/members'] = [403, 'text/html', '<p>Please sign in</p>']
  await expect(read('/members')).rejects.toThrow(`HTTP 403: Couldn't reach ${site.origin}/members`)
})

test('a server that never answers and a page of 36 MB fail in time', async () => {
  // Kept before the spy replaces it, or the mock would call itself without end.
  const timeout = AbortSignal.timeout
  // Whatever time is asked for, the request gives up after 100 milliseconds.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => timeout.call(AbortSignal, 100))
  site.answers['/silent'] = null
  await expect(read('/silent')).rejects.toThrow('timeout')
  // The real time limit must be back before the large page is read, or that could fail by timeout
  // and not by its size.
  vi.restoreAllMocks()
  // Three bytes, 12 × 2^20 times, make the 36 MB.
  site.answers['/endless'] = '<p>'.repeat(12 * 2 ** 20)
  await expect(read('/endless')).rejects.toThrow(`PARSE_FAILED: ${site.origin}/endless is too large`)
})

test('a captured page keeps its HTML, sanitised and with absolute addresses', async () => {
  // Nothing is served for this page: the HTML comes with the input, and its relative addresses are
  // resolved against the payload's url.
  const html = `<style>p { color: red }</style><p>Light <a href="/2">bends</a>.</p><img src="a.png" onerror="alert(1)">`
  const extensionPayload = { url: 'https://a.org/1/', title: ' Light ', siteName: ' A ', html }
  const input = { type: 'extension' as const, path: extensionPayload.url, extensionPayload }
  expect(await articleParser.quickParse(input)).toMatchObject({
    title: 'Light',
    author: 'A',
    language: 'zh',
    rawText:
      '<p>Light <a href="https://a.org/2">bends</a>.</p><img src="https://a.org/1/a.png" referrerpolicy="no-referrer">',
  })
  // Only the visible text counts, 12 characters here, and not the tags around it.
  expect(await articleParser.deepParse?.(input)).toEqual({ totalChars: 'Light bends.'.length })
})
