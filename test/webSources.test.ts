// Sources from the web reach the library of the running application: a page that the browser extension sends, and an
// answer that only a real browser page can read.

import { readFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type RunningApplication, startApplication } from './application.ts'

/**
 * Runs the application against a small local server that plays the web, and brings in sources by
 * two ways: a request to the import port, as the extension sends it, and a link pasted into the
 * dialog. Both tests share the application and check the result by reading the stored texts from
 * its database through the page.
 */
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)
/**
 * The key 22 is the last part of the link that the second test pastes.
 */
const ANSWERS = { entities: { answers: { 22: { content: '<p>磷。</p>', question: { title: '湖水为什么变绿？' } } } } }

let site: Server
let origin: string
let app: RunningApplication

beforeAll(async () => {
  site = createServer((request, response) => {
    // Every path but the picture's gets the same page, whose content stands only as JSON in a
    // script element.
    const isPicture = request.url === '/lake.png'
    response.writeHead(200, { 'Content-Type': isPicture ? 'image/png' : 'text/html; charset=utf-8' })
    const data = JSON.stringify({ initialState: ANSWERS })
    response.end(isPicture ? PICTURE : `<script id="js-initialData" type="text/json">${data}</script>`)
  })
  // Port 0 lets the system choose a free port, which is known only once the server listens. The
  // origin is therefore built afterwards.
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  origin = `http://127.0.0.1:${(site.address() as AddressInfo).port}`
  app = await startApplication({ env: { QUILLMERE_ZHIHU_URL: origin } })
})
afterAll(async () => {
  await app?.stop()
  site?.close()
})

/** Returns the stored text of each source, by title. */
async function texts(): Promise<Record<string, string>> {
  const rows = await app.page.evaluate(() =>
    window.velto.db.select<{ title: string; raw_text: string }>(
      'SELECT title, raw_text FROM books JOIN content_raw ON book_id = id',
    ),
  )
  // Titles become keys, so two sources with the same title would leave only the later row.
  return Object.fromEntries(rows.map(({ title, raw_text }) => [title, raw_text]))
}

test('a page from the browser extension is stored with its pictures, which then need no web', async () => {
  const endpoint = await vi.waitFor(() => app.page.evaluate(() => window.velto.invoke('get_extension_import_token')))
  // The picture has a relative address, and the handler and the script must both be gone from the
  // stored text. The pattern below is anchored at both ends, so any remainder fails the test.
  const html = '<p>Light bends.</p><img src="/lake.png" onerror="alert(1)"><script>alert(1)</script>'
  const answer = await fetch(`http://127.0.0.1:${JSON.parse(endpoint).port}/import`, {
    method: 'POST',
    headers: { 'X-Import-Token': readFileSync(join(app.dataDir, 'extension_token.txt'), 'utf8') },
    body: JSON.stringify({ url: `${origin}/light`, title: 'Light', html }),
  })
  expect(await answer.json()).toEqual({ ok: true })
  const picture = /^<p>Light bends\.<\/p><img src="asset:\/\/localhost\/([^"]+)" referrerpolicy="no-referrer">$/
  // Until the row exists, `Light` is undefined and the match throws, which makes `waitFor` try
  // again.
  await vi.waitFor(async () => expect((await texts()).Light).toMatch(picture), 10_000)
  const [, path = ''] = picture.exec((await texts()).Light ?? '') ?? []
  const width = await app.page.evaluate(async (source) => {
    const image = new Image()
    image.src = source
    // `decode` rejects when the data is no picture, so a width is returned only for one that
    // really loaded.
    await image.decode()
    return image.naturalWidth
  }, `/~asset/${path}`)
  expect(width).toBe(1)
})

test('the link to an answer imports it through the dialog', async () => {
  const { page } = app
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await press('Later')
  await press('Sources')
  await press('Import')
  await page.getByRole('tab', { name: 'Paste link' }).click()
  await page.getByRole('textbox', { name: 'Paste link' }).fill(`${origin}/question/1/answer/22`)
  await press('Import article')
  await page.getByText('Article imported').waitFor({ timeout: 20_000 })
  // The source of the test before is still in the library, so the match allows further titles.
  expect(await texts()).toMatchObject({ '湖水为什么变绿？': '<p>磷。</p>' })
})
