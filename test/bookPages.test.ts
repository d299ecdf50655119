// The pages of books, which only a real window can lay out: in several scripts, in one huge chapter, and hostile ones.

import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { newestDatabase } from '@quillmere/core/db/testing/databaseAt.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type EpubOptions, epub } from '../tools/books.ts'
import { type RunningApplication, startApplication } from './application.ts'

/**
 * Both ends are inclusive, so 21 to 50 gives 30 paragraphs. The number that opens a paragraph is
 * what readThrough() parses to tell which paragraphs are on a page.
 */
const paragraphs = (from: number, to: number, text: string) =>
  Array.from({ length: to - from + 1 }, (_, index) => `<p>${from + index} ${text}</p>`).join('')

const lake = 'Standing on the smooth sandy beach at the east end of the pond, I have seen whence came the expression. '
const cat = '<ruby>吾輩<rt>わがはい</rt></ruby>は猫である。名前はまだ無い。どこで生れたかとんと見当がつかぬ。'.repeat(3)
const river = 'كان النهر واسعا يسكنه السمك والطيور وكان الناس يأتون إليه كل صيف '.repeat(4)

/**
 * The key of a book becomes its title, its row id and its file name, and open() clicks it as exact
 * text, so it has to be a valid file name and unique on the screen. The numbering of the English
 * book runs on from its first chapter to its second, which lets one ascending list check both. The
 * attempts in the hostile book leave a trace that its test looks for: a "harm" property on the
 * window, a request, or a replaced document.
 */
const books: Record<string, EpubOptions> = {
  English: { pages: [paragraphs(1, 20, lake.repeat(4)), paragraphs(21, 50, lake)] },
  Japanese: {
    language: 'ja',
    pageDirection: 'rtl',
    pages: [{ head: '<style>html { writing-mode: vertical-rl }</style>', body: paragraphs(1, 50, cat) }],
  },
  Arabic: {
    language: 'ar',
    pages: [{ head: '<style>body { direction: rtl }</style>', body: paragraphs(1, 50, river) }],
  },
  paragraph: { pages: [`<p>${lake.repeat(100)}</p>`] },
  wide: { pages: [`<div style="min-width: 3000px">${paragraphs(1, 5, lake.repeat(4))}</div>`] },
  table: { pages: [`<table>${`<tr>${'<td>Mississippi-Missouri</td>'.repeat(9)}</tr>`.repeat(90)}</table>`] },
  // This chapter is too long to be laid out at once.
  dictionary: { pages: [`<div>${paragraphs(1, 150, lake.repeat(20))}</div>`] },
  hostile: {
    pages: [
      {
        head: `<meta http-equiv="refresh" content="0;url=https://outside.test/"/>
          <link rel="stylesheet" href="https://outside.test/a.css"/>`,
        body: `<script>parent.harm = 'script'</script><p onclick="parent.harm = 'handler'" id="text">1 Text</p>
          <img src="https://outside.test/a.png" onerror="parent.harm = 'picture'"/>
          <iframe src="/index.html"></iframe><iframe srcdoc="&lt;script&gt;top.harm = 'frame'&lt;/script&gt;"></iframe>
          <form action="https://outside.test/"><button>Send</button></form>
          <a href="javascript:parent.harm = 'link'">Script</a> <a target="_top" href="https://outside.test/">Out</a>
          <a href="missing.xhtml">Missing</a> <a href="missing.xhtml"><p>Paragraph</p></a>`,
      },
    ],
  },
}

let app: RunningApplication

// The books and the language must be in the database before the application starts. The language
// is fixed because the tests find buttons by their English names.
beforeAll(async () => {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-pages-'))
  mkdirSync(join(home, 'data'))
  const database = await newestDatabase(join(home, 'data', 'tarnel-qox.db'))
  await database.insert('settings', [{ key: 'ui_language', value: 'en' }])
  for (const [title, options] of Object.entries(books)) {
    const file = join(home, `${title}.epub`)
    writeFileSync(file, epub({ title, ...options }))
    await database.insert('books', [{ id: title, title, file_path: file, created_at: 1 }])
  }
  database.connection.close()
  app = await startApplication({ home })
  // Local storage belongs to the loaded page, so the flag can only be set once the window is up.
  // The reload then starts the page with the flag in place.
  await app.page.evaluate(() => localStorage.setItem('velto.onboarding.keys.seen', '1'))
  await app.page.reload()
})
// If the setup failed before the application started, app is still undefined, and a plain call
// would add a second error to the real one.
afterAll(() => app?.stop())

async function open(title: string): Promise<void> {
  await app.page.getByRole('button', { name: 'Sources' }).click()
  await app.page.getByText(title, { exact: true }).click()
  await app.page.waitForFunction(() =>
    [...document.querySelectorAll('iframe')].some((frame) => frame.checkVisibility({ visibilityProperty: true })),
  )
}

/** Turns pages until the last one. Returns the numbers of the paragraphs on each page. */
function readThrough(key: string): Promise<number[][]> {
  // The whole loop runs inside the window, so it can watch the pages frame by frame. It begins at
  // whichever page is open and lists that one first. A paragraph that spans two pages is listed on
  // both.
  return app.page.evaluate(async (key) => {
    const frames = () => [...document.querySelectorAll('iframe')]
    // With this option a frame hidden by CSS visibility does not count as visible, so of several
    // iframes the one on view is found. It is looked up anew at each use because a turn may bring
    // another frame to the front.
    const shown = () =>
      frames().find((frame) => frame.checkVisibility({ visibilityProperty: true })) as HTMLIFrameElement
    const root = () => shown().contentDocument?.documentElement as HTMLElement
    function paragraphs(): number[] {
      const { clientWidth, clientHeight } = shown()
      // A paragraph broken across pages has one rectangle per fragment, so it counts on a page if
      // one fragment lies there. The margin of one pixel leaves out fragments that merely touch
      // the edge: in a frame 800 wide, one that starts at 799.5 belongs to the next page.
      const isSeen = ({ left, right, top, bottom }: DOMRect) =>
        right > 1 && left < clientWidth - 1 && bottom > 1 && top < clientHeight - 1
      return [...root().querySelectorAll('p')]
        .filter((paragraph) => [...paragraph.getClientRects()].some(isSeen))
        .map(({ textContent }) => Number.parseInt(textContent, 10))
    }
    // A turn may show another frame or scroll along either axis, depending on the writing
    // direction, so a change in one of these values is enough to count as a turn.
    const place = () => [frames().indexOf(shown()), root().scrollLeft, root().scrollTop, paragraphs()].join()

    const pages = [paragraphs()]
    for (;;) {
      const before = place()
      document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
      // Waits for at least one frame, since a key that is pressed during a turn is dropped.
      for (let wait = 0; wait === 0 || (wait < 30 && place() === before); wait++) {
        await new Promise(requestAnimationFrame)
      }
      // The key has changed nothing, even after up to 30 frames, so this is the last page in that
      // direction.
      if (place() === before) return pages
      pages.push(paragraphs())
    }
  }, key)
}

test.each([
  ['English', 50],
  ['Japanese', 50],
  ['Arabic', 50],
  ['dictionary', 150],
])(
  'every paragraph of the book "%s" is on a page, in order, and turning back shows the same pages',
  {
    timeout: 60_000,
  },
  async (title, count) => {
    await open(title)
    const pages = await readThrough('ArrowRight')
    // A set keeps the order of first appearance, so pages [1, 2] and [2, 3] become 1, 2, 3. A gap
    // or a swapped paragraph still fails.
    expect([...new Set(pages.flat())]).toEqual(Array.from({ length: count }, (_, index) => index + 1))
    // With fewer than five pages, the comparison of turning forth and back would prove little.
    expect(pages.length).toBeGreaterThan(4)
    // The first pass ended on the last page, so this one starts there and lists the pages
    // backwards. The right arrow leads forward in all four books, also in those that run from
    // right to left.
    expect((await readThrough('ArrowLeft')).reverse()).toEqual(pages)
  },
)

test('text that wants to be wider than the page is broken at its edge', async () => {
  await open('wide')
  // The paragraph's edge is measured from the left edge of the frame, so a positive result is the
  // number of pixels cut off. If the paragraph is missing the result is NaN, which fails the check
  // too.
  const overhang = await bookFrame().evaluate((element) => {
    const { contentDocument, clientWidth } = element as HTMLIFrameElement
    return Number(contentDocument?.querySelector('p')?.getBoundingClientRect().right) - clientWidth
  })
  expect(overhang).toBeLessThanOrEqual(0)
})

test('a table wider than the page is drawn just as wide as the page, although it goes on for several', async () => {
  await open('table')
  const [table, page] = await bookFrame().evaluate((element) => {
    // The first rectangle is the part of the table on its first page. The bounding box would
    // enclose the parts on all its pages and be far wider.
    const { contentDocument, clientWidth } = element as HTMLIFrameElement
    return [Number(contentDocument?.querySelector('table')?.getClientRects()[0]?.width), clientWidth]
  })
  expect(table).toBeLessThanOrEqual(page)
  // The table may not be shrunk either: on a page 800 wide it has to measure more than 720.
  expect(table).toBeGreaterThan(page * 0.9)
})

const bookFrame = () => app.page.locator('[data-embedded-reader] iframe').first()

/** Returns the selected text and the distance to which the pages are turned. */
const selected = () =>
  bookFrame().evaluate((element) => {
    const { contentDocument } = element as HTMLIFrameElement
    return [contentDocument?.getSelection()?.toString(), contentDocument?.documentElement.scrollLeft]
  })

/** Waits until the cover has gone. Returns the place of the book's page in the window. */
async function pageBox() {
  // Playwright hovers only once the frame itself would receive the pointer, so this waits as long
  // as something lies over it.
  await bookFrame().hover()
  return (await bookFrame().boundingBox()) as { x: number; y: number; width: number }
}

test('a click at the edge of a page only turns it, and a double click beside it selects nothing', async () => {
  const { page } = app
  await open('English')
  const { x, y, width } = await pageBox()
  // This is the last column of pixels inside the frame. One turn scrolls the book by exactly the
  // width of the frame.
  await page.mouse.click(x + width - 1, y + 200)
  await expect.poll(async () => (await selected())[1]).toBe(width)
  // Leaves time for a late selection or a second turn to show before the state is compared again.
  await page.waitForTimeout(100)
  expect(await selected()).toEqual(['', width])
  // A selection around the frame would lie over the whole page.
  await page.mouse.dblclick(x + width + 60, y + 200)
  expect(await page.evaluate(() => getSelection()?.type)).not.toBe('Range')
})

test('the keyboard extends a selection without turning back', async () => {
  const { page } = app
  // The browser would scroll to the page on which the paragraph began.
  await open('paragraph')
  // The book is a single paragraph that runs over several pages. After one turn the selection
  // therefore starts on a page where the paragraph does not begin.
  const { x, y, width } = await pageBox()
  await page.keyboard.press('ArrowRight')
  await expect.poll(selected).toEqual(['', width])
  await page.mouse.dblclick(x + width / 2, y + 15)
  await page.getByRole('toolbar', { name: 'Selection' }).waitFor()
  const [word] = await selected()
  await page.keyboard.press('Shift+ArrowRight')
  await page.keyboard.press('Shift+ArrowRight')
  await page.waitForTimeout(600) // the browser scrolls, and the actions follow, a moment later
  // Two key presses add two characters, whatever they are: "pond" would become "pond, ". The
  // unchanged distance shows that the page has stayed.
  expect(await selected()).toEqual([expect.stringMatching(`^${word}..$`), width])
})

test('a hostile book runs no script, fetches nothing and cannot replace the page', async () => {
  const { page } = app
  const asked: string[] = []
  // Listening starts before the book is opened, so that requests made while it loads are caught,
  // and after the application has loaded, so that its own page is not among them.
  page.on('request', (request) => asked.push(request.url()))
  const address = page.url()
  await open('hostile')
  const state = await page.evaluate(async () => {
    const frame = document.querySelector<HTMLIFrameElement>('[data-embedded-reader] iframe')
    const inside = frame?.contentDocument
    // The elements come from the document that was open at first. The pause gives the effect of
    // one click time to happen before the next. If a click or the refresh replaced the document,
    // the comparison with "inside" below would show it.
    for (const element of inside?.querySelectorAll<HTMLElement>('p, a, button') ?? []) {
      element.click()
      await new Promise((resolve) => setTimeout(resolve, 100))
    }
    // A window can be read like an array of its child frames, so this list holds the book's window
    // and those of the iframes directly in it.
    const windows = [frame?.contentWindow, ...Array.from(frame?.contentWindow ?? [])]
    return {
      harm: 'harm' in window,
      isStill: frame?.contentDocument === inside && inside?.getElementById('text')?.textContent === '1 Text',
      hasBridge: windows.some((window) => window && 'velto' in window),
    }
  })
  expect(state).toEqual({ harm: false, isStill: true, hasBridge: false })
  expect([page.url(), asked.filter((url) => url.includes('outside') || url.includes('index.html'))]).toEqual([
    address,
    [],
  ])
})
