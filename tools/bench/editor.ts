// How long a writer waits: for a page to open, for a key, and for "[[" in a large library.

import type { Page } from 'playwright-core'
import { startWithWiki } from '../../test/wikiWindow.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'
import { makeFilesOld } from './oldFiles.ts'
import { BROWSER_KEY_LIMIT_MS, bridgeFallsQuiet, timeKeys, type, workTimer } from './typing.ts'

const SOURCES = 10_000
const PAGES = 5_000
const RUNS = 5
const SIZES = [
  { blocks: 200, openLimit: 200, keyLimit: 16 },
  { blocks: 2000, openLimit: 1000, keyLimit: BROWSER_KEY_LIMIT_MS },
]

export async function editorSpeed(): Promise<Measurement[]> {
  // The start page holds the links that openLongPage clicks. Its link texts have to equal the
  // names of the long pages below.
  const files: Record<string, string> = { 'concepts/0 Start.md': '[[Long 200]] [[Long 2000]]\n' }
  for (let index = 0; index < PAGES; index++) files[`concepts/湖泊 concept ${index}.md`] = 'Text.\n'
  for (const { blocks } of SIZES) files[`输出/Long ${blocks}.md`] = pageOf(blocks)
  // 7919 shares no factor with 10,000, so each created_at from 0 to 9,999 occurs once but out of
  // order: book 1 gets 7919, book 2 gets 5838. Sorting by it therefore has real work to do.
  const books = Array.from({ length: SOURCES }, (_, index) => ({
    id: `book-${index}`,
    title: `On the colour of lakes ${index}`,
    file_path: `/books/${index}`,
    created_at: (index * 7919) % SOURCES,
  }))
  const { app, root, open } = await startWithWiki({ files, rows: { books } })
  const { page } = app
  makeFilesOld(root, Object.keys(files))
  await page.reload()
  // This has to follow the reload, which would discard whatever a function has set up in the page.
  await page.evaluate(timeKeys)

  await open('0 Start')
  await page.evaluate(bridgeFallsQuiet)
  const timeOf = await workTimer(page)
  const measurements: Measurement[] = []
  for (const { blocks, openLimit, keyLimit } of SIZES) {
    const opened: number[] = []
    // The page that the last run opens stays open, and the caret and the keys below go to it.
    for (let run = 0; run < RUNS; run++) {
      opened.push(await openLongPage(page, blocks))
    }
    await placeCaret(page, blocks / 4)
    // The text is typed with pauses, as a person does, since saving and indexing begin in them.
    const keys = await type(page, ['the lake turns ', 'green in summer ', 'and clear again '])
    // These keys come every 200 ms. All work that a key causes ends before the next one, so the figure includes it.
    const slowText = 'the lake turns green'
    // The time covers all 20 keys of the text and is divided by that number below, which gives the
    // work for one key.
    const slowWork = await timeOf(() => page.keyboard.type(slowText, { delay: 200 }))
    const name = `a page of ${blocks.toLocaleString('en')} blocks`
    measurements.push(
      { name: `${name}: opened`, milliseconds: median(opened), limit: openLimit },
      { name: '  the first time', milliseconds: opened[0] },
      { name: `${name}: a key`, milliseconds: median(keys), limit: keyLimit },
      { name: '  the slowest key', milliseconds: Math.max(...keys) },
      { name: '  all work for a key at 200 ms a key', milliseconds: slowWork / slowText.length, limit: keyLimit },
    )
  }

  await openLongPage(page, 200)
  await placeCaret(page, 50)
  const suggested: number[] = []
  // With one time for each key, slice(2) drops those of the blank and the first bracket, after
  // which no suggestion is due yet. An empty query leaves one figure, that of the second bracket,
  // and "o" or "c" leaves two, so the five rounds give seven.
  for (const query of ['', 'o', '', 'c', '']) {
    suggested.push(...(await type(page, [` [[${query}`])).slice(2))
    await page.locator('[role="menuitem"]').first().waitFor()
    await page.keyboard.press('Enter')
  }
  await app.stop()
  return [
    ...measurements,
    { name: '"[[" among 10,000 sources and 5,000 pages', milliseconds: median(suggested), limit: 50 },
    { name: '  the slowest answer', milliseconds: Math.max(...suggested) },
  ]
}

/** Returns a page whose blocks have about 100 bytes, with a link in every second one and a citation in every fifth. */
function pageOf(blocks: number): string {
  // The heading and list cases come first, so such a block gets neither link nor citation. Block
  // 21 gets both, since 21 % 2 and 21 % 5 are 1. The numbers stay below those of the concepts and
  // books made above, so each link has a target. Block 1 always has a citation, which openPage
  // waits for.
  const block = (index: number) => {
    if (index % 20 === 0) return `## Section ${index}`
    if (index % 20 === 7) return `- A point about **shallow** water, ${index}\n- 另一个关于深水的要点`
    const link = index % 2 === 1 ? `[[湖泊 concept ${index}]]` : 'a little more phosphorus'
    const citation = index % 5 === 1 ? `[[book:book-${index}]]` : ''
    return `一座浅湖变绿，往往不是水变脏了。It takes only ${link} in the rain, ${index}.${citation}`
  }
  return `${Array.from({ length: blocks }, (_, index) => block(index)).join('\n\n')}\n`
}

/**
 * The tab of the run before is closed first. If its page were still shown, openPage would find a
 * citation at once and report far too short a time.
 */
async function openLongPage(page: Page, blocks: number): Promise<number> {
  const closeTab = page.locator('button[aria-label^="Close Long"]')
  if (await closeTab.isVisible()) await closeTab.click()
  return page.locator('.page-link').getByText(`Long ${blocks}`, { exact: true }).evaluate(openPage)
}

function placeCaret(page: Page, paragraph: number): Promise<void> {
  // Only direct children count, so paragraphs inside list items are left out. The click goes near
  // the start of the first line, since one in the middle, the default, could hit a link.
  return page
    .locator('.ProseMirror > p')
    .nth(paragraph)
    .click({ position: { x: 2, y: 10 } })
}

/**
 * Runs in the browser, so it can use nothing from this module. A frame callback comes before the
 * paint and the timeout set in it after that, so the time ends with the page on screen. The first
 * wait keeps earlier drawing out of the figure.
 */
async function openPage(entry: HTMLElement | SVGElement): Promise<number> {
  const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  await painted()
  const start = performance.now()
  entry.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  // The timeout gives the thread back between two looks. Without it the loop would block the very
  // work it waits for.
  while (!document.querySelector('.ProseMirror .citation-chip')) await new Promise((resolve) => setTimeout(resolve))
  await painted()
  return performance.now() - start
}
