// A book from the user's disk to the page where they stopped reading.

import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { epub } from '../tools/books.ts'
import { type RunningApplication, startApplication } from './application.ts'

let app: RunningApplication | undefined
// Also runs after a failed test, so the application started last is stopped. `app` is still
// undefined if the first start threw.
afterEach(() => app?.stop())

/**
 * The number in every paragraph makes the text of one page differ from that of the next, which the
 * comparisons in the test rely on.
 */
const chapter = (name: string) =>
  `<h1>${name}</h1>${Array.from({ length: 80 }, (_, line) => `<p>${name}, paragraph ${line + 1} of many.</p>`).join('')}`

test('a book opens again on the page where the window was closed', { timeout: 60_000 }, async () => {
  const home = mkdtempSync(join(tmpdir(), 'quillmere-reading-'))
  const file = join(home, 'Ponds.epub')
  writeFileSync(file, epub({ title: 'The Ponds', pages: [chapter('Spring'), chapter('Summer')] }))

  app = await startApplication({ home, dialogAnswers: [[file]] })
  await openSources(app)
  await app.page.getByRole('button', { name: /^(导入资料|Import)$/ }).click()
  await app.page.getByRole('button', { name: /EPUB/ }).click()
  await openBook(app)
  const first = await shownText(app)
  expect(first).toContain('Spring, paragraph 1 of many.')

  const { page } = app
  const choose = (name: string | RegExp) => page.getByRole('button', { name }).click()
  const steps = [
    () => choose(/^(目录|Contents)$/).then(() => choose('Page 2')),
    () => page.keyboard.press('ArrowRight'),
    () => page.mouse.wheel(0, 100),
    // The click moves the focus into the frame of the book.
    () => page.mouse.click(700, 450).then(() => page.keyboard.press('PageDown')),
  ]
  let last = first
  // The wheel acts where the mouse is, so the mouse has to be over the book before the wheel step.
  await page.mouse.move(700, 450)
  for (const step of steps) {
    await step()
    // Waits until the page has turned. Otherwise `last` could take the old text, and the next step
    // would be compared with the wrong page.
    await expect.poll(() => shownText({ page })).not.toBe(last)
    last = await shownText({ page })
  }
  expect(last).toMatch(/^Summer, paragraph/)
  // The window closes at once, since the page that the user turned to in the last moment has to be remembered too.
  await app.close()

  // The second start gets the same home and no file, so the book and its page have to come from
  // what the first run stored.
  app = await startApplication({ home })
  await openSources(app)
  await openBook(app)
  expect(await shownText(app)).toBe(last)
})

async function openSources({ page }: RunningApplication): Promise<void> {
  const later = page.getByRole('button', { name: /^(稍后|Later)$/ })
  // Registers a handler and clicks nothing yet. Playwright runs it when the button appears during
  // a later action. It belongs to one page, so a new start needs it again.
  await page.addLocatorHandler(later, () => later.click())
  await page.getByRole('button', { name: /^(资料|Sources)$/ }).click()
}

async function openBook({ page }: RunningApplication): Promise<void> {
  await page.getByText('The Ponds', { exact: true }).click()
  await page.getByRole('button', { name: /^(整屏阅读|Focus mode)$/ }).waitFor()
  await expect.poll(() => shownText({ page })).not.toBe('')
}

/** Returns the paragraphs of the page that is in sight. */
function shownText({ page }: Pick<RunningApplication, 'page'>): Promise<string> {
  return page.evaluate(() => {
    const frames = [...document.querySelectorAll<HTMLIFrameElement>('[data-embedded-reader] iframe')]
    const frame = frames.find((frame) => frame.checkVisibility({ visibilityProperty: true }))
    return [...(frame?.contentDocument?.querySelectorAll('p') ?? [])]
      .filter((paragraph) => {
        // Positions are relative to the frame. At a width of 900, a paragraph with `left` 900 is
        // on the next page and one with -900 on the previous.
        const { left, width } = paragraph.getBoundingClientRect()
        return width > 0 && left >= 0 && left < (frame?.clientWidth ?? 0)
      })
      .map(({ textContent }) => textContent)
      .join('\n')
  })
}
