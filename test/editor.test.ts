// Writing in the page editor with real keys, a real pointer and an input method.

import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { CDPSession, Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

/**
 * Each check of a saved file may take up to 15 seconds, because the editor writes a page after a
 * pause and not with each key.
 */
const PATIENCE = { timeout: 15_000 }
/**
 * Handles count the header as row 1, so "c | d" is row 2 and "e | f" is row 3. The page "Tables"
 * holds this text twice: the first copy is edited, and the last must come out unchanged.
 */
const TABLE = '| a | b |\n| --- | --- |\n| c | d |\n| e | f |'

const PICTURE = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"/>'

const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/**
 * One answer for whatever path is asked for, so an address still leads to a picture after a test
 * has written more characters behind it.
 */
const pictures = createServer((_request, response) => response.setHeader('Content-Type', 'image/svg+xml').end(PICTURE))
/**
 * One application serves all the tests here. They stay apart because each edits a page of its own;
 * "Keys" is the one page that a second test opens, and that test only goes there to leave another
 * page.
 */
let wiki: WikiWindow
let page: Page
/**
 * Compositions and keys held by an input method can't be sent through page.keyboard, so they go
 * over the browser's own protocol.
 */
let devTools: CDPSession

beforeAll(async () => {
  // Port 0 lets the system choose a free port. The promise settles once the server listens, so the
  // port can be read from address() later.
  await new Promise<void>((resolve) => pictures.listen(0, '127.0.0.1', resolve))
  // Each key is both the name of a file under 输出 and the title that open() takes.
  const pages = {
    Chinese: 'Start ^abc123\n',
    Blocks: 'Start\n',
    Bubbles: 'Still water\n\n$$\nx^2\n$$\n\nEnd\n',
    Dragging: 'Top\n\n$$\nx^2\n$$\n\nBottom\n',
    Selection: 'Still water runs deep\n',
    Tables: `${TABLE}\n\nMiddle\n\n${TABLE}\n`,
    List: 'Start\n\n- a\n',
    Code: 'Start\n\n```\na\n```\n',
    Excerpt: 'Start\n\n:::excerpt{src="concepts/湖水.md" block="abc123"}\nGreen.\n:::\n',
    Note: 'Start\n\n:::note\na\n:::\n',
    Keys: '- [ ] task\n\nStill water\n',
    Photograph: 'Start\n',
    Figures: 'Start\n',
    Picture: 'Start\n\n![](lake.svg)\n',
    Hostile: [
      '<script>window.ran = 1</script>',
      '<img src="x" onerror="window.ran = 1">',
      '[click](javascript:window.ran=1) $\\href{javascript:window.ran=1}{math}$ $\\broken{$ [[<img src=x onerror=window.ran=1>]]',
      'End\n',
    ].join('\n\n'),
  }
  const files = Object.fromEntries(Object.entries(pages).map(([title, text]) => [`输出/${title}.md`, text]))
  // The picture lies beside the page "Picture", whose address "lake.svg" is relative. The concept
  // page gives the "[[" menu something to find and the excerpt a source.
  wiki = await startWithWiki({ files: { ...files, '输出/lake.svg': PICTURE, 'concepts/湖水.md': 'Green.\n' } })
  page = wiki.app.page
  devTools = await page.context().newCDPSession(page)
})

afterAll(async () => {
  await wiki.app.stop()
  pictures.close()
})

/**
 * The text tells the wanted page from one that was shown before it. The locator given back has no
 * such filter: it is looked up anew at each use, and would find nothing once a test had changed
 * that text.
 */
async function open(title: string, text: string): Promise<Locator> {
  await wiki.open(title)
  const editor = page.locator('.ProseMirror:visible', { hasText: text })
  await editor.waitFor()
  return page.locator('.ProseMirror:visible')
}

/**
 * Reads the file again and again until the matcher holds, so its result has to be awaited. A check
 * that nothing was saved passes at the first look, and therefore needs a wait before it.
 */
const saved = (title: string) => expect.poll(() => wiki.read(`输出/${title}.md`), PATIENCE)
/**
 * Each call replaces the unfinished word as a whole: "h" and then "hu" leave "hu", not "hhu". The
 * caret stands at its end.
 */
const compose = (text: string) =>
  devTools.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
/**
 * Ends the composition: the text takes the place of the provisional letters, so "hu shui" becomes
 * 湖水 and no Latin letter stays behind.
 */
const commit = (text: string) => devTools.send('Input.insertText', { text })
/** Sends a key in the way in which the page receives one that the input method handles. */
const pressWhileComposing = (key: string) =>
  devTools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, code: key, windowsVirtualKeyCode: 229 })

/** Clicks and waits a moment, since the editor learns of the new caret later than the browser. */
async function clickInto(block: Locator, position?: { x: number; y: number }): Promise<void> {
  await block.click({ position })
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 30))))
}

test('Chinese can be typed across an autosave and after "[[", and a split paragraph keeps its block id', async () => {
  const editor = await open('Chinese', 'Start')
  await clickInto(editor.getByText('Start'))
  await compose('h')
  await compose('hu')
  // The wait is longer than the pause after which a page is saved: the letters of an unfinished word are no text yet.
  await page.waitForTimeout(1200)
  // Had the autosave taken the composition for text, the file would now read "Starthu".
  await saved('Chinese').toBe('Start ^abc123\n')
  await compose('hu shui')
  await commit('湖水')
  // The id belongs to the first half of the split paragraph, and the new one starts without any.
  await page.keyboard.press('Enter')

  await page.keyboard.type('[[')
  await compose('h')
  await compose('hu')
  // In the open menu these keys would move the choice, close the menu or choose an entry. During a
  // composition they must do none of this, or the menu would be gone or used up before 湖 is
  // written.
  for (const key of ['ArrowDown', 'Escape', 'Enter']) await pressWhileComposing(key)
  await commit('湖')
  // The marked part of the entry shows that the menu has already been filtered by 湖; Enter before
  // that could choose something else.
  await page.getByRole('menuitem', { name: '湖水' }).locator('mark').waitFor()
  await page.keyboard.press('Enter')
  // This word begins directly behind the new link. It has to become text after the link, as the
  // "]]绿" below shows, and not part of its label.
  await compose('l')
  await compose('lv')
  await commit('绿')
  await saved('Chinese').toBe('Start湖水 ^abc123\n\n[[concepts/湖水.md|湖水]]绿\n')

  await editor.getByRole('link').hover()
  await page.getByRole('tooltip').getByText('Concept · 湖水').waitFor()
})

test('the slash menu inserts a formula and a picture over plain http; their fields leave keys to the input method', async () => {
  const editor = await open('Blocks', 'Start')
  await clickInto(editor.getByText('Start'))
  await page.keyboard.press('Enter')
  // The line break is typed as Enter and chooses the entry that "/gs" has found. The caret is then
  // in the field of the formula, where the "a" goes.
  await page.keyboard.type('/gs\n')
  await page.keyboard.type('a')
  // Shift+Enter breaks the line within the formula, while a plain Enter, as further down, closes
  // the field and goes on below it.
  await page.keyboard.press('Shift+Enter')
  await compose('mian')
  for (const key of ['Escape', 'Enter']) await pressWhileComposing(key)
  await commit('面')
  // The formula is saved while its field is still open.
  await saved('Blocks').toContain('a\n面')
  await page.keyboard.press('Enter')

  await page.keyboard.type('/')
  await page.getByRole('menuitem', { name: 'Image' }).click()
  // The field must have the focus before anything is typed, or the address would be written into
  // the page.
  const prompt = page.getByPlaceholder('Image path or URL').and(page.locator(':focus'))
  await prompt.waitFor()
  const address = `http://127.0.0.1:${(pictures.address() as AddressInfo).port}/`
  await page.keyboard.type(address)
  await compose('tu')
  for (const key of ['Escape', 'Enter']) await pressWhileComposing(key)
  await commit('图')
  // Enter confirms the address, and the "!" shows where the caret is afterwards: directly behind
  // the picture, in the same paragraph.
  await page.keyboard.type('\n!')
  await saved('Blocks').toBe(`Start\n\n$$\na\n面\n$$\n\n![](${address}图)!\n`)
  // The file keeps the http address, but the editor shows the picture from a data address.
  await editor.locator('img[src^="data:"]').waitFor()
})

test('the bubble menus format text, turn it into a link, and delete a formula with Undo', async () => {
  const editor = await open('Bubbles', 'Still water')
  const bar = page.getByRole('toolbar', { name: 'Selection tools' })
  // Ten pixels from the corner lies the first word, so "Still" alone is selected and becomes bold.
  await editor.getByText('Still water').dblclick({ position: { x: 10, y: 10 } })
  await bar.getByRole('button', { name: 'Bold' }).click()
  await bar.getByRole('button', { name: 'Bold', pressed: true }).waitFor()

  // A click on the formula selects it as a whole, and the same toolbar then offers to delete it.
  await editor.locator('.katex-display').click()
  await bar.getByRole('button', { name: 'Delete' }).click()
  await saved('Bubbles').toBe('**Still** water\n\nEnd\n')
  // One step back returns the formula and nothing else: the bold word was an earlier step and
  // stays.
  await page.getByRole('button', { name: 'Undo' }).click()
  await saved('Bubbles').toBe('**Still** water\n\n$$\nx^2\n$$\n\nEnd\n')

  await editor.getByText('End').dblclick({ position: { x: 10, y: 10 } })
  // The button writes "[[" before the selected word and searches for it. No page is called "End",
  // so after Escape the characters remain as ordinary text.
  await bar.getByRole('button', { name: 'Link' }).click()
  await page.getByRole('menu').getByText('No matches').waitFor()
  await page.keyboard.press('Escape')
  await saved('Bubbles').toContain('\n[[End\n')
})

test('a formula is dragged to another place', async () => {
  const editor = await open('Dragging', 'Bottom')
  // A box is null if the element can't be seen. The call behind "??" throws, so the lines below
  // can count on numbers.
  const formula = (await editor.locator('.katex-display').boundingBox()) ?? expect.unreachable()
  const bottom = (await editor.getByText('Bottom').boundingBox()) ?? expect.unreachable()
  await page.mouse.move(formula.x + formula.width / 2, formula.y + formula.height / 2)
  await page.mouse.down()
  // The goal is two pixels above the lower edge of the last paragraph, so the formula lands after
  // it and not before. The steps in between matter because a browser starts a drag only when the
  // pointer moves with the button down.
  await page.mouse.move(bottom.x + 40, bottom.y + bottom.height - 2, { steps: 10 })
  await page.mouse.up()
  await saved('Dragging').toBe('Top\n\nBottom\n\n$$\nx^2\n$$\n')
})

test('a quick click with the middle button pastes the selected word at the pointer', async () => {
  const text = (await open('Selection', 'Still')).getByText('Still')
  await text.dblclick({ position: { x: 10, y: 10 } })
  const { width = 0 } = (await text.locator('..').boundingBox()) ?? {}
  // Nothing has been copied: the selection itself is what the middle button pastes. The pointer is
  // near the right end of the line, so the word goes behind "deep" and not back to where it was
  // selected.
  await text.click({ button: 'middle', position: { x: width - 5, y: 10 } })
  await saved('Selection').toBe('Still water runs deepStill\n')
})

test('tables are edited by their handles, and text can be typed before the first and after the last', async () => {
  const editor = await open('Tables', 'Middle')
  // The handles are reached by pointing at a cell. Both tables have a "c", and the first one is
  // meant.
  await editor.getByText('c', { exact: true }).first().hover()
  await page.getByRole('button', { name: 'Select row 2' }).click()
  // With Shift the selection grows from row 2 to row 3, so one "Delete row" removes both and
  // leaves the header alone.
  await page.getByRole('button', { name: 'Select row 3' }).click({ modifiers: ['Shift'] })
  await page.getByRole('toolbar', { name: 'Table toolbar' }).getByRole('button', { name: 'Delete row' }).click()
  await page.getByRole('button', { name: 'Add row', exact: true }).click()
  // The new row has the caret in its first cell. A bare "|" would end the cell in Markdown, so the
  // file must hold "x\|y".
  await page.keyboard.type('x|y')

  const box = async (block: Locator) => (await block.boundingBox()) ?? expect.unreachable()
  const first = await box(editor.locator('table').first())
  // Three pixels left of the table there is no text to click on. The caret goes into the gap
  // before the table, and typing there makes a paragraph.
  await page.mouse.click(first.x - 3, first.y + 10)
  await page.keyboard.type('Above')
  const middle = await box(editor.getByText('Middle'))
  await page.mouse.click(middle.x + middle.width + 10, middle.y + 10)
  await page.keyboard.type('!')
  // Measured only now, since the lines above have moved this table.
  const last = await box(editor.locator('table').last())
  await page.mouse.click(last.x + 50, last.y + last.height + 14)
  // Typing has to wait for the caret in the gap. Being in the document is enough here; whether it
  // can be seen is not asked.
  await editor.locator('.ProseMirror-gapcursor').waitFor({ state: 'attached' })
  await page.keyboard.type('Below')
  await saved('Tables').toBe(`Above\n\n| a | b |\n| --- | --- |\n| x\\|y |  |\n\nMiddle!\n\n${TABLE}\n\nBelow\n`)
})

// The number is the distance from the lower edge of the editor in pixels: 100 is well below it,
// and -5 is still inside, just under the note.
test.each([
  ['List', 'in its last line', '- a!\n', 100],
  ['Code', 'on a line of its own behind code', '```\n\n!\n', 100],
  ['Excerpt', 'on a line of its own behind an excerpt', ':::\n\n!\n', 100],
  ['Note', 'there also right below a note', ':::\n\n!\n', -5],
])('a click in the white below the page "%s" puts the caret %s', async (title, _place, end, distance) => {
  const editor = await open(title, 'Start')
  const { x, y, height } = (await editor.boundingBox()) ?? expect.unreachable()
  await page.mouse.click(x + 100, y + height + distance)
  await page.keyboard.type('!')
  // The ending is used as a pattern without escaping, which works because none of the four holds a
  // character with a special meaning there. A new row must keep to that.
  await saved(title).toMatch(new RegExp(`${end}$`))
})

test('with Tab, the user goes from selected words to the menu above them, and back by writing on', async () => {
  const editor = await open('Keys', 'Still water')
  const cite = page.getByRole('toolbar', { name: 'Selection tools' }).getByRole('button', { name: 'Reference' })
  // Each pair is the key that leads into the menu and the key that leads back. Backspace also
  // deletes the selected word on its way.
  for (const [tab, key] of [
    ['Tab', 'Shift+Tab'],
    ['Shift+Tab', 'Escape'],
    ['Tab', 'Backspace'],
  ] as const) {
    // The click hits the first word of the paragraph. The first round turns "Still water" into
    // "Ice water", and the next two select "Ice" and write it again, so the text ends the same
    // after each round.
    await editor.getByText('water').dblclick({ position: { x: 10, y: 10 } })
    await cite.waitFor()
    await page.keyboard.press(tab)
    await cite.and(page.locator(':focus')).waitFor()
    await page.keyboard.press(key)
    await page.keyboard.type('Ice')
  }
  await saved('Keys').toBe('- [ ] task\n\nIce water\n')
})

test('a large picture is made smaller when it is pasted, also if the user takes it back or leaves the page at once', async () => {
  const editor = await open('Photograph', 'Start')
  await clickInto(editor.getByText('Start'))
  await page.keyboard.press('End')
  // This function runs in the browser, so it can use nothing from the test around it.
  const pastePicture = async (element: HTMLElement | SVGElement) => {
    const canvas = new OffscreenCanvas(2400, 600)
    const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D
    const noise = context.createImageData(canvas.width, canvas.height)
    // Noise hardly compresses, which keeps the file large. Every fourth byte is the opacity: bytes
    // 0 to 2 are random colours, byte 3 is 255, and byte 4 begins the next pixel.
    noise.data.forEach((_, index) => {
      noise.data[index] = index % 4 === 3 ? 255 : Math.random() * 255
    })
    context.putImageData(noise, 0, 0)
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([await canvas.convertToBlob()], 'image.png', { type: 'image/png' }))
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }
  await editor.evaluate(pastePicture)
  // Typed without waiting for the picture to be ready; the words must still end up behind it.
  await page.keyboard.type(' later')
  await saved('Photograph').toMatch(/^Start!\[]\(data:image\/webp;base64,[\w+/=]+\) later\n$/)
  // The width of the picture itself, not of its place on the screen: 2400 pixels have become 1920.
  await expect
    .poll(() => editor.locator('img[src]').evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBe(1920)

  // The one is taken back before it is drawn, and brought back afterwards; the other is drawn when the user has left.
  await editor.evaluate(pastePicture)
  await page.keyboard.press('Control+z')
  // Time for the work on the picture to end while the picture is not in the page. Redo must then
  // bring back the small one.
  await page.waitForTimeout(1500)
  await page.keyboard.press('Control+Shift+z')
  await editor.evaluate(pastePicture)
  // Opening another page right after the paste is how the user leaves. "Keys" still contains
  // "water" after its own test.
  await open('Keys', 'water')
  await saved('Photograph').toMatch(/ later(?:!\[]\(data:image\/webp;base64,[\w+/=]+\)){2}\n$/)
})

test('a picture is kept in the page when its book, chat or site may go, but not those of a copied article', async () => {
  const folder = join(wiki.app.dataDir, 'article_images')
  mkdirSync(folder)
  const [chat, article] = ['chat.svg', 'article.svg'].map((name) => {
    writeFileSync(join(folder, name), PICTURE)
    // The whole path is encoded, slashes included, so it forms a single segment of the address.
    return `${new URL(page.url()).origin}/~asset/${encodeURIComponent(join(folder, name))}`
  })
  const editor = await open('Figures', 'Start')
  await clickInto(editor.getByText('Start'))
  await page.keyboard.press('End')
  const paste = (html: string, hasPicture = false) =>
    editor.evaluate(
      async (element, [html, hasPicture, png]) => {
        const picture = await (await fetch(png)).blob()
        // A book's pictures have no type.
        const address = URL.createObjectURL(new Blob([picture]))
        const clipboardData = new DataTransfer()
        // HTML without the word BOOK passes unchanged, so the same function serves all the pastes
        // below.
        clipboardData.setData('text/html', html.replace('BOOK', address))
        // Some copies carry the picture itself next to the HTML. The page can then keep it without
        // asking the site.
        if (hasPicture) clipboardData.items.add(new File([picture], 'image.png', { type: 'image/png' }))
        element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
        return address
      },
      [html, hasPicture, PIXEL] as const,
    )
  const address = await paste('<img src="BOOK">')
  await saved('Figures').toMatch(/^Start!\[]\(data:image\/webp;base64,[\w+/=]+\)\n$/)
  // The picture was cut while it still had its address.
  await paste(`<img src="${address}">`)
  await paste(`<img src="${chat}">`)
  await paste('<img src="https://a.org/ice.png" alt="Ice">', true)
  // Text beside the picture makes this a passage of an article, and its picture keeps its address.
  await paste(`<p>Article <img src="${article}"></p>`)
  // In order: the book's picture twice, the chat's as SVG, the site's from the clipboard with its
  // "Ice", and last the article's with an http address.
  await saved('Figures').toMatch(
    /^Start(?:!\[]\(data:image\/webp;\S+\)){2}!\[]\(data:image\/svg\S+\)!\[Ice]\(data:image\/png;\S+\)Article !\[]\(http\S+\)\n$/,
  )
})

test('a picture stays visible in a passage that is kept for the assistant', async () => {
  const editor = await open('Picture', 'Start')
  // Reads the colour that the style sheet gives the element within this highlight, so no passage
  // has to be kept first.
  const colourOn = (element: Locator) =>
    element.evaluate((each) => getComputedStyle(each, '::highlight(kept-selection)').backgroundColor)
  expect(await colourOn(editor.getByText('Start'))).not.toBe('rgba(0, 0, 0, 0)')
  // Transparent, because a colour here would be painted over the picture.
  expect(await colourOn(editor.locator('.node-image img').first())).toBe('rgba(0, 0, 0, 0)')
})

test('no script runs from a page or a paste, and a broken formula is marked as broken', async () => {
  const editor = await open('Hostile', 'click')
  await editor.locator('.katex-error').waitFor()
  await editor.getByText('click').click()
  await clickInto(editor.getByText('End'))
  await editor.evaluate((element) => {
    const clipboardData = new DataTransfer()
    const html =
      '<p onclick="window.ran=1"><a href="javascript:window.ran=1">pasted</a><img src="x:" onerror="window.ran=1"></p>'
    clipboardData.setData('text/html', `${html}<script>window.ran=1</script><iframe srcdoc="x"></iframe>`)
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
  })
  await editor.getByText('pasted').click()
  // Shows that the paste did arrive; without it, the two checks below would also pass on a page
  // that had ignored it.
  await saved('Hostile').toContain('pasted')
  expect(await editor.locator('script, iframe, [onerror], [onclick], [href^="javascript" i]').count()).toBe(0)
  // Each of the scripts above would set this one property, whichever way it was started.
  expect(await page.evaluate(() => 'ran' in window)).toBe(false)
})
