// What every reader has to get right in the real window: the keys, jumps to a cited place, and damaged or hostile
// files.

import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { epub } from '../tools/books.ts'
import { pdf } from '../tools/pdfs.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

const PATIENCE = { timeout: 20_000 }
const lake = 'Standing on the smooth sandy beach at the east end of the pond, I have seen whence came the expression. '
/**
 * The index is handed to the text, and the callers put it first. So the first word of a paragraph
 * tells which one is in sight.
 */
const paragraphs = (count: number, text: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => `<p>${text(index)}</p>`).join('')
/**
 * Latin-1 maps each byte to one character and back, so a binary file can be changed as a string
 * without damage to the rest.
 */
const latin1 = (bytes: Uint8Array) => Buffer.from(bytes).toString('latin1')

/**
 * In "Traps.epub" the form's fields hide its own properties of the same names, so form.parentNode
 * is an input. "Survey.pdf" has 300 pages of two heights, and its first is a scan. "Million.pdf"
 * has two real pages, but its tree claims 999999 for the first branch and a million in all.
 */
const FILES = {
  'Chapters.epub': epub({
    pages: ['<p>One <a href="https://a.org/ice">web</a></p>', '<p>Two</p>', '<p>Three</p>', '<p>Four</p>'],
  }),
  'Novel.epub': epub({ pages: ['<p>Cover</p>', paragraphs(200, (index) => `${index} ${lake.repeat(4)}`)] }),
  'Traps.epub': epub({
    pages: [
      '<p>Form</p><form onclick="x"><input name="parentNode"/><input name="removeAttributeNode"/>words</form>',
      `<p>Drawing</p><svg xmlns="http://www.w3.org/2000/svg" width="600" height="300"><defs>
        <a id="link" href="about:blank"><rect width="600" height="300"/></a></defs><use href="#link"/></svg>`,
      `<p>Deep</p>${'<div>'.repeat(4000)}words${'</div>'.repeat(4000)}`,
    ],
  }),
  'Survey.pdf': pdf([
    { isScanned: true },
    ...Array.from({ length: 299 }, (_, index) => ({
      lines: [`Page ${index + 2} begins`, '湖水为什么变绿'],
      height: index % 3 === 0 ? 400 : 842,
    })),
  ]),
  // The first branch of this PDF's tree of pages claims all but the last page.
  'Million.pdf': Buffer.from(
    latin1(pdf([{ lines: ['First'] }, { lines: ['Last'] }])).replace(
      '/Count 2 /Kids [8 0 R',
      '/Count 1000000 /Kids [<< /Type /Pages /Count 999999 /Kids [8 0 R] >>',
    ),
    'latin1',
  ),
  'Damaged.pdf': 'no document',
  'Damaged.epub': 'no book',
  'Empty.epub': epub({ pages: [] }),
}
/**
 * Each place is a book and an encoded position: "para%3A300" is paragraph 300, and "para%3A0%2E5"
 * the middle of paragraph 0. That dot is encoded because idOf replaces the first dot of the whole
 * text. In the EPUB position, 6/4 is the second page of the book, and elements count in even
 * numbers, so 302 is the 151st paragraph, whose index is 150.
 */
const PLACES = {
  near: 'Essay?pos=para%3A300',
  far: 'Essay?pos=para%3A1400',
  line: 'Poems?pos=para%3A0%2E5',
  page: 'Survey.pdf?pos=page%3A250',
  passage: `Novel.epub?pos=${encodeURIComponent('epubcfi(/6/4!/4/302/1:0)')}`,
}

const folder = mkdtempSync(join(tmpdir(), 'quillmere-readers-'))
const openedLinks = join(folder, 'opened')
/**
 * Errors from all tests are gathered here, and the last test expects none.
 */
const errors: string[] = []
let wiki: WikiWindow
let page: Page

beforeAll(async () => {
  // The file exists from the start, so reading it before a link is opened gives an empty text and
  // no error.
  writeFileSync(openedLinks, '')
  // On Linux xdg-open hands an address to the user's browser. This script takes its place and
  // writes the address down, one per line.
  writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" >> ${openedLinks}\n`, { mode: 0o755 })
  // Every book gets this table of contents. Its one entry points to the first page, which the
  // first test jumps back to.
  const toc = JSON.stringify([{ id: 'one', label: 'Page 1', href: 'page-1.xhtml', subitems: [] }])
  const books = Object.entries(FILES).map(([name, content]) => {
    writeFileSync(join(folder, name), content)
    // The ending of the name gives the format, so the damaged files reach the reader that their
    // names promise.
    const format = name.split('.')[1] ?? ''
    return { id: idOf(name), title: name, file_path: join(folder, name), format, toc, total_chars: 1, created_at: 1 }
  })
  // The blank line after each citation makes it a paragraph of its own, in which the test finds it
  // by its name.
  const citations = Object.entries(PLACES).map(([name, place]) => `Cited ${name} [[book:${idOf(place)}]]\n\n`)
  // The folder comes first in the path, so the script above is found before the system's own
  // xdg-open.
  wiki = await startWithWiki({
    env: { PATH: folder + delimiter + process.env.PATH },
    files: { 'concepts/Places.md': citations.join('') },
    rows: {
      books: [
        ...books,
        { id: 'Essay', title: 'Essay', file_path: 'https://a.org/1', format: 'article', created_at: 1 },
        { id: 'Poems', title: 'Poems', file_path: '/poems.txt', format: 'article', created_at: 1 },
      ],
      // These paragraphs are far taller than the article reader estimates before it draws them.
      content_raw: [
        { book_id: 'Essay', raw_text: paragraphs(1500, (index) => `${index} ${lake.repeat(12)}`) },
        { book_id: 'Poems', raw_text: '床前明月光\n疑是地上霜\n\n'.repeat(300) },
      ],
    },
  })
  page = wiki.app.page
  // This covers the waits of the browser driver. The polls of the test runner do not know it and
  // get PATIENCE themselves.
  page.setDefaultTimeout(PATIENCE.timeout)
  page.on('pageerror', ({ message }) => errors.push(message))
})
afterAll(async () => {
  // The application goes first, since its books and the script for links lie in the folder.
  await wiki?.app.stop()
  rmSync(folder, { recursive: true })
})

/**
 * Replaces the first dot alone, which is enough for a file name. The hook above can use this
 * constant, since it runs after the whole module has been evaluated.
 */
const idOf = (name: string) => name.replace('.', '-')
/**
 * Screens that are out of sight may keep buttons of the same name in the document.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true }).filter({ visible: true })

/**
 * Starts from the list of sources, so a test does not depend on which book the one before has left
 * open.
 */
async function open(title: string): Promise<void> {
  await button('Sources').click()
  await page.getByText(title, { exact: true }).click()
}

/** Opens the menu of the source and closes it, which gives the focus to the menu's button. */
async function closeMenu(title: string, close: () => Promise<void>): Promise<void> {
  await button(`More actions: ${title}`).click()
  // A key pressed before the menu is there would go to the reader instead. Likewise the caller's
  // next key could go to the menu if this did not wait until it has gone.
  await page.getByRole('menu').waitFor()
  await close()
  await page.getByRole('menu').waitFor({ state: 'detached' })
}
const pressEscape = () => page.keyboard.press('Escape')

/** Returns the frame of the book's page that is in sight. No script of the test may run inside it. */
const bookFrame = () => page.locator('[data-embedded-reader] iframe').filter({ visible: true })

/** Returns the first words of the paragraphs in sight. */
const inBook = () =>
  bookFrame().evaluate(({ contentDocument, clientWidth }: HTMLIFrameElement) =>
    [...(contentDocument?.querySelectorAll('p') ?? [])]
      .filter((paragraph) => [...paragraph.getClientRects()].some(({ left }) => left >= 0 && left < clientWidth))
      .map(({ textContent }) => textContent.split(' ')[0]),
  )

/**
 * Compares the first paragraph in sight. The poll gives the page time to turn, and a key that does
 * nothing ends in a timeout.
 */
async function turnTo(first: string, key = 'ArrowRight'): Promise<void> {
  await page.keyboard.press(key)
  await expect.poll(async () => (await inBook())[0], PATIENCE).toBe(first)
}

/** Waits until the cover has gone. Returns the position of the book's page in the window. */
async function bookBox() {
  // A hover waits until the frame itself would receive the pointer, which it does not while
  // something covers it.
  await bookFrame().hover()
  return bookFrame().evaluate((frame) => frame.getBoundingClientRect().toJSON() as DOMRect)
}

async function clickInBook(selector: string): Promise<void> {
  // The element's box is measured inside the frame, the mouse moves in the window. So a link 20
  // pixels into a frame that begins at 300 lies at 320, and half its size leads to its middle.
  const { x, y } = await bookBox()
  const box = await bookFrame().evaluate(
    ({ contentDocument }: HTMLIFrameElement, selector) =>
      contentDocument?.querySelector(selector)?.getBoundingClientRect().toJSON() as DOMRect,
    selector,
  )
  await page.mouse.click(x + box.x + box.width / 2, y + box.y + box.height / 2)
}

test('after a click into a book the page keys work in every chapter, and a web link opens outside', async () => {
  await open('Chapters.epub')
  await clickInBook('a')
  // The whole file is compared, so a link that opened twice would fail.
  await expect.poll(() => readFileSync(openedLinks, 'utf8'), PATIENCE).toBe('https://a.org/ice\n')
  // After the click the focus is inside the book. Each chapter is a document of its own, so the
  // keys have to work again after every turn.
  await turnTo('Two')
  await turnTo('Three')
  await button('Contents').click()
  await button('Page 1').click()
  await expect.poll(inBook, PATIENCE).toEqual(['One'])
  // Now the focus is on a button outside the book, and the arrow key still has to turn the page.
  await closeMenu('Chapters.epub', pressEscape)
  await turnTo('Two')
})

test('quick clicks at the edge turn a page each, also on words, and elsewhere they select one', async () => {
  await open('Novel.epub')
  const { x, y, width } = await bookBox()
  // The book opens where it was left, which is the cover only on the first visit.
  if ((await inBook())[0] === 'Cover') await turnTo('0')
  /** The driver's own clicks wait for a timer in every frame, and no timer runs in the frame of a book. */
  const session = await page.context().newCDPSession(page)
  // The share is the place across the page, from 0 at the left edge to 1 at the right. The rising
  // click count makes the browser take the series for a double or triple click, which would
  // normally select text.
  async function click(share: number, times: number): Promise<void> {
    for (let clickCount = 1; clickCount <= times; clickCount++) {
      for (const type of ['mousePressed', 'mouseReleased'] as const)
        await session.send('Input.dispatchMouseEvent', {
          type,
          x: x + share * width,
          y: y + 200,
          button: 'left',
          clickCount,
        })
      await page.waitForTimeout(100)
    }
  }
  const pageNumber = () =>
    bookFrame().evaluate(({ contentDocument, clientWidth }: HTMLIFrameElement) =>
      Math.round((contentDocument?.documentElement.scrollLeft ?? 0) / clientWidth),
    )
  const before = await pageNumber()
  // Four clicks on the right go four pages on, and two on the left go two back, which leaves two.
  // None may be lost as part of a double click.
  await click(0.9, 4)
  expect(await pageNumber()).toBe(before + 4)
  await click(0.1, 2)
  expect(await pageNumber()).toBe(before + 2)
  // A quarter of the width is no longer the edge: here a double click selects a word, and the page
  // stays.
  await click(0.25, 2)
  await button('Translate').waitFor()
  expect(await pageNumber()).toBe(before + 2)
})

test.each([30, 450])('a drag that ends %i px beside the column selects only what is in sight', async (distance) => {
  await open('Novel.epub')
  const { x, y, right } = await bookBox()
  if ((await inBook())[0] === 'Cover') await turnTo('0')
  const before = await inBook()
  // The driver's own drag waits for a timer in every frame, and no timer runs in the frame of a book.
  const session = await page.context().newCDPSession(page)
  const mouse = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', x: number, y: number) =>
    session.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount: 1 })
  await mouse('mousePressed', x + 100, y + 50)
  for (let step = 0; step < 20; step++)
    await mouse('mouseMoved', step < 2 ? x + 200 + step : right + distance + step, y + 200)
  await mouse('mouseReleased', right + distance + 19, y + 200)
  await button('Translate').waitFor()
  const isInSight = await bookFrame().evaluate(({ contentDocument, clientWidth }: HTMLIFrameElement) => {
    // Without a selection left is -1, so the answer is false. Otherwise the selection's box has to
    // lie within the width of the page.
    const { left = -1, right = 0 } = contentDocument?.getSelection()?.getRangeAt(0).getBoundingClientRect() ?? {}
    return left >= 0 && right <= clientWidth
  })
  // The browser likes to scroll towards a drag that leaves the view. The same paragraphs as before
  // must still be in sight.
  expect([isInSight, await inBook()]).toEqual([true, before])
})

test('form fields with the names of DOM properties, deep nesting and a link in a drawing break no book', async () => {
  await open('Traps.epub')
  await expect.poll(inBook, PATIENCE).toEqual(['Form'])
  await clickInBook('p')
  await turnTo('Drawing')
  // The drawing shows its link through a reference. If the click were followed, the frame would
  // lose the book, and the next key could not reach the last chapter.
  await clickInBook('use')
  await turnTo('Deep')
  await turnTo('Drawing', 'ArrowLeft')
})

test.each(['Essay', 'Survey.pdf'])('the page keys scroll "%s" after a press on a tool or in a menu', async (title) => {
  await open(title)
  const text = page.locator('[data-page-keys]')
  // The element that scrolls must have the focus itself, since the browser sends the page keys to
  // the focused element.
  const expectFocus = () =>
    expect.poll(() => text.evaluate((element) => element === document.activeElement), PATIENCE).toBe(true)
  async function expectScrolling(): Promise<void> {
    const before = await text.evaluate(({ scrollTop }) => scrollTop)
    await page.keyboard.press('PageDown')
    // The step has to be more than 300 pixels, which tells a page from the small step of an arrow
    // key.
    await expect.poll(() => text.evaluate(({ scrollTop }) => scrollTop), PATIENCE).toBeGreaterThan(before + 300)
  }
  await text.waitFor()
  // The press moves the focus to the button, and the reader has to take it back. The Escape
  // further down leaves the focus mode again.
  await button('Focus mode').click()
  await expectFocus()
  await expectScrolling()
  await pressEscape()
  await closeMenu(title, pressEscape)
  await expectScrolling()
  // Choosing an entry closes the menu in another way than Escape does, so the focus is tested
  // after both.
  await closeMenu(title, () => page.getByRole('menuitem', { name: 'Copy ID' }).click())
  await expectScrolling()
  // The rest concerns the dialog with the reading settings, which is tested with the article
  // alone.
  if (title !== 'Essay') return
  await button('Reading settings').click()
  await page.getByRole('dialog').waitFor()
  await pressEscape()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await expectFocus()
  await expectScrolling()
})

test('a text of short lines, which is a single paragraph, opens again where the user has stopped', async () => {
  const text = page.locator('[data-page-keys]')
  const distance = () => text.evaluate(({ scrollTop }) => scrollTop)
  await open('Poems')
  await text.evaluate((element) => element.scrollTo(0, 4000))
  const saved = () => page.evaluate(() => window.velto.db.select('SELECT cfi_position AS place FROM reading_progress'))
  // The place must be a fraction of paragraph 0, such as "para:0.4". The number of the paragraph
  // alone would lead back to the top. The poll also makes sure that the place is saved before
  // another text opens.
  await expect.poll(saved, PATIENCE).toContainEqual({ place: expect.stringMatching(/^para:0\.[1-9]/) })
  // Another text in between makes the reader open the poems anew instead of just keeping them on
  // screen.
  await open('Essay')
  await open('Poems')
  await expect.poll(async () => Math.abs((await distance()) - 4000), PATIENCE).toBeLessThan(5)
})

test('a PDF uses our own fonts, is no scan because of its cover, and Control+A selects one page', async () => {
  // The wait begins before the PDF opens, or the request could be over before anybody listens.
  const font = page.context().waitForEvent('request', (request) => request.url().includes('/standard_fonts/'))
  await open('Survey.pdf')
  await font
  await page.locator('#pdf-page-3').evaluate((element) => element.scrollIntoView())
  await page.getByText('Page 3 begins').waitFor()
  // The lines of a page may appear after its frame, so the keys are pressed again until the
  // selection holds both lines of page 3 and nothing of its neighbours.
  await vi.waitFor(async () => {
    await page.keyboard.press('Control+a')
    expect(await page.evaluate(() => getSelection()?.toString().trim())).toBe('Page 3 begins\n湖水为什么变绿')
  }, PATIENCE)
  // The first page is an image without text, but the others have text, so the notice for scans
  // must be absent.
  expect(await page.getByText('This PDF is a scan').count()).toBe(0)
})

test.each([
  ['Essay', /^0 Standing/],
  ['Survey.pdf', 'Page 2 begins'],
])('in "%s" the actions follow a selection that the keyboard changes', async (title, words) => {
  await open(title)
  // Earlier tests have left both texts further down. In the PDF the first words are on page 2, as
  // page 1 is a scan.
  await page.locator('[data-page-keys]').press('Home')
  await page.getByText(words).dblclick({ position: { x: 25, y: 10 } })
  await button('Translate').waitFor()
  // Takes the last letter from the word that the double click has selected: "Standing" becomes
  // "Standin", and "Page" becomes "Pag".
  await page.keyboard.press('Shift+ArrowLeft')
  await page.waitForTimeout(200) // the actions stay as they are until the key is released
  const selected = (await page.evaluate(() => getSelection()?.toString())) ?? ''
  expect(selected).toMatch(/^(Standin|Pag)$/)
  await button('Translate').click()
  // The panel has to show the shortened word exactly. If the actions had kept the first selection,
  // it would show the whole word.
  await page.getByRole('region', { name: 'Translate' }).getByText(selected, { exact: true }).waitFor()
})

test('a PDF that claims a million pages opens, and says that they are not all shown', async () => {
  await open('Million.pdf')
  await page.getByText('Only the first 20000 are shown').waitFor()
})

// The first two are no documents at all. The third is a proper EPUB without a single page, which
// has to end in the same message.
test.each(['Damaged.pdf', 'Damaged.epub', 'Empty.epub'])('the reader says that %s is damaged', async (title) => {
  await open(title)
  await page.getByText('Failed to load: The source file is damaged').waitFor()
})

/** Returns whether the element begins in the view, and stays there while the parts around it take their sizes. */
const staysInView = (selector: string) =>
  page.locator(selector).evaluate(async (element) => {
    // Twenty frames in a row have to pass. A place that is right at first and then pushed away
    // gives false, and the caller's poll tries again.
    for (let frame = 0; frame < 20; frame++) {
      await new Promise(requestAnimationFrame)
      const distance = element.getBoundingClientRect().top
      const view = element.closest('[data-page-keys]')?.getBoundingClientRect() as DOMRect
      // The element may begin at most 1 pixel above the view, which allows for rounding, and has
      // to begin at least 100 pixels before its lower edge, so that some of it can be read.
      if (distance < view.top - 1 || distance > view.bottom - 100) return false
    }
    return true
  })

test.each([
  ['near', () => staysInView('[data-para-index="300"]')],
  ['far', () => staysInView('[data-para-index="1400"]')],
  // The poems are one paragraph, and this line stands in its middle.
  [
    'line',
    () =>
      page
        .locator('[data-page-keys]')
        .evaluate(({ scrollTop, scrollHeight }) => Math.abs(scrollTop / scrollHeight - 0.5) < 0.05),
  ],
  ['page', () => staysInView('#pdf-page-250')],
  ['passage', async () => (await inBook()).includes('150')],
])('a citation leads to its place: %s', async (name, isThere) => {
  // The citations stand on a page of the wiki, so each case returns there first and then follows
  // its own link into a reader.
  await wiki.open('Places')
  await page
    .locator('p', { hasText: `Cited ${name}` })
    .filter({ visible: true })
    .locator('[aria-label]')
    .first()
    .click()
  await expect.poll(isThere, PATIENCE).toBe(true)
})

test('a PDF that is closed while it opens raises no error', async () => {
  await button('Sources').click()
  // The first bytes of the PDF never come, so it is still opening.
  await page.evaluate(() => {
    // The original method is kept for all other messages. Those with a chunk are dropped, and a
    // mark on the body shows that one was due. The change stays in the window, so tests that open
    // a PDF have to stand above.
    const { postMessage } = Worker.prototype
    Worker.prototype.postMessage = function (this: Worker, message, transfer) {
      if (message?.chunk) document.body.dataset.isWithheld = ''
      else postMessage.call(this, message, transfer as never)
    }
  })
  await open('Survey.pdf')
  // Closing any earlier could miss the moment in question: the mark proves that the PDF is being
  // opened and waits for its bytes.
  await page.locator('body[data-is-withheld]').waitFor()
  await button('Sources').click()
  // Closing has to end the worker too, although the PDF has not finished opening.
  await expect.poll(() => page.workers().length, PATIENCE).toBe(0)
  expect(errors).toEqual([])
})
