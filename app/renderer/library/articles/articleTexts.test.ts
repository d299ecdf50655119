// The stored text of an article, and the HTML that the reader shows for it.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { currentPlatform, setPlatform } from '../../platform/index.ts'
import { updateArticleContent } from '../libraryService.ts'
import { database, resetLibrary } from '../testing/testLibrary.ts'
import { articleImageFileName, localizeArticleImages } from './articleImages.ts'
import { getContentRawText, toShownHtml, toStoredHtml } from './contentRaw.ts'
import { textToArticleHtml, toStoredText } from './plainText.ts'

const platform = currentPlatform()
let download: (address: string) => Promise<string>
const downloaded: unknown[] = []

setPlatform({
  ...platform,
  convertFileSrc: (path) => `/~asset/${encodeURIComponent(path)}`,
  async invoke(command, args) {
    if (command !== 'download_article_image') return platform.invoke(command, args)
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

const VERSES = '湖上\n湖水绿了，\n无人知晓。\n\n秋日'

test.each([
  [
    'the rest of a long line belongs to it',
    `1. 湖\n${LONG.slice(0, -6)}\n里面的东西。`,
    `<h3>1. 湖</h3><p>${LONG}</p>`,
  ],
  ['a short line after a sentence is its own', `${LONG}\n到此为止。`, `<p>${LONG}</p><p>到此为止。</p>`],
  ['titles and verses stand one below the other', VERSES, VERSES.replace(/[^\n]+/g, '<p>$&</p>').replaceAll('\n', '')],
  ['a blank line divides', `${LONG.slice(0, -1)}\n\n秋日`, `<p>${LONG.slice(0, -1)}</p><p>秋日</p>`],
  [
    'words in Latin letters stay apart',
    'Nobody could say why the lake was green in each spring\nand clear later.',
    '<p>Nobody could say why the lake was green in each spring and clear later.</p>',
  ],
  [
    'verses in Latin letters, too, stand one below the other',
    'O lake of the winter morning,\nlie still for me',
    '<p>O lake of the winter morning,</p><p>lie still for me</p>',
  ],
  ['markup is text', 'if (a <b> c) & d', '<p>if (a &lt;b&gt; c) &amp; d</p>'],
])('a plain text is made into paragraphs: %s', (_rule, text, html) => {
  expect([textToArticleHtml(text), toShownHtml(toStoredText(text))]).toEqual([html, html])
})

test('a web page without a single tag is not taken for plain text', () => {
  expect(toShownHtml(toStoredHtml('Tea &amp; milk'))).toBe('<p>Tea &amp; milk</p>')
  expect(toStoredHtml('<script>1</script>')).toBe('')
})

test('pictures are copied and load from the copies; those that cannot be fetched keep their web address', async () => {
  const [lake, gone] = ['https://a.org/lake.PNG?w=2', 'http://a.org/gone']
  download = (address) => (address === gone ? Promise.reject(new Error('404')) : Promise.resolve('/图/lake.png'))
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
  expect(toShownHtml(stored).replaceAll(' referrerpolicy="no-referrer"', '')).toBe(
    withPictures('/~asset/%2F%E5%9B%BE%2Flake.png'),
  )
  expect(toShownHtml('<img src="asset://localhost/%"><p>1</p>')).toContain('<p>1</p>')
})

test('a page that is saved again while its pictures are fetched keeps its new text, and gets its pictures', async () => {
  await store('<p>old</p><img src="https://a.org/1.png">')
  download = async (address) => {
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
    expect([await localizeArticleImages('page'), await getContentRawText('page')]).toEqual([0, text])
  }
  expect(await localizeArticleImages('missing')).toBe(0)
  expect(articleImageFileName('abc')).toBe('1a47e90b0b885c8b')
  expect((await database.rows('content_raw')).length).toBe(1)
})
