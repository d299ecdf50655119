// No typed word is lost: not to the application's end, not to another program, not to a disk that refuses.

import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, renameSync, rmdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest'
import { startApplication } from './application.ts'
import { findOnMap, startInHome, startWithWiki, type WikiWindow } from './wikiWindow.ts'

/**
 * The comment in the front matter is part of every comparison with a file, so a save that wrote
 * the front matter anew and dropped it would fail.
 */
const HEAD = '---\ncreated_at: 2025-01-31 # mine\n---\n'
const PATIENCE = { timeout: 15_000 }
const relOf = (title: string) => `输出/${title}.md`
const pagesNamed = (...titles: string[]) => Object.fromEntries(titles.map((title) => [relOf(title), `${HEAD}Old.\n`]))

/**
 * The tests of the first group each start their own application and put it here. Those of the
 * second group share one, so they need separate pages and have to leave the window as they found
 * it.
 */
let wiki: WikiWindow

const editor = (page = wiki.app.page) => page.locator('.page-text[contenteditable="true"]:visible')
const banner = () => wiki.app.page.getByRole('group', { name: 'External changes' })
const button = (name: string) => wiki.app.page.getByRole('button', { name, exact: true })
const showsState = (state: string) => wiki.app.page.locator(`[data-save-state="${state}"]:visible`).waitFor()
const expectFile = (title: string, body: string) =>
  expect.poll(() => wiki.read(relOf(title)), PATIENCE).toBe(HEAD + body)
const type = (text: string) => wiki.app.page.keyboard.type(text)
/**
 * Stands in for the user's return from another program, without a second window.
 */
const returnToWindow = () => wiki.app.page.evaluate(() => window.dispatchEvent(new FocusEvent('focus')))

/**
 * Finds the place by the text `Old.`, so it suits pages that still hold what `pagesNamed` gave
 * them.
 */
async function openAtEnd(title: string): Promise<void> {
  await wiki.open(title)
  await editor().getByText('Old.').click()
  await wiki.app.page.keyboard.press('End')
}

/** Puts a folder in the page's place, since permissions do not stop root. Returns the function that mends it. */
function breakWrites(title: string): () => void {
  const [path, aside] = [join(wiki.root, relOf(title)), join(wiki.app.home, 'aside')]
  renameSync(path, aside)
  mkdirSync(path)
  return () => {
    rmdirSync(path)
    renameSync(aside, path)
  }
}

describe('when the application ends', () => {
  // Stops whichever application `wiki` holds at that time. A test that starts a second one has to
  // assign it to `wiki`, and end the first itself.
  afterEach(() => wiki.app.stop())

  test('a title that is still being typed becomes the name of its file', async () => {
    wiki = await startWithWiki({ files: pagesNamed('Lakes') })
    await openAtEnd('Lakes')
    // `fill` presses no Enter, so the new title is still unconfirmed when the window closes.
    await wiki.app.page.getByRole('textbox', { name: 'Summary title' }).fill('Ponds')
    await wiki.app.close()
    // The ending waits three seconds for the rename. On a slower machine the next start finishes it.
    wiki = await startInHome(wiki.app.home)
    await expect.poll(() => existsSync(join(wiki.root, relOf('Lakes'))), PATIENCE).toBe(false)
    expect(wiki.read(relOf('Ponds'))).toBe(`${HEAD}Old.\n`)
  })

  // The ways to end are functions because the table is built before any test has set `wiki`.
  test.each([
    ['the close button', () => wiki.app.close()],
    ['a signal', () => wiki.app.process.kill('SIGTERM')],
  ])('%s right after the last key saves and commits the page', async (_way, end) => {
    wiki = await startWithWiki({ files: pagesNamed('Lakes') })
    await openAtEnd('Lakes')
    await type(' Last words')
    await end()
    // A signal returns at once, so the test waits for the process to end. The file is then read
    // without polling: the words have to be there by now, while the commit may follow later.
    await wiki.app.ended
    expect(wiki.read(relOf('Lakes'))).toBe(`${HEAD}Old. Last words\n`)
    const committed = () =>
      execFileSync('git', ['show', `HEAD:${relOf('Lakes')}`], { cwd: wiki.root, encoding: 'utf8' })
    await expect.poll(committed, PATIENCE).toContain('Last words')
  })

  test('text that conflicts with its file keeps the window open, and is back after a new start', async () => {
    wiki = await startWithWiki({ files: pagesNamed('Lakes'), dialogAnswers: [false] })
    await openAtEnd('Lakes')
    // Written after the page was opened and before the typing, so that the first save finds a file
    // other than the one that was read.
    wiki.write(relOf('Lakes'), `${HEAD}Theirs.\n`)
    await type(' Mine')
    // With `runBeforeUnload` the page may refuse to close, and Playwright does not wait for it.
    // The answer `false` keeps the window, which the typing below proves.
    await wiki.app.page.close({ runBeforeUnload: true })
    await banner().waitFor()
    await type(', and more')
    // A signal ends the application in spite of the conflict. The file keeps the other program's
    // text, so `Old. Mine, and more` has to come back from another place after the start.
    wiki.app.process.kill('SIGTERM')
    await wiki.app.ended
    expect(wiki.read(relOf('Lakes'))).toBe(`${HEAD}Theirs.\n`)

    await wiki.app.close()
    wiki = { ...wiki, app: await startApplication({ home: wiki.app.home }) }
    await (await findOnMap(wiki.app.page, 'Lakes')).click()
    await editor().getByText('Old. Mine, and more').waitFor()
    await button('Keep my changes').click()
    await expectFile('Lakes', 'Old. Mine, and more\n')
  })

  test('the notice about a deleted page neither covers nor repeats what the open page asks', async () => {
    async function deleteUnderTyping(title: string): Promise<void> {
      // The page has to be open before its file goes. The typing then leads to a save that finds
      // no file, and to the banner.
      await openAtEnd(title)
      rmSync(join(wiki.root, relOf(title)))
      await type(' Mine')
      await banner().waitFor()
    }
    wiki = await startWithWiki({ files: pagesNamed('Lakes', 'Ponds') })
    await deleteUnderTyping('Lakes')
    wiki.app.process.kill('SIGTERM')
    await wiki.app.ended
    await wiki.app.close()
    wiki = await startInHome(wiki.app.home)
    await button('Restore page').waitFor()
    await deleteUnderTyping('Ponds')
    // Now the notice asks about `Lakes` and the banner about `Ponds`. The click needs exactly one
    // button of this name that nothing covers. The notice is answered after it and restores the
    // other page.
    await button('Keep my changes').click()
    await expectFile('Ponds', 'Old. Mine\n')
    await button('Restore page').click()
    await expectFile('Lakes', 'Old. Mine\n')
  })
})

describe('while the application runs', () => {
  const long = Array.from({ length: 120 }, (_, line) => `Line ${line}.`).join('\n\n')
  // Changes the module's state five times a second, faster than a save that waits for a pause
  // would need.
  const timer = 'let n = 0; setInterval(() => quillmereModule.setState({ n: ++n }), 200)'

  beforeAll(async () => {
    wiki = await startWithWiki({
      // The answers to the question that Back asks after a failed write: first stay, then leave.
      dialogAnswers: [false, true],
      files: {
        ...pagesNamed('Outside', 'Deleted', 'Refused', 'Composed', 'Renamed', 'Taken', 'Switched', 'Left'),
        [relOf('Long')]: `${HEAD}${long}\n`,
        [relOf('Ticking')]:
          `${HEAD}Old.\n\n\`\`\`quillmere-module {"version":1,"format":"html"}\n<script>${timer}</script>\n\`\`\`\n`,
        'concepts/Linking.md': 'See [[Renamed]].\n',
      },
    })
    // Gives Playwright's own waits the same limit as the polls. The helpers that use locators pass
    // no timeout themselves.
    wiki.app.page.setDefaultTimeout(PATIENCE.timeout)
  })
  afterAll(() => wiki.app.stop())

  test('an outside change under typing is not overwritten; the user chooses, and types on', async () => {
    await openAtEnd('Outside')
    wiki.write(relOf('Outside'), `${HEAD}Disk.\n`)
    await type(' Mine')
    await button('Load disk version (discard my changes)').click()
    await editor().getByText('Disk.').waitFor()
    // Types without a click, so the focus has to be in the editor and the caret behind `Disk.`
    // once the other text is loaded.
    await type(' On')
    await expectFile('Outside', 'Disk. On\n')
  })

  test('going to another window saves at once, even under an open menu', async () => {
    const { page, browser } = wiki.app
    const [ofPage, ofBrowser] = [await page.context().newCDPSession(page), await browser.newBrowserCDPSession()]
    await openAtEnd('Left')
    // The driver lets a page believe that it always has the focus.
    await ofPage.send('Emulation.setFocusEmulationEnabled', { enabled: false })
    // The open brackets bring up the menu of links, which is still open when the window loses the
    // focus.
    await type(' [[unfinished')
    const other = await ofBrowser.send('Target.createTarget', { url: 'about:blank', newWindow: true })
    await ofBrowser.send('Target.activateTarget', other)
    await expectFile('Left', 'Old. [[unfinished\n')
    // The later tests use the same window, so the other one is closed and the focus set back as it
    // was.
    await ofBrowser.send('Target.closeTarget', other)
    await ofPage.send('Emulation.setFocusEmulationEnabled', { enabled: true })
    await page.bringToFront()
  })

  test('another program that writes above the caret moves neither the focus, the caret nor its line', async () => {
    await wiki.open('Long')
    await editor().getByText('Line 80.').click()
    await wiki.app.page.keyboard.press('End')
    const lineTop = () =>
      editor()
        .getByText('Line 80.')
        .evaluate((line) => Math.round(line.getBoundingClientRect().top))
    // Measured before the outside write. The new paragraph pushes the text down, so the top of the
    // line stays equal only if the page scrolls by the same distance.
    const before = await lineTop()
    wiki.write(relOf('Long'), `${HEAD}First.\n\n${long}\n`)
    await returnToWindow()
    await editor().getByText('First.').waitFor()
    expect(await lineTop()).toBe(before)
    await type(' Here')
    await expectFile('Long', `First.\n\n${long.replace('Line 80.', 'Line 80. Here')}\n`)
  })

  test('a page that is deleted under typing stays on the screen, and can be brought back', async () => {
    await openAtEnd('Deleted')
    rmSync(join(wiki.root, relOf('Deleted')))
    await type(' Mine')
    await banner().getByText('no longer on disk').waitFor()
    // Neither the return to the window nor more typing may create the file again. That waits for
    // the user's choice.
    await returnToWindow()
    await type(' still')
    expect(existsSync(join(wiki.root, relOf('Deleted')))).toBe(false)
    await button('Keep my changes').click()
    await showsState('saved')
    await expectFile('Deleted', 'Old. Mine still\n')
  })

  test('after a failed write Back asks, and even leaving loses nothing', async () => {
    await openAtEnd('Refused')
    const mend = breakWrites('Refused')
    await type(' Mine')
    await showsState('error')
    // Takes the first answer, `false`, so the page stays and the editor can be clicked. The second
    // Back takes `true` and leaves with the text unsaved.
    await button('Back').click()
    await editor().click()
    await wiki.app.page.keyboard.press('End')
    await type(', stayed')
    await showsState('error')
    await button('Back').click()
    await wiki.app.page.getByText('Your changes are kept').waitFor()
    // Puts back the old file, which still reads `Old.`. The typed words have to come from what the
    // application kept, and reach the file without another key.
    mend()
    // The list of pages is read when it appears.
    await button('Sources').first().click()
    await wiki.open('Refused')
    await expectFile('Refused', 'Old. Mine, stayed\n')
  })

  test('a language switch keeps unsaved text and its banner', async () => {
    await openAtEnd('Switched')
    wiki.write(relOf('Switched'), `${HEAD}Theirs.\n`)
    await type(' Mine')
    await wiki.app.page.getByRole('radio', { name: '中文' }).click()
    // The banner has to be there in the new language, still asking about the same conflict. The
    // switch back to English matters to the other tests, which find buttons by their English
    // names.
    await button('保留我的改动').click()
    await wiki.app.page.getByRole('radio', { name: 'EN' }).click()
    await expectFile('Switched', 'Old. Mine\n')
  })

  test('an autosave in the middle of a composition does not disturb it', async () => {
    await openAtEnd('Composed')
    const input = await wiki.app.page.context().newCDPSession(wiki.app.page)
    const compose = (text: string) =>
      input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
    await type(' New')
    await compose('hu')
    // The text before the composition is saved meanwhile. The letters of an unfinished word are no text yet.
    await expectFile('Composed', 'Old. New\n')
    await showsState('saved')
    // Goes on with the same composition after the save. Had the save ended it, the letters `hu`
    // would remain in the text next to the final word.
    await compose('hushui')
    await input.send('Input.insertText', { text: '湖水' })
    await expectFile('Composed', 'Old. New湖水\n')
  })

  test('a module that sets its state on a timer does not keep typed text from being saved', async () => {
    await openAtEnd('Ticking')
    await type(' Mine')
    // Two digits mean at least ten ticks, about two seconds of state changes, have reached the
    // file together with the typed word. The `s` flag lets `.*` run across the lines between them.
    await expect.poll(() => wiki.read(relOf('Ticking')), PATIENCE).toMatch(/Old\. Mine\n.*"n":\d\d/s)
  })

  test('a new title renames the file with its last words and its links; a bad one changes nothing', async () => {
    const { page } = wiki.app
    const title = page.getByRole('textbox', { name: 'Summary title' })
    // `fill` replaces the whole title. Enter confirms it, while Escape gives up the new title and
    // brings the old one back.
    async function retitle(typed: string, key = 'Enter'): Promise<void> {
      await title.fill(typed)
      await title.press(key)
    }
    await openAtEnd('Renamed')
    await retitle('a: b')
    await page.getByText("Titles can't contain").waitFor()
    await retitle('Taken')
    await page.getByText('already exists').waitFor()
    await retitle('Dropped', 'Escape')
    expect(await title.inputValue()).toBe('Renamed')

    await editor().click()
    await page.keyboard.press('End')
    // The words are typed just before the rename, so they may still be unsaved when the file gets
    // its new name.
    await type(' Last')
    await retitle(' Ponds ')
    // Enter in the title has to lead back to the caret in the text, since nothing is clicked
    // before ` Then`. The spaces around ` Ponds ` do not become part of the file's name.
    await type(' Then')
    await expect.poll(() => existsSync(join(wiki.root, relOf('Renamed'))), PATIENCE).toBe(false)
    await expectFile('Ponds', 'Old. Last Then\n')
    expect([wiki.read('concepts/Linking.md'), wiki.read(relOf('Taken'))]).toEqual(['See [[Ponds]].\n', `${HEAD}Old.\n`])
  })
})
