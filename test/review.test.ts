// The user keeps or undoes the assistant's changes one by one, and goes on writing meanwhile.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { changedPages } from './reviewedPages.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

const PATIENCE = { timeout: 15_000 }
const HEAD = '---\ntopic: Lakes\n---\n'
/**
 * `text('One.', 'Two.')` is the front matter followed by `One.\n\nTwo.\n`. File checks compare
 * this whole string, so a change to the front matter or the last line break fails them too.
 */
const text = (...blocks: string[]) => `${HEAD}${blocks.join('\n\n')}\n`

/**
 * Every line has exactly one bold number, so counting the `strong` elements tells how many of
 * these blocks are drawn.
 */
const LONG = Array.from({ length: 500 }, (_, n) => `Line **${n}**.`)
/** The heights of these lines change while the column widens for the notes. */
const WRAPPING = LONG.map((line) => line + ' More words.'.repeat(20))

/**
 * Shared by all tests here. Each works on its own page, but a window size that one test sets stays
 * for those after it.
 */
let wiki: WikiWindow

beforeAll(async () => {
  const { files, rows } = changedPages({
    '输出/Composed.md': [text('湖水在夏天变绿。', '旧的一段。'), text('湖水在夏天慢慢变绿。', '旧的一段话。')],
    '输出/Moved.md': [
      text('Start.', 'The lake is cold.', 'Mine.', 'Kept.', 'End.'),
      text('Start.', 'The lake is very cold.', 'Mine.', 'Kept.', 'The End.'),
    ],
    '输出/Rules.md': [text('One.', '---', 'Two.', '---', 'Three.'), text('One.', 'Two.', 'Three.')],
    '输出/Results.md': [
      text('- Results\n  - ice\n- Plans', 'Gone.', 'End.'),
      text('New.', '- Results\n  - silt\n- Plans', 'End.'),
    ],
    '输出/Narrow.md': [text('One.', 'Two.', 'Three.'), text('One ^abc123', 'Three.', 'Four.')],
    'concepts/Long.md': [text(...LONG, 'Old.'), text(...LONG, 'New.')],
    'concepts/Cited.md': [text(...WRAPPING), text(...WRAPPING.with(300, '- First\n- Cited ^abc123'))],
    'concepts/Silt.md': [text('Fine.', 'Gone.', 'See [[Narrow]].'), text('Very fine.', 'See [[Narrow]].', 'New.')],
  })
  // The pages added here have no row with a snapshot, unlike those from `changedPages`. `Outside`
  // gets its changes during its test.
  wiki = await startWithWiki({
    files: {
      ...files,
      'questions/Lakes.md': '',
      '输出/Citing.md': text('See[[Cited#^abc123]]'),
      '输出/Outside.md': text('Start.', 'The A.', 'The B.', 'The C.', 'End.'),
    },
    rows,
  })
  await wiki.app.page.setViewportSize({ width: 1400, height: 900 })
})

afterAll(() => wiki.app.stop())

const editor = () => wiki.app.page.locator('.page-text[contenteditable="true"]:visible')
const cards = () => wiki.app.page.locator('[data-review-card]:visible')
const button = (name: string) => wiki.app.page.getByRole('button', { name, exact: true }).filter({ visible: true })
const press = (name: 'Keep' | 'Revert', gist: string) =>
  cards().filter({ hasText: gist }).getByRole('button', { name }).click()
/**
 * Compares the whole list in document order, so a card too many fails as well. Without arguments
 * it is satisfied as soon as no card is in sight, even if cards are yet to be drawn, so wait for
 * cards or another result first.
 */
const expectCards = (...gists: string[]) =>
  expect.poll(() => cards().locator('[aria-pressed]').allTextContents(), PATIENCE).toEqual(gists)
const expectFile = (rel: string, ...blocks: string[]) =>
  expect.poll(() => wiki.read(rel), PATIENCE).toBe(text(...blocks))
const expectSaved = () => wiki.app.page.locator('[data-save-state="saved"]:visible').waitFor()

/**
 * `End` goes to the end of the line that was clicked, not of the block, so `words` should be in a
 * block or list item of one line.
 */
async function typeAfter(words: string, typed: string): Promise<void> {
  await editor().getByText(words).click()
  await wiki.app.page.keyboard.press('End')
  await wiki.app.page.keyboard.type(typed)
}

test("another program's changes are kept or undone one by one in the same editor, through typing and leaving", async () => {
  const { page } = wiki.app
  const rel = '输出/Outside.md'
  await wiki.open('Outside')
  await typeAfter('Start.', ' Mine.')
  await expectFile(rel, 'Start. Mine.', 'The A.', 'The B.', 'The C.', 'End.')
  // The write from outside has to meet a page without unsaved text, or it would be a conflict
  // instead of changes to review.
  await expectSaved()
  wiki.write(rel, text('Start. Mine.', 'The x.', 'The y.', 'The z.', 'End.'))
  await expect
    .poll(async () => {
      // Sends the event again with every poll, so that a look at the disk that came too early is
      // followed by another.
      await page.evaluate(() => window.dispatchEvent(new FocusEvent('focus')))
      return cards().count()
    }, PATIENCE)
    .toBe(3)

  // The blocks are shorter than their cards, which must not overlap.
  const gaps = () =>
    cards().evaluateAll((all) =>
      all
        .slice(1)
        .map((card, k) => Math.round(card.getBoundingClientRect().top - (all[k]?.getBoundingClientRect().bottom ?? 0))),
    )
  // After `slice(1)`, `all[k]` is the card before `card`. Three cards give two distances, from the
  // bottom of one to the top of the next.
  await expect.poll(gaps, PATIENCE).toEqual([8, 8])

  await press('Revert', 'B → y')
  await expectCards('A → x', 'C → z')
  await typeAfter('End.', ' More.')
  // Leaves the page right after typing, so the last words and the reverted block have to reach the
  // file although the editor is gone from sight.
  await button('Sources').first().click()
  await expectFile(rel, 'Start. Mine.', 'The x.', 'The B.', 'The z.', 'End. More.')

  await wiki.open('Outside')
  await expectCards('A → x', 'C → z')
  // Held until the end of the test, to show that hiding the notes and deciding the last change
  // leave the same editor element in the document.
  const shown = await editor().elementHandle()
  await button('Hide notes').click()
  await expect.poll(() => editor().locator('.review-ins').count(), PATIENCE).toBe(0)
  await button('Show notes').click()
  await press('Keep', 'A → x')
  await expectCards('C → z')
  await press('Revert', 'C → z')
  // `x` was kept, `B` came back before the page was left, and `C` came back just now.
  await expectFile(rel, 'Start. Mine.', 'The x.', 'The B.', 'The C.', 'End. More.')
  await button('Accept all').waitFor({ state: 'hidden' })
  expect(await shown?.evaluate((element) => element.isConnected)).toBe(true)
})

test('Chinese can be composed inside a changed block, also when that is the last change', async () => {
  const { page } = wiki.app
  const rel = '输出/Composed.md'
  const input = await page.context().newCDPSession(page)
  // Sets the unfinished text of an input method, with the caret at its end. Another call replaces
  // that text, and `Input.insertText` ends the composition with the final word.
  const compose = (text: string) =>
    input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  async function composeIn(inserted: string, result: string): Promise<void> {
    await editor()
      .locator('.review-ins', { hasText: inserted })
      .evaluate((mark) => {
        mark.closest<HTMLElement>('.page-text')?.focus()
        // Offset 1 is behind the first character of the mark. In `慢慢` that is the middle, which
        // gives `慢得慢`; in `话` it is the end, which gives `话的`.
        getSelection()?.collapse(mark.firstChild, 1)
      })
    await compose('d')
    await compose('de')
    await compose('dei')
    await input.send('Input.insertText', { text: result })
  }

  await wiki.open('Composed')
  await expectCards('Added: 慢慢', 'Added: 话')
  await composeIn('慢慢', '得')
  await expectFile(rel, '湖水在夏天慢得慢变绿。', '旧的一段话。')
  // Writing in the first block has accepted its change, so its card and its mark go while those of
  // the other block stay.
  await expectCards('Added: 话')
  await expect.poll(() => editor().locator('.review-ins').allTextContents(), PATIENCE).toEqual(['话'])

  await composeIn('话', '的')
  await expectFile(rel, '湖水在夏天慢得慢变绿。', '旧的一段话的。')
  await expect.poll(() => editor().locator('.review-ins').count(), PATIENCE).toBe(0)
})

test('a change can be reverted right after the paragraph below it was moved above it', async () => {
  const { keyboard } = wiki.app.page
  const rel = '输出/Moved.md'
  await wiki.open('Moved')
  await expectCards('Added: very', 'Added: The')
  await editor().getByText('Mine.').click()
  // Selects and cuts the line, removes the empty paragraph with `Backspace`, which puts the caret
  // at the end of the block above, and goes to that block's start. The pasted `Mine.` and `Enter`
  // then make a paragraph above it.
  for (const key of ['End', 'Shift+Home', 'Control+x', 'Backspace', 'Home', 'Control+v', 'Enter'])
    await keyboard.press(key)
  // The changed block is now one place further down than when its card appeared, so the revert has
  // to follow the block and not its old position.
  await press('Revert', 'very')
  await expectCards('Added: The')
  await expectFile(rel, 'Start.', 'Mine.', 'The lake is cold.', 'Kept.', 'The End.')
})

test('writing in a changed block accepts its change, "Reject all" undoes the others, and Control+Z takes that back', async () => {
  const { keyboard } = wiki.app.page
  const rel = '输出/Results.md'
  const list = '- Results mine\n  - silt\n- Plans'
  await wiki.open('Results')
  await expectCards('Added: New.', 'ice → silt', 'Removed “Gone.”')
  // The list is one block, so typing in its first item also accepts `ice → silt` in its second.
  await typeAfter('Results', ' mine')
  await expectCards('Added: New.', 'Removed “Gone.”')
  await button('Reject all').click()
  await expectCards()
  await typeAfter('End.', ' More.')
  await expectFile(rel, list, 'Gone.', 'End. More.')
  // The first undo takes back ` More.`, the second the whole "Reject all". The typed ` mine` is
  // older than both and stays.
  await keyboard.press('Control+z')
  await keyboard.press('Control+z')
  await expectFile(rel, 'New.', list, 'End.')
  await expectCards()
})

test('of two equal blocks that were removed, each can be put back once', async () => {
  const rel = '输出/Rules.md'
  await wiki.open('Rules')
  await expect.poll(() => cards().count(), PATIENCE).toBe(2)
  // Both removed blocks read `---`, so a card can be picked by its place alone. The second one has
  // to restore the rule after `Two.`, not the one before it.
  await cards().nth(1).getByRole('button', { name: 'Revert' }).click()
  await expectFile(rel, 'One.', 'Two.', '---', 'Three.')
  await expectSaved()
  // Playwright refuses to click when a locator matches several elements, so this line also
  // requires that a single card is left.
  await cards().getByRole('button', { name: 'Revert' }).click()
  await expectFile(rel, 'One.', '---', 'Two.', '---', 'Three.')
  await expectCards()
})

test('a page that is not being edited is reviewed block by block', async () => {
  const rel = 'concepts/Silt.md'
  // The window is wide enough for the cards beside the page's local graph.
  await wiki.app.page.setViewportSize({ width: 1800, height: 900 })
  await wiki.open('Silt')
  await expectCards('Fine. → Very fine.', 'Removed “Gone.”', 'Added: New.')
  await press('Revert', 'Gone.')
  await expectFile(rel, 'Very fine.', 'Gone.', 'See [[Narrow]].', 'New.')
  await expectCards('Fine. → Very fine.', 'Added: New.')
  // Keeping writes no new text but takes the change off the list, so "Reject all" leaves `New.` in
  // the file and undoes just the first change.
  await press('Keep', 'New.')
  await expectCards('Fine. → Very fine.')
  await button('Reject all').click()
  await expectFile(rel, 'Fine.', 'Gone.', 'See [[Narrow]].', 'New.')
  await expectCards()
})

test('only the blocks in sight of a long page are drawn, and the change at its end can be reached', async () => {
  const { page } = wiki.app
  await wiki.open('Long')
  await page.locator('[data-review-row]').scrollIntoViewIfNeeded()
  await expectCards('Old. → New.')
  // With one `strong` to a line, fewer than 250 of the 500 lines may be in the document.
  expect(await page.locator('[data-review-body] strong').count()).toBeLessThan(LONG.length / 2)
  await press('Revert', 'New.')
  await expectFile('concepts/Long.md', ...LONG, 'Old.')
})

test('a citation leads to its block in a page that is reviewed block by block', async () => {
  const { page } = wiki.app
  await wiki.open('Citing')
  await editor().locator('.citation-chip').click()
  await button('Open source').click()
  const cited = page.locator('[data-review-body] [data-block-id="abc123"]')
  const isInView = () =>
    cited.evaluate((block) => {
      // `elementFromPoint` gives null outside the window and another element where the block is
      // covered. `contains` is false for both, so being in the document is not enough.
      const { x, y } = block.getBoundingClientRect()
      return block.contains(document.elementFromPoint(x + 5, y + 5))
    })
  // Waits for the block to be drawn and its animations to end, so that its position is measured at
  // rest.
  await cited.evaluate((block) => Promise.all(block.getAnimations().map(({ finished }) => finished)))
  await expect.poll(isInView, PATIENCE).toBe(true)
})

test('dots open the cards in a narrow window, and Escape closes only the card', async () => {
  const { page } = wiki.app
  await page.setViewportSize({ width: 800, height: 700 })
  await wiki.open('Narrow')
  const dots = button('Show the AI change here')
  // The dots follow the order of the changes: 0 is the edited first block, 1 the removed `Two.`, 2
  // the added `Four.`.
  await dots.nth(1).click()
  await expectCards('Removed “Two.”')
  await page.keyboard.press('Escape')
  await expectCards()
  // The dot works again after Escape, so closing the card decided nothing. The next dot then
  // replaces the open card, as the list holds just `Added: Four.`.
  await dots.nth(1).click()
  await dots.nth(2).click()
  await expectCards('Added: Four.')
  expect(await editor().locator('.review-active').first().textContent()).toBe('Four.')
  await press('Keep', 'Four.')
  await button('Reject all').click()
  // Rejecting brings back the words `One.` but leaves the block's id, so links to that block still
  // find it.
  await expectFile('输出/Narrow.md', 'One. ^abc123', 'Two.', 'Three.', 'Four.')
})
