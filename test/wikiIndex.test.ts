// The index in the real window: pages of the folder appear at start, and follow what other programs do.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

const topic = (fields: object = {}) =>
  JSON.stringify({ format: 'quillmere-topic', version: 1, head: '', doc: { type: 'doc', content: [] }, ...fields })

let wiki: WikiWindow

beforeAll(async () => {
  wiki = await startWithWiki({
    files: {
      'questions/Why lakes turn green.tiptap.json': topic({ head: '---\nstatus: 部分回答\n---\n' }),
      'questions/Damaged.tiptap.json': topic({ materials: 'none' }),
      'concepts/Not text.md': new Uint8Array([0xff, 0xfe, 0x00]),
    },
  })
})

afterAll(() => wiki.app.stop())

test('topics are listed from the start despite damaged pages, and a new one once the user comes back', async () => {
  const { page } = wiki.app
  // The sidebar pins the topics in progress; no screen that lists pages has been opened yet.
  await page.getByText('Why lakes turn green').first().waitFor()
  await page.getByRole('button', { name: 'Topics', exact: true }).first().click()
  const listed = (title: string) => page.getByRole('main').getByText(title, { exact: true })
  await listed('Why lakes turn green').first().waitFor()

  wiki.write('questions/Tides.md', 'Written by another program.\n')
  async function comeBack(): Promise<number> {
    await page.evaluate(() => dispatchEvent(new FocusEvent('focus')))
    return listed('Tides').count()
  }
  await expect.poll(comeBack, { timeout: 30_000 }).toBeGreaterThan(0)
})

test('the scripts that the first screen waits for do not hold the editor library', () => {
  const built = (file: string) => readFileSync(join(import.meta.dirname, '../app/dist', file), 'utf8')
  const scripts = built('index.html').match(/\/assets\/[^"]+\.js/g) ?? []
  expect(scripts).not.toEqual([])
  // The pattern finds a message of the editor's document model, and one of the markdown parser.
  expect(scripts.filter((file) => /Invalid content for node|Infinite loop on byte/.test(built(file)))).toEqual([])
})
