// Books that the user chooses or drops: what reaches the library, and what is said of the rest.

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { epub } from '../tools/books.ts'
import { pdf } from '../tools/pdfs.ts'
import { type RunningApplication, startApplication } from './application.ts'

/**
 * Made while the module loads, because the paths below are built from it before beforeAll writes
 * the files.
 */
const folder = mkdtempSync(join(tmpdir(), 'quillmere-books-'))
const files = {
  'light.epub': epub({ title: 'Light', pages: ['<p>Light bends.</p>'] }),
  'lake.pdf': pdf([{ isScanned: true }, { lines: ['湖水为什么', '会变绿？'] }, {}, { lines: ['磷。'] }], {
    title: '浅水湖泊',
    author: '王',
    language: 'zh-CN',
  }),
  'letters.pdf': pdf([{ isScanned: true }, { isScanned: true }], { title: 'Old letters' }),
  'damaged.epub': 'no book',
  'notes.docx': 'no book either',
}
/**
 * The order of the object counts: the second test drops the first two, Light and the lake.
 */
const paths = Object.keys(files).map((name) => join(folder, name))
let app: RunningApplication

beforeAll(async () => {
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content)
  // One dialog answer that holds all five paths, as if the user had marked them together.
  app = await startApplication({ dialogAnswers: [paths] })
})
afterAll(async () => {
  await app?.stop()
  rmSync(folder, { recursive: true })
})

test('chosen files reach the library with their text, and those that cannot are named', async () => {
  const { page } = app
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await press('Later')
  await press('Sources')
  await press('Import')
  await page.getByRole('button', { name: 'Click to choose files' }).click()
  // The five files add up: one has a refused format, one can't be parsed, and three are imported.
  // The scan without text is among the three and still gets its own notice.
  for (const notice of [
    'Unsupported format (.docx)',
    'Imported 3 files',
    "Couldn't parse 1 file",
    'damaged.epub',
    'This PDF is a scan with no text layer',
  ]) {
    await page.getByText(notice).waitFor()
  }
  await page.getByRole('dialog').waitFor({ state: 'hidden' })

  // The left join keeps Old letters, which has no stored text and gives null for it.
  const stored = () =>
    page.evaluate(() =>
      window.velto.db.select(`SELECT title, author, language, total_chars, raw_text
        FROM books LEFT JOIN content_raw ON book_id = id ORDER BY title`),
    )
  // The text may be stored later than the notices appear, so the query is repeated for up to 10
  // seconds. The lake's lines are joined by a space and its pages by a blank line, which isn't
  // counted: 10 characters and 2 make 12. Its language zh-CN is shortened to zh.
  await vi.waitFor(
    async () =>
      expect(await stored()).toEqual([
        { title: 'Light', author: 'Someone', language: 'en', total_chars: 12, raw_text: 'Light bends.' },
        { title: 'Old letters', author: '', language: 'en', total_chars: null, raw_text: null },
        { title: '浅水湖泊', author: '王', language: 'zh', total_chars: 12, raw_text: '湖水为什么 会变绿？\n\n磷。' },
      ]),
    10_000,
  )
})

test('files can be dropped on the dialog, which stays open when the library has them already', async () => {
  const { page } = app
  await page.getByRole('button', { name: 'Import', exact: true }).click()
  const target = await page.getByRole('button', { name: 'Click to choose files' }).boundingBox()
  // The browser's debugging protocol can drop files by their paths. The events must come as a real
  // drag sends them: enter, over, drop.
  const session = await page.context().newCDPSession(page)
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', {
      type,
      x: (target?.x ?? 0) + 50,
      y: (target?.y ?? 0) + 50,
      data: { items: [], files: paths.slice(0, 2), dragOperationsMask: 1 },
    })
  }
  // This relies on the test before, which has brought both books into the library.
  await page.getByText('2 files are already in All sources').waitFor()
  expect(await page.getByRole('dialog').isVisible()).toBe(true)
})
