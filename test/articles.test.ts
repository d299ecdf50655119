// Articles from the web in the running application: the place where reading goes on, hostile pages, pictures, and the
// videos above the text.

import { mkdirSync, mkdtempSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { newestDatabase } from '@quillmere/core/db/testing/databaseAt.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RunningApplication, startApplication } from './application.ts'

/**
 * Each paragraph starts with its own index, which is what topmost reads back as the reading
 * position. Twenty repeats of an 18-character sentence give it several lines, and 200 of them
 * outlast the four page turns of the first test.
 */
const paragraphs = Array.from({ length: 200 }, (_, index) => `<p>${index} ${'The ice is a lid. '.repeat(20)}</p>`)
/**
 * Each piece tries to set the global "hacked" by another route, except the style rule, which would
 * hide the whole page. The fourth and fifth strings belong together: the table opened in one is
 * closed in the next, so their order matters.
 */
const attacks = [
  '<script>hacked = 1</script>',
  '<img src=x onerror="hacked = 1">',
  '<svg><style><img src=x onerror="hacked = 1"></style></svg>',
  '<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=hacked=1&gt;">',
  '</table></mtext></math><iframe srcdoc="<script>parent.hacked = 1</script>"></iframe>',
  '<p>$\\href{javascript:hacked=1}{x}$</p><style>* { display: none }</style>',
  '<p><a href="javascript:hacked=1">Press me</a></p>',
].join('')

/**
 * Every field but the text becomes a column of the book's row. The two video addresses differ only
 * in the case of their id, which is how the server below tells them apart.
 */
const SOURCES = [
  { id: 'long', title: 'Long', text: paragraphs.join('') },
  { id: 'formula', title: 'Formula', text: '<p>For $5, <b>$E=mc^2$</b> is yours.</p>' },
  { id: 'short', title: 'Short', text: '<p>Ice.</p><p>The last words.</p>' },
  { id: 'attack', title: 'Attack', text: attacks },
  { id: 'file', title: 'Text file', text: attacks, file_path: '/a.txt' },
  { id: 'other', title: 'Other', text: attacks, format: 'other' },
  { id: 'picture', title: 'Picture', text: '<p>A lake: <img src="SITE/lake.svg"></p>' },
  { id: 'film', title: 'Film', text: '<p>Words.</p>', source_url: 'https://youtu.be/abcdefghijk' },
  { id: 'kept', title: 'Kept film', text: '<p>Words.</p>', source_url: 'https://youtu.be/ABCDEFGHIJK' },
]

const PICTURE = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9" />'

/**
 * One local server plays both the video site and the host of pictures. Any address other than the
 * picture gets the words "The film".
 */
const site = createServer(({ url = '' }, response) => {
  const isPicture = url === '/lake.svg'
  // The comparison is case-sensitive, so the lookup of "abcdefghijk" gets 200 and that of
  // "ABCDEFGHIJK" gets 401.
  const isRefused = url.startsWith('/oembed') && url.includes('ABCDEFGHIJK')
  response.writeHead(isRefused ? 401 : 200, { 'Content-Type': isPicture ? 'image/svg+xml' : 'text/html' })
  response.end(isPicture ? PICTURE : 'The film')
})
let app: RunningApplication
let env: Record<string, string>

beforeAll(async () => {
  // Port 0 lets the system pick a free port. The address is therefore known only after listening,
  // and the environment and the picture's text are built from it.
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(site.address() as AddressInfo).port}`
  env = { QUILLMERE_YOUTUBE_URL: address, QUILLMERE_WECHAT_PICTURES_URL: address }
  const home = mkdtempSync(join(tmpdir(), 'quillmere-articles-'))
  mkdirSync(join(home, 'data'))
  const database = await newestDatabase(join(home, 'data', 'tarnel-qox.db'))
  await database.insert('settings', [{ key: 'ui_language', value: 'en' }])
  for (const { text, ...book } of SOURCES) {
    await database.insert('books', [
      { file_path: `https://a.org/${book.id}`, format: 'article', created_at: 1, ...book },
    ])
    await database.insert('content_raw', [{ book_id: book.id, raw_text: text.replace('SITE', address) }])
  }
  // The rows are complete and the connection is closed before the application opens the same file.
  database.connection.close()
  app = await startApplication({ home, env })
  await app.page.getByRole('button', { name: 'Later' }).click()
})
afterAll(async () => {
  // The application is undefined if the setup failed before it started. The server has to be
  // closed even then.
  await app?.stop()
  site.close()
})

/**
 * The exact name matters, because "Film" would otherwise match "Kept film" as well. The focus
 * button serves as the sign that the reader has opened.
 */
async function open(title: string): Promise<void> {
  await app.page.getByRole('button', { name: 'Sources', exact: true }).click()
  await app.page.getByRole('button', { name: title, exact: true }).click()
  await app.page.getByRole('button', { name: 'Focus mode' }).waitFor()
}

/** Returns the number at the beginning of the first paragraph in sight. */
const topmost = () =>
  app.page.evaluate(() => {
    const text = document.querySelector('.article-text')
    // The nearest ancestor with a tabindex is taken as the scrolling area, and paragraphs are
    // measured against its upper edge.
    const edge = text?.closest('[tabindex]')?.getBoundingClientRect().top ?? 0
    const all = [...(text?.querySelectorAll('p') ?? [])]
    // One pixel of tolerance skips a paragraph that ends at the edge or a fraction below it.
    const shown = all.find((paragraph) => paragraph.getBoundingClientRect().bottom > edge + 1)
    return shown && Number.parseInt(shown.textContent, 10)
  })

async function turnPage(): Promise<void> {
  // The listener is registered before the key is pressed, and awaited only afterwards, or a quick
  // scroll could end unheard. It captures because scrollend does not bubble from an element.
  const isDone = app.page.evaluate(
    () => new Promise((resolve) => document.addEventListener('scrollend', resolve, { capture: true, once: true })),
  )
  await app.page.keyboard.press('PageDown')
  await isDone
}

test('an article opens where it was left, however often and however soon it is closed', async () => {
  await open('Long')
  await expect.poll(topmost).toBe(0)
  for (let page = 0; page < 4; page++) await turnPage()
  const left = await topmost()
  // Without this check the test would also pass if the pages had never turned, since 0 would equal
  // 0.
  expect(left).toBeGreaterThan(10)
  // Three rounds expose a position that drifts a little with each opening. "Formula" is opened
  // right after the poll, which leaves little time for a late save.
  for (let opening = 0; opening < 3; opening++) {
    await open('Formula')
    await open('Long')
    await expect.poll(topmost).toBe(left)
  }
  await app.close()
  // The same home folder brings the stored position along. Assigning the shared variable lets the
  // later tests and the final stop use the new instance.
  app = await startApplication({ home: app.home, env })
  await open('Long')
  await expect.poll(topmost).toBe(left)
})

/**
 * The promise is wrapped in an object because evaluateHandle would wait for a bare one, and the
 * keys would never be pressed. Listening on the window lets handlers deeper in the page fill the
 * clipboard data first.
 */
async function copy(): Promise<string | undefined> {
  // The handle makes the page listen before the keys are pressed. Its text is read after them.
  const copied = await app.page.evaluateHandle(() => ({
    text: new Promise<string | undefined>((resolve) =>
      window.addEventListener('copy', ({ clipboardData }) => resolve(clipboardData?.getData('text/plain'))),
    ),
  }))
  await app.page.keyboard.press('Control+c')
  return copied.evaluate(({ text }) => text)
}

test('a formula is copied as its TeX source, and a price in dollars is no formula', async () => {
  await open('Formula')
  await app.page.locator('.katex').waitFor()
  await app.page.keyboard.press('Control+a')
  expect(await copy()).toBe('For $5, $E=mc^2$ is yours.')
})

test('the last paragraph is copied without the words of the menu and the badge below it', async () => {
  await open('Short')
  await app.page.getByText('The last words.').click({ clickCount: 3 })
  await app.page.getByRole('toolbar', { name: 'Selection tools' }).waitFor()
  // The triple click selects the paragraph, and this key stretches the selection beyond its end,
  // towards the words that must not be copied.
  await app.page.keyboard.press('Shift+ArrowDown')
  expect(await copy()).toBe('The last words.')
})

test('a picture whose host refuses other sites is shown from the first opening', async () => {
  await open('Picture')
  const picture = app.page.locator('.article-text img')
  // The natural width is 0 until a picture has loaded, so 9 proves that the server's own file has
  // arrived.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(9)
})

// The three sources share one text but differ in path or format, so each way of storing it is
// covered.
test.each(['Attack', 'Text file', 'Other'])('no script of the page "%s" runs', async (title) => {
  await open(title)
  // This click follows the javascript link, and also shows that the page's style rule had no
  // effect, since a hidden link could not be clicked.
  await app.page.getByText('Press me').click()
  // The page is idle once everything has loaded or failed.
  await app.page.waitForLoadState('networkidle')
  const reader = app.page.locator('[data-embedded-reader]')
  expect(await reader.locator('iframe, script, style, [onerror], [href^="javascript"]').count()).toBe(0)
  // Asking for the name rather than its value notices an assignment of any kind, including one
  // made by the frame through its parent.
  expect(await app.page.evaluate(() => 'hacked' in window)).toBe(false)
})

test('a video plays above its text, unless its uploader allows it only on the video site', async () => {
  await open('Film')
  // The player sits two frames deep, and its words come from the local server.
  await app.page.frameLocator('iframe').frameLocator('iframe').getByText('The film').waitFor()
  await open('Kept film')
  await app.page.getByText("The uploader doesn't allow this video").waitFor()
  expect(await app.page.locator('iframe').count()).toBe(0)
})
