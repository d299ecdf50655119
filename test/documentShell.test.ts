// Pages and sources side by side in the running application: tabs, drags, keys, and text that must not get lost.

import { existsSync, mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { chooseInTabMenu, forgetTabs, page, shareWindow, shownPanel, shownText, tab, wiki } from './sharedWindow.ts'
import { lakesFolder, pageOfTopic, topicFile } from './topicFolder.ts'

/**
 * Some tests also reckon their drop points from this width: 1280 - 40 = 1240 lies close to the
 * right edge.
 */
const WIDE = { width: 1280, height: 800 }

// The user answers no to every question whether to leave unsaved text behind.
shareWindow(WIDE, () => ({ ...lakesFolder(), dialogAnswers: Array(10).fill(false) }))
beforeEach(forgetTabs)

/** Returns the tab strips from left to right, written as "a b* | c*", with an asterisk after each active tab. */
function strips(): Promise<string> {
  // A strip without tabs adds an empty string. So '' stands for no strip at all as well as for a
  // single empty one, and ' | Meanders*' for an empty left pane beside one with a tab.
  return page.evaluate(() =>
    [...document.querySelectorAll('[data-tab-strip]')]
      .map((strip) =>
        [...strip.querySelectorAll('[role=tab]')]
          .map((each) => each.textContent + (each.ariaSelected === 'true' ? '*' : ''))
          .join(' '),
      )
      .join(' | '),
  )
}
const expectStrips = (expected: string) => expect.poll(strips).toBe(expected)

/**
 * Opens the sources and pages one after the other through the panel behind the topic's heading.
 * Waiting for each tab keeps the tabs in the order of the arguments and leaves the last one
 * active. Without arguments it opens just the topic.
 */
async function openTopicWith(...titles: string[]): Promise<void> {
  await wiki.open('Lakes')
  for (const title of titles) {
    await page.getByRole('heading', { level: 1 }).getByRole('button').click()
    await page.getByRole('region', { name: 'This topic · Lakes' }).getByText(title, { exact: true }).click()
    await tab(title).waitFor()
  }
}

/** Drags the tab to a place, and leaves the mouse button pressed. */
async function drag(title: string, to: Locator | { x: number; y: number }): Promise<void> {
  await tab(title).hover()
  await page.mouse.down()
  // For an element the goal is its top left corner, 4 pixels down, so a drop on a tab hits its
  // left end. The move is made in six steps, since a drag is recognised by its movement. The
  // caller has to release the button.
  const { x = 0, y = 0 } = ('x' in to ? to : await to.boundingBox()) ?? {}
  await page.mouse.move(x, y + 4, { steps: 6 })
}

async function typeAfter(words: string, typed: string): Promise<void> {
  // What an earlier test typed there is offered for review, since the file was written anew.
  await shownPanel().locator('.page-text > p').getByText(words).click()
  // End carries the caret to the end of the line, so `words` may be just its beginning: after
  // "Weeds keep", the typing follows "clear." in "Weeds keep the water clear."
  await page.keyboard.press('End')
  await page.keyboard.type(typed)
}

test('tabs are dragged along their strip, to an edge and to the other pane, and the layout comes back', async () => {
  await openTopicWith('Phosphorus', 'Weeds', 'Mud')
  // The drop on the left end of the first tab puts Mud before it, so "Phosphorus Weeds Mud"
  // becomes "Mud Phosphorus Weeds".
  await drag('Mud', tab('Phosphorus'))
  await page.mouse.up()
  await expectStrips('Mud* Phosphorus Weeds')

  await typeAfter('Mud remembers.', ' Always.')
  await drag('Mud', { x: WIDE.width - 40, y: 400 })
  // The hint shows that the edge has been recognised as a target; a release before that could miss
  // it.
  await page.getByText('Open in split view').waitFor()
  await page.mouse.up()
  await expectStrips('Phosphorus* Weeds | Mud*')
  // The moved tab keeps its editor, with the caret and the undo history.
  await page.keyboard.type('!')
  await shownText('Mud remembers. Always.!').waitFor()
  // One undo must take back the "!" alone, which was typed after the move. An editor built anew in
  // the other pane would have no history to undo.
  await page.keyboard.press('Control+z')
  await expect.poll(() => shownText('Always.!').count()).toBe(0)

  await drag('Weeds', tab('Mud'))
  await page.mouse.up()
  await chooseInTabMenu('Mud', 'Pin tab')
  await expectStrips('Phosphorus* | Mud* Weeds')
  // The layout comes back from localStorage, so the reload must not begin before the pin has been
  // stored there.
  await page.waitForFunction(() => localStorage['pageTabs:questions/Lakes.md']?.match(/"pinned":true/g).length === 2)
  await page.reload()
  await wiki.open('Lakes')
  await expectStrips('Phosphorus* | Mud* Weeds')
})

test('an Escape that ends a drag, a menu, a dialog or focus mode closes no tab; the next one does', async () => {
  await openTopicWith('Weeds', 'Walden')
  await drag('Walden', { x: WIDE.width - 40, y: 400 })
  await page.getByText('Open in split view').waitFor()
  // Escape comes while the mouse button is still down, so the release that follows must not carry
  // out the drop. The strips expected further down, with both tabs in one pane, confirm it.
  await page.keyboard.press('Escape')
  await page.mouse.up()

  for (const open of [() => tab('Walden').click({ button: 'right' }), () => page.getByLabel('New or open').click()]) {
    await open()
    await page.getByRole('menu').waitFor()
    await page.keyboard.press('Escape')
    // Waits until the menu has gone, so that the next step does not meet it while it is closing.
    await page.getByRole('menu').first().waitFor({ state: 'detached' })
  }

  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  // A press on the heading, which is no control, comes before Escape, so the dialog has to catch
  // the key without the help of a focused field.
  await page.getByRole('dialog').getByRole('heading').first().click()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  await page.getByRole('button', { name: 'Focus mode' }).click()
  await expectStrips('')
  // Moves the focus away from the button just pressed and into the middle of the screen.
  await page.mouse.click(700, 450)
  await page.keyboard.press('Escape')
  // Both tabs are still there after four presses of Escape: each ended just what was open at the
  // time.
  await expectStrips('Weeds Walden*')

  // Nothing is left to end now, so this press closes the active tab. The shortcut after it brings
  // Walden back to its old place and makes it active again.
  await page.keyboard.press('Escape')
  await expectStrips('Weeds*')
  await page.keyboard.press('Control+Shift+T')
  await expectStrips('Weeds Walden*')
})

/** Returns the position on the screen of the source's first paragraph or page, in a reader of any format. */
function placeInSource(): Promise<string> {
  return shownPanel()
    .locator('[data-embedded-reader]')
    .evaluate((reader) => {
      // A reader may hold several frames, of which one is in sight. The option makes the check
      // heed `visibility: hidden` too, which it otherwise ignores. Without a visible frame, the
      // words are looked for in the reader itself.
      const frame = [...reader.querySelectorAll('iframe')].find((each) =>
        each.checkVisibility({ visibilityProperty: true }),
      )
      const words = [...(frame?.contentDocument ?? reader).querySelectorAll('p, span')]
      // The word boundary keeps "paragraph 10" from passing for "paragraph 1".
      const first = words.find(({ textContent }) => /(paragraph|page) 1\b/.test(textContent))
      const { left, top } = first?.getBoundingClientRect() ?? {}
      // An empty string means that the words are not there yet, so callers poll until it is
      // something else before they compare two places.
      return first ? `${left} ${top}` : ''
    })
}

test.each(['Walden', 'Survey', 'On Ice'])('typing beside %s never moves it, and keeps the caret', async (title) => {
  // Each of the three runs types into this page, so it is written anew to give all of them the
  // same text to start from.
  wiki.write('输出/Weeds.md', pageOfTopic('Lakes', 'Weeds keep the water clear.'))
  await openTopicWith('Weeds', title)
  await chooseInTabMenu(title, 'Open in split view')
  // The source may still be opening.
  await typeAfter('Weeds keep', ' So it is said.')
  await expect.poll(placeInSource).not.toBe('')
  // The typing has reached the file and the source has been laid out by now. A place taken earlier
  // could change merely because the source was still opening.
  await expect.poll(() => wiki.read('输出/Weeds.md')).toContain('said.')
  const place = await placeInSource()

  // These keys would scroll a source that had the focus. In the page, the caret stands at the very
  // end, so the first three leave it there. ArrowLeft then takes it before the full stop, and
  // Space and "here" turn "said." into "said here."
  for (const key of ['ArrowDown', 'PageDown', 'ArrowRight', 'ArrowLeft', 'Space']) await page.keyboard.press(key)
  await page.keyboard.type('here')
  await expect.poll(() => wiki.read('输出/Weeds.md')).toContain('clear. So it is said here.')
  expect(await placeInSource()).toBe(place)

  // A press on its tab hands the source the keys, and one on the page's tab brings the caret back.
  await shownPanel().locator('[data-embedded-reader]').click()
  // No click into the text follows, so " too" lands behind "here" only if the caret has kept its
  // place.
  await tab('Weeds').click()
  await page.keyboard.type(' too')
  await tab(title).click()
  await page.keyboard.press('PageDown')
  // This time the key is meant to move the source, which shows that the press on its tab handed
  // over the focus.
  await expect.poll(placeInSource).not.toBe(place)
  await expect.poll(() => wiki.read('输出/Weeds.md')).toContain('said here too.')
})

test.each(['beside', 'above'])('a drag that ends %s an article selects only what is in it', async (side) => {
  await openTopicWith('On Ice', 'Survey')
  await chooseInTabMenu('Survey', 'Open in split view')
  // The text of the other source has to be there before the drag, since that is what a selection
  // could wrongly run into.
  await page.locator('.pdf-text span').first().waitFor()
  const reader = page.locator('[data-peek="book:ice"]')
  const line = reader.getByText('paragraph 1').first()
  await line.scrollIntoViewIfNeeded()
  const { x = 0, y = 0 } = (await line.boundingBox()) ?? {}
  await page.mouse.move(x + 60, y + 10)
  await page.mouse.down()
  // The end point, 1280 - 200 = 1080, lies over the pane on the right at the height of the
  // starting line. In the other case the pointer goes straight up to 5 pixels below the top of the
  // window, above the article.
  if (side === 'beside') await page.mouse.move(WIDE.width - 200, y + 10, { steps: 10 })
  else await page.mouse.move(x + 60, 5, { steps: 10 })
  await page.mouse.up()
  await page.getByRole('toolbar', { name: 'Selection' }).waitFor()
  const isInside = () =>
    reader.evaluate((element) => {
      // Without a selection, a new Range takes its place. It starts and ends in the document,
      // which the reader does not contain, so the result is false.
      const { startContainer, endContainer } = getSelection()?.getRangeAt(0) ?? new Range()
      return element.contains(startContainer) && element.contains(endContainer)
    })
  expect(await isInside()).toBe(true)
})

test('only the two sources shown last keep their readers, and a recording shows a card', async () => {
  await openTopicWith('Walden', 'Survey', 'On Ice')
  // Names the readers in the order in which they stand in the document, not in the order in which
  // they were shown.
  const built = () => page.locator('[data-embedded-reader]').evaluateAll((all) => all.map((each) => each.dataset.peek))
  await expect.poll(built).toEqual(['book:survey', 'book:ice'])
  // The first shortcut belongs to the topic itself, so the second one leads to the first tab,
  // Walden. Walden and On Ice are then the two shown last, and Survey gives up its reader.
  await page.keyboard.press('Control+2')
  await expect.poll(built).toEqual(['book:walden', 'book:ice'])
  await page.keyboard.press('Control+1')
  await shownText('A Talk').click()
  await shownPanel().getByRole('button', { name: 'Read in focus mode' }).waitFor()
})

test("a topic's source opens in the topic's tabs from any screen, and so does a summary", async () => {
  await page.getByRole('button', { name: 'Sources', exact: true }).click()
  await page.getByText('On Ice', { exact: true }).click()
  await expectStrips('On Ice*')
  await wiki.open('Mud')
  // Mud opens beside the source in the same strip, although neither was reached through the
  // topic's own panel.
  await expectStrips('On Ice Mud*')
})

test('a new summary and a new concept open ready for typing, and Undo removes the new page', async () => {
  await openTopicWith()
  await page.getByLabel('New or open').click()
  await page.getByRole('menuitem', { name: 'New summary' }).click()
  // A focused field means that the title can be typed without a click.
  await shownPanel().locator('input:focus').waitFor()
  await page.getByRole('button', { name: 'Undo' }).click()
  await expectStrips('')
  // The tab may vanish before the file does, so the file is polled for separately.
  await expect.poll(() => existsSync(join(wiki.root, '输出/Untitled summary.md'))).toBe(false)

  await page.getByRole('button', { name: 'New', exact: true }).click()
  await page.getByRole('menuitem', { name: 'New concept…' }).click()
  const name = page.getByRole('textbox', { name: 'Name the concept' })
  // Differs from the summary "Mud" by its case alone and must still be refused. The refusal leaves
  // the text and the caret in the field, so " flats" completes it to "mud flats", and the line
  // break sends it off.
  await name.pressSequentially('mud')
  await page.keyboard.press('Enter')
  expect(await name.getAttribute('aria-invalid')).toBe('true')
  await page.keyboard.type(' flats\n')
  await shownPanel().locator('[contenteditable=true]:focus').waitFor()
  await page.keyboard.type('Bare at low water.')
  // The `s` flag lets the dot run across line breaks, from the front matter to the text.
  await expect.poll(() => wiki.read('concepts/mud flats.md')).toMatch(/topic: Lakes\n.*Bare at low water\./s)
})

test('citing opens the source beside the page, and ending it puts the layout back as it was', async () => {
  async function citeFrom(title: string): Promise<void> {
    // The line break opens a paragraph of its own, and the slash at its start brings up the menu.
    await typeAfter('It comes with', '\n/')
    await page.getByRole('menuitem', { name: /^Reference/ }).click()
    await page.getByRole('dialog').getByText(title).click()
    // Citing is under way once the status line names the page that receives the quotes. A test may
    // look at the layout from then on.
    await page.getByRole('status').getByText('"Phosphorus"').waitFor()
  }
  await openTopicWith('Mud', 'Phosphorus')
  await citeFrom('On Ice')
  await expectStrips('Mud Phosphorus* | On Ice*')
  await page.getByRole('button', { name: 'Done' }).click()
  // The pane on the right was opened by the citing, so it goes when the citing ends.
  await expectStrips('Mud Phosphorus*')
  await shownPanel().locator('[contenteditable=true]:focus').waitFor()

  // A pane that the user has opened stays, and closing the source ends the citing.
  await chooseInTabMenu('Mud', 'Open in split view')
  await citeFrom('Survey')
  await page.getByRole('button', { name: 'Close Survey' }).click()
  await page.getByRole('button', { name: 'Done' }).waitFor({ state: 'detached' })
  // Here the right pane held Mud before the citing began. The source joined it there, and closing
  // the source leaves the pane with the user's own tab.
  await expectStrips('Phosphorus* | Mud*')
})

test('a linked topic takes no typing in its tab, as its own page would never show it, and can be opened', async () => {
  for (const [rel, file] of Object.entries(topicFile('Seas'))) wiki.write(rel, file)
  wiki.write('输出/Salt.md', pageOfTopic('Lakes', 'See [[Seas]].'))
  await page.reload()
  await openTopicWith('Salt')
  await shownPanel().getByRole('link', { name: 'Seas' }).click()
  // Asks for the text to be attached rather than visible, because Playwright takes an element
  // without any height for hidden, and an empty text may have none.
  await shownPanel().locator('.page-text[contenteditable=false]').waitFor({ state: 'attached' })
  await shownPanel().getByRole('button', { name: 'Open topic' }).click()
  await page.getByRole('heading', { level: 1, name: 'Seas' }).waitFor()
})

test('tabs follow the renaming of a summary and of their topic', async () => {
  for (const [rel, file] of Object.entries(topicFile('Rivers'))) wiki.write(rel, file)
  wiki.write('输出/Banks.md', pageOfTopic('Rivers', 'They wander.'))
  await page.reload()
  await wiki.open('Banks')
  await page.getByRole('textbox', { name: 'Summary title' }).fill('Meanders')
  await page.keyboard.press('Enter')
  await expectStrips('Meanders*')
  await chooseInTabMenu('Meanders', 'Open in split view')
  // Two panes have to be stored under the topic's old path first, so that the renaming has a
  // layout to carry over. While nothing is stored, the empty object makes the condition false
  // instead of failing to parse.
  await page.waitForFunction(() => JSON.parse(localStorage['pageTabs:questions/Rivers.md'] ?? '{}').panes?.length === 2)

  await shownPanel().getByRole('heading').getByRole('button', { name: 'Rivers' }).click()
  const field = page.getByRole('dialog').getByRole('textbox')
  // A topic of this name exists. The refusal must leave the dialog open, since the next name goes
  // into the same field.
  await field.fill('Lakes')
  await page.keyboard.press('Enter')
  await page.getByRole('alert').getByText('already exists').waitFor()
  await field.fill('Streams')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { level: 1, name: 'Streams' }).waitFor()
  // The only tab was moved to the right, so the left strip is empty.
  await expectStrips(' | Meanders*')
  // Renaming the topic rewrites the topic named in the summary's front matter and leaves its text
  // alone.
  expect(wiki.read('输出/Meanders.md')).toBe(pageOfTopic('Streams', 'They wander.'))
})

test('a summary that is renamed on its own page keeps the tabs beside it', async () => {
  wiki.write('输出/Draft.md', 'See [[Weeds]].\n')
  await page.reload()
  await wiki.open('Draft')
  await shownText('Weeds').click()
  await chooseInTabMenu('Weeds', 'Open in split view')
  // This summary names no topic, so its layout is stored under its own path, which the renaming is
  // about to change.
  await page.waitForFunction(() => JSON.parse(localStorage['pageTabs:输出/Draft.md'] ?? '{}').panes?.length === 2)
  await page.getByRole('textbox', { name: 'Summary title' }).fill('Fair copy')
  await page.keyboard.press('Enter')
  await expectStrips('Fair copy* | Weeds*')
})

test('no key is lost while a summary is being renamed', async () => {
  wiki.write('输出/Silty.md', pageOfTopic('Lakes', 'Go:'))
  await page.reload()
  await wiki.open('Silty')
  await shownText('Go:').waitFor()
  await page.getByRole('textbox', { name: 'Summary title' }).fill('Ooze')
  await page.keyboard.press('Enter')
  await shownPanel().locator('[contenteditable=true]:focus').waitFor()
  let typed = ''
  for (let isRenamed = false; !isRenamed; ) {
    // The strip is read before the typing of each round, so one more round is typed after the new
    // title has been seen. The keys thus cover the time before, during and after the change.
    isRenamed = (await strips()) === 'Ooze*'
    typed += ' on and on'
    await page.keyboard.type(' on and on')
  }
  // Compares the whole file, so a key that is lost, doubled or written to the old file makes the
  // test fail.
  await expect.poll(() => wiki.read('输出/Ooze.md')).toBe(pageOfTopic('Lakes', `Go:${typed}`))
})

test("a tab's menu stays open after a slow click, and a notice covers no tab", async () => {
  await openTopicWith('Weeds')
  // The button stays down for 800 milliseconds, long enough for the menu to open under the
  // pointer. The release must neither choose an entry nor close the menu.
  await tab('Weeds').click({ button: 'right', delay: 800 })
  await page.getByRole('menuitem', { name: 'Copy page link' }).click()
  const strip = await page.locator('[data-tab-strip]').boundingBox()
  const noticeTop = async () => (await page.locator('[data-sonner-toast]').first().boundingBox())?.y
  // The strip's lower edge is its top plus its height. Until the notice appears its top is
  // undefined, which fails the comparison and makes the poll try again.
  await expect.poll(noticeTop).toBeGreaterThan((strip?.y ?? 0) + (strip?.height ?? 0))
})

test('an undo in the question box takes back only what was typed there, and no word of a hidden page', async () => {
  await openTopicWith('Weeds', 'Mud')
  await tab('Weeds').click()
  // Leaves an undo step in a page that is hidden a moment later.
  await typeAfter('Weeds keep', ' Mostly.')
  await tab('Mud').click()
  await page.locator('[data-assistant-disc]').click()
  const question = page.getByRole('textbox', { name: 'Ask anything…' })
  await question.click()
  await page.keyboard.type('?')
  await page.keyboard.press('Control+z')
  // The first undo has emptied the box already. This one finds nothing to take back there, and
  // must not reach for the step of the hidden page.
  await page.keyboard.press('Control+z')
  expect(await question.inputValue()).toBe('')
  await page.locator('[data-assistant-disc]').click()
  await tab('Weeds').click()
  await shownText('Mostly.').waitFor()
})

test('words that are dragged into the question box or the page beside also stay in their page', async () => {
  wiki.write('输出/Reeds.md', pageOfTopic('Lakes', 'Reeds rustle.'))
  wiki.write('输出/Rushes.md', pageOfTopic('Lakes', 'Rushes'))
  await page.reload()
  await openTopicWith('Reeds', 'Rushes')
  await chooseInTabMenu('Rushes', 'Open in split view')
  async function dragWordTo(target: Locator): Promise<void> {
    const word = shownText('Reeds rustle.')
    // The double click selects the word under the pointer, "Reeds", and leaves the pointer on it,
    // so the next press takes hold of the selection instead of starting a new one.
    await word.dblclick({ position: { x: 10, y: 10 } })
    const { x = 0, y = 0 } = (await word.boundingBox()) ?? {}
    await page.mouse.down()
    // A short move within the text sets the drag going before the pointer heads for its target.
    await page.mouse.move(x + 14, y + 10)
    await target.hover({ position: { x: 10, y: 10 } })
    await page.mouse.up()
  }
  await dragWordTo(shownText('Rushes').last())
  await expect.poll(() => wiki.read('输出/Rushes.md')).toMatch(/Reeds/)

  await page.locator('[data-assistant-disc]').click()
  const question = page.getByRole('textbox', { name: 'Ask anything…' })
  await dragWordTo(question)
  await expect.poll(() => question.inputValue()).toBe('Reeds')
  await page.locator('[data-assistant-disc]').click()
  // The word was dragged away twice, and the sentence is still complete: such a drag copies and
  // does not move.
  await shownText('Reeds rustle.').waitFor()
})

test('unsaved text is not lost by closing its tab, following its link or narrowing the window', async () => {
  // Each way of leaving runs into the failing write, and the question that follows is answered
  // with no. The page has to be still in sight afterwards, with its notice about the failure.
  async function declining(leave: () => Promise<unknown>): Promise<void> {
    await leave()
    await shownPanel().getByText('Save failed').waitFor()
  }

  wiki.write('concepts/Silt.md', 'See [[Loose]].\n')
  wiki.write('输出/Loose.md', 'Loose ends.\n\nSee [[Weeds]].\n')
  await page.reload()
  await wiki.open('Silt')
  await shownText('Loose').click()
  await shownText('Loose ends.').waitFor()
  // A folder in the place of the file makes every write fail.
  rmSync(join(wiki.root, '输出/Loose.md'))
  mkdirSync(join(wiki.root, '输出/Loose.md'))
  await typeAfter('Loose ends.', ' Tied.')

  await declining(() => page.keyboard.press('Control+w'))
  await declining(() => shownText('Weeds').click())
  await page.setViewportSize({ width: 900, height: 800 })
  // Waits until the page itself has the new width, so that the next attempt is made in the narrow
  // window.
  await page.waitForFunction(() => innerWidth === 900)
  await declining(() => page.keyboard.press('Control+w'))
  await expectStrips('Silt Loose*')
  await shownText('Loose ends. Tied.').waitFor()

  // Puts a file back where the folder was, with the text from before the typing, so that the next
  // write succeeds and what was typed can come only from the editor.
  rmSync(join(wiki.root, '输出/Loose.md'), { recursive: true })
  wiki.write('输出/Loose.md', 'Loose ends.\n\nSee [[Weeds]].\n')
  // Every try presses the key again, so the tabs are closed one by one until no strip is left.
  await expect.poll(() => page.keyboard.press('Control+w').then(strips)).toBe('')
  expect(wiki.read('输出/Loose.md')).toContain('Loose ends. Tied.')
})

test('a title that is still being typed is kept when its tab is closed by key', async () => {
  await openTopicWith('Mud')
  // The tab is there before its page is.
  await shownText('Mud remembers.').waitFor()
  // Enter is not pressed, so the new title is nowhere but in the field when the tab is closed.
  await shownPanel().getByRole('textbox', { name: 'Summary title' }).fill('Gyttja')
  await page.keyboard.press('Control+w')
  await tab('Mud').waitFor({ state: 'detached' })
  // Closing has to carry out the renaming: the text is in a file of the new name, and the old file
  // is gone.
  expect([wiki.read('输出/Gyttja.md'), existsSync(join(wiki.root, '输出/Mud.md'))]).toEqual([
    expect.stringContaining('Mud remembers.'),
    false,
  ])
})

test('the tab of a deleted source keeps its title, and a link to the source says that it is gone', async () => {
  wiki.write('输出/Cold.md', pageOfTopic('Lakes', 'It began with [[book:ice|the ice]].'))
  await openTopicWith('Cold', 'On Ice')
  await page.getByRole('button', { name: 'Sources', exact: true }).click()
  const row = page.getByRole('row', { name: 'On Ice' })
  await row.hover()
  await row.getByRole('button').last().click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('button', { name: 'Delete source' }).click()
  // The deletion is through once the row has gone; the tabs are looked at only after that.
  await row.waitFor({ state: 'detached' })

  await wiki.open('Lakes')
  // The tab outlives its source, so its title can no longer come from the library.
  await expectStrips('Cold On Ice*')
  await tab('Cold').click()
  // The driver would wait until the link is enabled.
  await shownPanel().locator('.page-link[aria-disabled]').click({ force: true })
  await page.getByText("This source isn't in your library").waitFor()
})
