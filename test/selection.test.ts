// A passage of a book, from the reader to the chat model and onto the clipboard.

import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { newestDatabase } from '@quillmere/core/db/testing/databaseAt.ts'
import { type ChatService, startChatService } from '@quillmere/core/testing/testChatService.ts'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { epub } from '../tools/books.ts'
import { type RunningApplication, startApplication } from './application.ts'

/**
 * Starts the application on a home folder that already holds one book of two paragraphs, and
 * points its chat requests at a service run by the test. The database is filled and closed before
 * the application starts. The test then follows a passage along its path: select, translate,
 * compare the request that reached the service, select again, copy, and read what a paste
 * delivers. At the end the key is handled first, because that call runs in the page.
 */
let service: ChatService
let app: RunningApplication

beforeAll(async () => {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-selection-'))
  const file = join(home, 'ponds.epub')
  writeFileSync(file, epub({ title: 'The Ponds', pages: ['<p>Sky water.</p><p>It needs no fence.</p>'] }))
  mkdirSync(join(home, 'data'))
  const database = await newestDatabase(join(home, 'data', 'tarnel-qox.db'))
  await database.insert('books', [{ id: 'ponds', title: 'The Ponds', file_path: file, created_at: 1 }])
  // The test finds buttons by their Chinese names, so it depends on this row.
  await database.insert('settings', [{ key: 'ui_language', value: 'zh' }])
  database.connection.close()
  service = await startChatService()
  // Other tests use the same key ring at the same time.
  const env = {
    QUILLMERE_DEEPSEEK_URL: service.url,
    QUILLMERE_KEYRING_SERVICE: `quillmere-test-${process.pid}`,
  }
  app = await startApplication({ home, env })
})
afterAll(async () => {
  await app?.page.evaluate(() => window.velto.invoke('set_api_key', { provider: 'deepseek' }))
  await app?.stop()
  service?.close()
})

/** Selects a paragraph in the book's frame, where no script of the test may run. */
const select = (paragraph: number) =>
  app.page.evaluate((index) => {
    // While the frame is missing, nothing is selected and nothing throws. The caller notices when
    // the button it wants does not appear.
    const page = document.querySelector<HTMLIFrameElement>('[data-embedded-reader] iframe')?.contentDocument
    const chosen = page?.querySelectorAll('p')[index]
    // A retry picks the same paragraph again, so it has to start from no selection.
    page?.getSelection()?.empty()
    if (chosen) page.getSelection()?.selectAllChildren(chosen)
  }, paragraph)

test('a selected passage is translated beside it, and copied with its place in the book', {
  timeout: 60_000,
}, async () => {
  const { page } = app
  const { apiKey, requests } = service.openAccount(
    '{"translation":"天空之水。","partOfSpeech":"phrase","explanation":"湖"}',
  )
  await page.evaluate((key) => window.velto.invoke('set_api_key', { provider: 'deepseek', key }), apiKey)
  await page.getByRole('button', { name: '稍后' }).click()
  await page.getByRole('button', { name: '资料', exact: true }).click()
  await page.getByText('The Ponds', { exact: true }).click()

  // While the book is still opening, the page may move under the selection, which takes the bar away.
  await vi.waitFor(
    async () => {
      // A click gives up after 2 seconds, which leaves time for several new selections within the
      // 20.
      await select(0)
      await page.getByRole('button', { name: '翻译' }).click({ timeout: 2000 })
    },
    { timeout: 20_000 },
  )
  await page.getByText('天空之水。').waitFor()
  // The array must match in length too, so a second request would fail here. The first message may
  // hold anything.
  expect(requests).toMatchObject([{ messages: [{}, { content: expect.stringContaining('"Sky water."') }] }])

  await select(1)
  await page.getByRole('button', { name: '复制' }).click()
  await page.getByText('已复制，粘贴时自动带出处').waitFor()
  // The handle makes the page listen before the keys are pressed.
  const pasted = await page.evaluateHandle(() => ({
    content: new Promise((resolve) =>
      document.addEventListener('paste', ({ clipboardData: data }) => {
        const copy = new DOMParser().parseFromString(data?.getData('text/html') ?? '', 'text/html')
        // Without the reference, 'null' is parsed and the comparison below fails. An exception in
        // this listener would leave the promise open until the test times out.
        const source = copy.querySelector<HTMLElement>('[data-quillmere-ref]')?.dataset.quillmereRef
        resolve([data?.getData('text/plain'), JSON.parse(source ?? 'null')])
      }),
    ),
  }))
  await page.keyboard.press('Control+v')
  const text = 'It needs no fence.'
  const blocks = [{ position: expect.stringMatching(/^epubcfi\(/), text }]
  // The promise is wrapped in an object, since evaluateHandle would otherwise wait for it before
  // the keys are pressed. This call does the waiting.
  expect(await pasted.evaluate(({ content }) => content)).toEqual([
    text,
    { v: 1, kind: 'book', bookId: 'ponds', blocks },
  ])
})
