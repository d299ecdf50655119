// A PDF in the real window, since only there its pages have a size and its text a position.

import { mkdirSync, mkdtempSync, renameSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { newestDatabase } from '@quillmere/core/db/testing/databaseAt.ts'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type PdfPage, pdf } from '../tools/pdfs.ts'
import { type RunningApplication, startApplication } from './application.ts'

const PAGES = 60
/** The kinds of pages have several sizes, so that the position of a page does not follow from its number. */
const KINDS: PdfPage[] = [
  {},
  { isScanned: true },
  { rotate: 90 },
  { width: 842, height: 595 },
  { width: 300, height: 400 },
]

let app: RunningApplication

beforeAll(async () => {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-pdf-'))
  const file = join(home, 'Ponds.pdf')
  // The kinds repeat every five pages. Page 31 has index 30, so it is of the first, plain kind.
  // Page 35 has index 34 and is the small one of 300 by 400, and page 36 is plain again.
  const pages = Array.from({ length: PAGES }, (_, index) => ({
    lines: [`Page ${index + 1} begins`, '湖水为什么变绿', 'and ends here'],
    ...KINDS[index % KINDS.length],
  }))
  writeFileSync(file, pdf(pages))
  mkdirSync(join(home, 'data'))
  // The book and the place where it was left are written before the application starts, and the
  // connection is closed, so that the application finds them as if from an earlier run.
  const { connection, insert } = await newestDatabase(join(home, 'data', 'tarnel-qox.db'))
  await insert('settings', [{ key: 'ui_language', value: 'en' }])
  await insert('books', [{ id: 'ponds', title: 'Ponds', format: 'pdf', file_path: file, created_at: 1 }])
  await insert('reading_progress', [{ book_id: 'ponds', cfi_position: 'page:31', progress_percent: 52 }])
  connection.close()
  app = await startApplication({ home })
  await app.page.getByRole('button', { name: 'Later' }).click()
})
afterAll(() => app?.stop())

test('a PDF opens on the page where it was left, also after several short visits', async () => {
  // A visit that saved a place slightly off would make the next one start from there. Over three
  // visits such errors add up until another page is on top.
  for (let times = 0; times < 3; times++) {
    await openPonds()
    await expect.poll(topPage).toBe(31)
    await app.page.getByRole('button', { name: 'Overview' }).click()
  }
  const saved = () => app.page.evaluate(() => window.velto.db.select('SELECT cfi_position FROM reading_progress'))
  // The whole table is compared, so a second row for the book would fail as well.
  await expect.poll(saved).toEqual([{ cfi_position: 'page:31' }])
})

test('the keys scroll, and only pages around the view are drawn', async () => {
  const { page } = app
  await openPonds()
  await page.keyboard.press('End')
  await page.getByText('Page 60 begins').waitFor()
  const drawn = await page.evaluate(() =>
    [...document.querySelectorAll('.pdf-page:has(canvas)')].map(({ id }) => Number(id.slice('pdf-page-'.length))),
  )
  // Pages 1 to 3 and 55 to 60 may be drawn. A canvas left on page 31, where the book opens, would
  // fail.
  expect(drawn.filter((number) => number > 3 && number < 55)).toEqual([])
})

test('text is selected from one page to the next, and copied with its source', async () => {
  const { page } = app
  await openPonds()
  // The box is measured in the window, as the mouse needs it. A line without a box throws, which
  // makes the surrounding wait begin another attempt.
  const boxOf = async (number: number, text: string) => {
    const box = await page.locator(`#pdf-page-${number}`).getByText(text).boundingBox()
    if (!box) throw new Error(`"${text}" is not on page ${number}`)
    return { left: box.x, right: box.x + box.width, middle: box.y + box.height / 2 }
  }
  // The reader may still be on its way to the old place, so a drag that has missed the lines begins anew.
  await vi.waitFor(async () => {
    // Each attempt scrolls and measures again, because positions from before a jump of the reader
    // are worthless.
    await page.locator('#pdf-page-35').evaluate((element) => element.scrollIntoView())
    const [first, last] = [await boxOf(35, '湖水为什么变绿'), await boxOf(36, 'Page 36 begins')]
    // The drag goes from the margin before one line to the empty space behind another.
    await page.mouse.move(first.left - 20, first.middle)
    await page.mouse.down()
    await page.mouse.move(last.right + 60, last.middle, { steps: 10 })
    await page.mouse.up()
    // The button appears once text is selected. Its short timeout leaves time for several attempts
    // within the 30 seconds.
    await page.getByRole('button', { name: 'Translate' }).waitFor({ timeout: 3000 })
  }, 30_000)

  // The event is made by hand with a data store of its own. So the test can read what the reader's
  // handler puts there, without the clipboard of the system. It starts at the selection and
  // bubbles up to the handler.
  const copied = await page.evaluate(() => {
    const clipboardData = new DataTransfer()
    const copy = new ClipboardEvent('copy', { clipboardData, bubbles: true })
    getSelection()?.anchorNode?.parentElement?.dispatchEvent(copy)
    return [clipboardData.getData('text/plain'), JSON.parse(clipboardData.getData('application/x-quillmere-ref'))]
  })
  // The drag begins at the second line of page 35, so that page's first line is missing here. All
  // blocks carry the position of the page where the selection begins, also the line from page 36.
  const lines = ['湖水为什么变绿', 'and ends here', 'Page 36 begins']
  expect(copied).toEqual([
    lines.join('\n'),
    { v: 1, kind: 'book', bookId: 'ponds', blocks: lines.map((text) => ({ position: 'page:35', text })) },
  ])
})

test('a page grows when the user enlarges the window, although the sidebar takes more of it', async () => {
  const { page } = app
  await openPonds()
  // The width is counted in pixels of the screen. Under a zoom a page can take fewer CSS pixels
  // and still look larger: 600 at a ratio of 1.5 are 900 on the screen.
  const pageWidth = () =>
    page.evaluate(() => Number(document.querySelector('.pdf-page')?.getBoundingClientRect().width) * devicePixelRatio)
  const before = await pageWidth()
  // So the browser's zoom shows itself to the page. Its keys do not reach a window that is driven by a test.
  const { width, height } = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  const driver = await page.context().newCDPSession(page)
  // A window 1200 wide becomes one of 800 CSS pixels at a ratio of 1.5, so its size on the screen
  // stays the same while everything in it grows.
  await driver.send('Emulation.setDeviceMetricsOverride', {
    width: Math.round(width / 1.5),
    height: Math.round(height / 1.5),
    deviceScaleFactor: 1.5,
    mobile: false,
  })
  // The zoom is 1.5, but a growth of more than 1.2 is enough, since the sidebar grows too and
  // leaves less room for the page.
  await expect.poll(pageWidth).toBeGreaterThan(before * 1.2)
  await driver.send('Emulation.clearDeviceMetricsOverride')
  await page.getByRole('button', { name: 'Overview' }).click()
})

test('a file that has been moved away says so', async () => {
  // The file does not come back, so tests that open the book have to stand above this one.
  renameSync(join(app.home, 'Ponds.pdf'), join(app.home, 'Elsewhere.pdf'))
  // No page will be drawn, so openPonds would wait in vain for a canvas.
  await choosePonds()
  await app.page.getByText('Failed to load: The source file is unavailable').waitFor()
})

/**
 * Returns as soon as one page is drawn. The reader may still be scrolling to the saved place then.
 */
async function openPonds(): Promise<void> {
  await choosePonds()
  await app.page.locator('.pdf-page canvas').first().waitFor()
}

async function choosePonds(): Promise<void> {
  await app.page.getByRole('button', { name: 'Sources', exact: true }).click()
  await app.page.getByText('Ponds', { exact: true }).click()
}

/** Returns the number of the first page in sight. */
function topPage(): Promise<number> {
  return app.page.evaluate(() => {
    const pages = [...document.querySelectorAll('.pdf-page')]
    const top = pages[0]?.parentElement?.getBoundingClientRect().top ?? 0
    // If the first 30 pages end above the view, the index found is 30 and the result 31. Without
    // any page the index is -1 and the result 0, so a poll keeps waiting.
    return 1 + pages.findIndex((page) => page.getBoundingClientRect().bottom > top)
  })
}
