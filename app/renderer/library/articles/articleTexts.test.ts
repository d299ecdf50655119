// The stored text of an article, and the HTML that the reader shows for it.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { currentPlatform, setPlatform } from '../../platform/index.ts'
import { updateArticleContent } from '../libraryService.ts'
import { database, resetLibrary } from '../testing/testLibrary.ts'
import { articleImageFileName, localizeArticleImages } from './articleImages.ts'
import { getContentRawText, toShownHtml, toStoredHtml } from './contentRaw.ts'
import { textToArticleHtml, toStoredText } from './plainText.ts'

/**
 * Taken before `setPlatform` replaces it: asking for the current platform inside `invoke` would
 * find the replacement, which would call itself without end.
 */
const platform = currentPlatform()
let download: (address: string) => Promise<string>
const downloaded: unknown[] = []

setPlatform({
  ...platform,
  convertFileSrc: (path) => `/~asset/${encodeURIComponent(path)}`,
  async invoke(command, args) {
    if (command !== 'download_article_image') return platform.invoke(command, args)
    // Noted before the download settles, so failed downloads are listed too, and
    // `downloaded.length` is already 1 while the first one runs.
    downloaded.push(args)
    return (await download((args as unknown as { url: string }).url)) as never
  },
})

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  downloaded.length = 0
  download = async (address) => `/图/${articleImageFileName(address)}`
  await resetLibrary([{ id: 'page', format: 'article' }])
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const store = (html: string) => updateArticleContent('page', 'Page', html)

const LONG = '湖水在春天变绿，在秋天变清，没有人说得出那是为什么，直到有人数了数里面的东西。'

test.each([
  ['short lines belong to the line before', `1. 湖\n${LONG}\n到此为止。`, `<h3>1. 湖</h3><p>${LONG}到此为止。</p>`],
  ['a line after a colon belongs to it, too', `他说：\r\n\r\n${LONG}`, `<p>他说：${LONG}</p>`],
  ['words in Latin letters stay apart', 'Shall I compare thee\nto a day?', '<p>Shall I compare thee to a day?</p>'],
  ['lines of one word stay apart, too', 'apple\nbanana\ncherry', '<p>apple banana cherry</p>'],
  ['quotes keep words apart, too', '“A café.”\n“Où?”\n他说', '<p>“A café.” “Où?”他说</p>'],
  ['markup is text', 'if (a <b> c) & d', '<p>if (a &lt;b&gt; c) &amp; d</p>'],
])('a plain text is made into paragraphs: %s', (_rule, text, html) => {
  // Only the last text has a "<", so `toStoredText` makes it HTML at once; the others are stored
  // plain and become HTML in `toShownHtml`. Both ways must end in the same HTML.
  expect([textToArticleHtml(text), toShownHtml(toStoredText(text))]).toEqual([html, html])
})

test('the short lines of a poem stand one below the other, and below its title', () => {
  // "The carriage held but just ourselves" has 36 characters, which is not short, so a paragraph
  // begins there. Where two Latin lines meet the limit doubles to 50; 36 is below that, so the
  // last line is set below and not joined.
  const poems = '静夜思\n床前明月光\n疑是地上霜\n\nThe Chariot\nThe carriage held but just ourselves\nAnd Immortality.'
  expect(textToArticleHtml(poems, { keepsLines: true })).toBe(
    '<p>静夜思<br>床前明月光<br>疑是地上霜<br>The Chariot</p><p>The carriage held but just ourselves<br>And Immortality.</p>',
  )
})

test('the short lines of a novel stand one below the other, but a sentence that was broken to fit a column is whole', () => {
  // The cut leaves a line of 34 characters that ends no sentence. As 34 is not below 25, the six
  // characters after it join without a break.
  const novel = `第一章 湖\r\n\r\n他说：\r\n　　“湖水绿了。”\r\n“走吧。”\r\n${LONG.slice(0, -5)}\r\n里面的东西。`
  expect(textToArticleHtml(novel, { keepsLines: true })).toBe(
    `<p>第一章 湖<br>他说：<br>“湖水绿了。”<br>“走吧。”</p><p>${LONG.slice(0, -5)}里面的东西。</p>`,
  )
})

test('a long list of words opens as fast as any other text', () => {
  // `joinLines` tests each line only against the one before it. Testing all the text joined so far
  // would make the work grow with the square of the number of lines.
  const words = Array.from({ length: 100_000 }, (_, index) => `word ${index}`)
  expect(textToArticleHtml(words.join('\n'))).toBe(`<p>${words.join(' ')}</p>`)
})

test('a web page without a single tag is not taken for plain text', () => {
  // Without the paragraph that `toStoredHtml` adds, `toShownHtml` would find no "<" and escape the
  // ampersand a second time.
  expect(toShownHtml(toStoredHtml('Tea &amp; milk'))).toBe('<p>Tea &amp; milk</p>')
  expect(toStoredHtml('<script>1</script>')).toBe('')
})

test('pictures are copied and load from the copies; those that cannot be fetched keep their web address', async () => {
  const [lake, gone] = ['https://a.org/lake.PNG?w=2', 'http://a.org/gone']
  download = (address) => (address === gone ? Promise.reject(new Error('404')) : Promise.resolve('/图/lake.png'))
  // One picture stands here twice, once with blanks around its address: it must be fetched once,
  // under the trimmed address, and the `data:` picture not at all.
  await store(`<p>1</p><img src=" ${lake} "><img src="${gone}"><img src="${lake}"><img src="data:,">`)
  expect(await localizeArticleImages('page', 'https://a.org/1')).toBe(1)
  expect(downloaded).toEqual([
    { url: lake, referer: 'https://a.org/1', destDir: 'page', fileName: expect.stringMatching(/^[\da-f]{16}\.png$/) },
    { url: gone, referer: 'https://a.org/1', destDir: 'page', fileName: expect.stringMatching(/^[\da-f]{16}$/) },
  ])
  const stored = await getContentRawText('page')
  const image = (source: string) => `<img src="${source}">`
  const withPictures = (local: string) => `<p>1</p>${[local, gone, local, 'data:,'].map(image).join('')}`
  expect(stored).toBe(withPictures('asset://localhost/%2F%E5%9B%BE%2Flake.png'))
  // The stored address is decoded to `/图/lake.png` before `convertFileSrc` gets it. Sanitising
  // adds the referrer policy, which is removed here to compare the addresses alone.
  expect(toShownHtml(stored).replaceAll(' referrerpolicy="no-referrer"', '')).toBe(
    withPictures('/~asset/%2F%E5%9B%BE%2Flake.png'),
  )
  // A lone `%` makes `decodeURIComponent` throw; the picture then keeps its address, and the rest
  // of the article still shows.
  expect(toShownHtml('<img src="asset://localhost/%"><p>1</p>')).toContain('<p>1</p>')
})

test('a page that is saved again while its pictures are fetched keeps its new text, and gets its pictures', async () => {
  await store('<p>old</p><img src="https://a.org/1.png">')
  download = async (address) => {
    // While the first download runs, the page is saved anew and a second run is started. That one
    // returns 0 and leaves the new picture to the first run, which must therefore look at the text
    // again. The next download finds a length of 2, so nothing nests further.
    if (downloaded.length === 1) {
      await store('<p>new</p><img src="https://a.org/2.png">')
      expect(await localizeArticleImages('page')).toBe(0)
    }
    return new URL(address).pathname
  }
  expect(await localizeArticleImages('page')).toBe(1)
  expect(await getContentRawText('page')).toBe('<p>new</p><img src="asset://localhost/%2F2.png">')
})

test('an article without pictures on the web is left alone', async () => {
  for (const text of [
    'plain <img',
    '<p>a</p><img src="asset://localhost/%2Fa.png">',
    '<img src="https://a.org/gone">',
  ]) {
    download = () => Promise.reject(new Error('offline'))
    await store(text)
    // The text must come back to the letter, even the unclosed `<img`, which a pass through the
    // HTML parser would change.
    expect([await localizeArticleImages('page'), await getContentRawText('page')]).toEqual([0, text])
  }
  expect(await localizeArticleImages('missing')).toBe(0)
  expect(articleImageFileName('abc')).toBe('1a47e90b0b885c8b')
  expect((await database.rows('content_raw')).length).toBe(1)
})
