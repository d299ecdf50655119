// A tool writes to the very page in which the user is typing: no word is lost, and the tool's can be reviewed.

import { execFileSync } from 'node:child_process'
import type { Row } from '@quillmere/core/db/connection.ts'
import { digestRel, localDate } from '@quillmere/core/tools/briefing/digest.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { htmlModule } from './modulePages.ts'
import { type CallTool, connectTools } from './toolCalls.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

const PATIENCE = { timeout: 20_000 }
const REL = '输出/Notes.md'
const OPEN = '输出/Open.md'
const COMPOSED = '输出/Composed.md'
const THAW = 'concepts/Thaw.md'
const TIDES = '输出/Tides.md'
const WAVES = '输出/Waves.md'
const REMOVED = '输出/Removed.md'
const PONDS = '输出/Ponds.md'
const RIVERS = '输出/Rivers.md'
/**
 * Builds the whole file, front matter and final newline included, so comparisons with it also
 * catch stray blank lines and changed spacing.
 */
const text = (...blocks: string[]) => `---\ntopic: Lakes\n---\n\n${blocks.join('\n\n')}\n`

let wiki: WikiWindow
let callTool: CallTool

beforeAll(async () => {
  // All tests share this one application, but each works on a page of its own, so edits and open
  // reviews of one test do not reach the text that another compares.
  wiki = await startWithWiki({
    files: {
      'questions/Lakes.md': '',
      [REL]: text('Start.', 'End.'),
      [OPEN]: text('Start.', 'End.'),
      [COMPOSED]: text('The lake.', 'End.'),
      [TIDES]: text(htmlModule('High tide', '<p>old</p>\n<p>old</p>')),
      [WAVES]: text(htmlModule('Waves', '<p>old</p>')),
      [THAW]: 'Above.\n\nMine\n\nBelow.\n',
      [REMOVED]: text('Start.', 'The lake.', 'End.'),
      [PONDS]: text(
        '- first\n- second\n- third',
        '| Lake | Depth |\n| --- | --- |\n| Erie | 64 |\n| Como | 425 |',
        '湖水很冷。',
      ),
      [RIVERS]: text('Start.'),
    },
    rows: {
      feeds: [{ id: 'notes', title: 'Field Notes', url: 'http://127.0.0.1:9/feed', enabled: 0, created_at: 1 }],
      feed_items: [{ id: 'abcdef1234', feed_id: 'notes', guid: 'ice', title: 'Late ice', fetched_at: Date.now() }],
    },
  })
  await wiki.app.page.setViewportSize({ width: 1400, height: 900 })
  wiki.app.page.setDefaultTimeout(PATIENCE.timeout)
  callTool = await connectTools(wiki.app)
})
afterAll(() => wiki?.app.stop())

const editor = () => wiki.app.page.locator('.page-text[contenteditable="true"]:visible')
const press = (name: string) => wiki.app.page.getByRole('button', { name, exact: true }).first().click()

/**
 * The caret ends up at the end of the line that was clicked, not right behind `words`; with 'Erie'
 * that is the end of the table cell.
 */
async function caretAfter(words: string): Promise<void> {
  await editor().getByText(words).click()
  await wiki.app.page.keyboard.press('End')
}

/** Types as an input method does: `compose` shows the letters of a word, `commit` puts the word in their place. */
async function inputMethod() {
  // Playwright's keyboard has no call for an unfinished composition, so the letters go through a
  // Chrome DevTools Protocol session.
  const input = await wiki.app.page.context().newCDPSession(wiki.app.page)
  return {
    compose: (letters: string) =>
      input.send('Input.imeSetComposition', {
        text: letters,
        selectionStart: letters.length,
        selectionEnd: letters.length,
      }),
    commit: (word: string) => input.send('Input.insertText', { text: word }),
  }
}

/** Types without a pause until the tools are done, and returns what was typed. */
async function typeDuring(callTools: () => Promise<unknown>): Promise<string> {
  // The digits follow from the length: ' Mine' has 5 characters, so the next keys are 5, 6, 7 and
  // so on, wrapping from 9 to 0. A lost, doubled or swapped key breaks the sequence and shows in
  // the comparison.
  let typed = ' Mine'
  await wiki.app.page.keyboard.type(typed)
  let areToolsDone = false
  async function keepTyping(): Promise<void> {
    while (!areToolsDone) {
      const key = String(typed.length % 10)
      await wiki.app.page.keyboard.type(key, { delay: 40 })
      typed += key
    }
  }
  const typing = keepTyping()
  try {
    // The tools start only after ' Mine' has been typed, so they always meet a page with fresh
    // input in it.
    await callTools()
  } finally {
    // Runs also when a tool call fails, since the loop would otherwise go on typing into the next
    // test. Waiting for it lets the last key be added to `typed` before that is returned.
    areToolsDone = true
    await typing
  }
  return typed
}

test('no key is lost while the user types without a pause and a tool appends again and again', async () => {
  await wiki.open('Notes')
  await caretAfter('Start.')
  const added = Array.from({ length: 8 }, (_, number) => `Added ${number}.`)
  const typed = await typeDuring(async () => {
    for (const new_text of added)
      await callTool('edit_page', { action: 'edit', title: 'Notes', position: 'end', new_text })
  })
  await expect.poll(() => wiki.read(REL), PATIENCE).toBe(text(`Start.${typed}`, 'End.', ...added))
  // Rejecting takes away the eight appended paragraphs, while the text typed in between stays: it
  // belongs to the user and is no part of the review.
  await press('Reject all')
  await expect.poll(() => wiki.read(REL), PATIENCE).toBe(text(`Start.${typed}`, 'End.'))
})

test('a tool changes the items, the cells and the words beside those that the user is typing', async () => {
  const change = (old_text: string, new_text: string) =>
    callTool('edit_page', { action: 'edit', title: 'Ponds', old_text, new_text })
  await wiki.open('Ponds')
  await caretAfter('second')
  // The second change puts a new item directly behind the one being typed in, so the caret's item
  // gets a changed neighbour on both sides.
  const item = await typeDuring(async () => {
    await change('first', 'new first')
    await change('- third', '- new\n- third')
  })
  await caretAfter('Erie')
  // First a cell in the same row as the caret, then one in the row below.
  const cell = await typeDuring(async () => {
    await change('64', '65')
    await change('| Como | 425 |', '| Como | 426 |')
  })
  await caretAfter('湖水很冷。')
  // Here the change falls into the very paragraph of the caret: its first two characters are
  // replaced while keys arrive at its end.
  const words = await typeDuring(() => change('湖水', '河水'))
  const list = `- new first\n- second${item}\n- new\n- third`
  const table = `| Lake | Depth |\n| --- | --- |\n| Erie${cell} | 65 |\n| Como | 426 |`
  await expect.poll(() => wiki.read(PONDS), PATIENCE).toBe(text(list, table, `河水很冷。${words}`))
})

test('what the user types stands where a tool changes the same word, and the history has its version', async () => {
  await wiki.open('Rivers')
  await caretAfter('Start.')
  // The tool looks for ' Mine', which exists only because the user has just typed it, so the edit
  // has to see that input. The user's word wins in the page, and the tool's is kept as an added
  // line in the git history.
  const typed = await typeDuring(() =>
    callTool('edit_page', { action: 'edit', title: 'Rivers', old_text: ' Mine', new_text: ' Yours' }),
  )
  await expect.poll(() => wiki.read(RIVERS), PATIENCE).toBe(text(`Start.${typed}`))
  expect(execFileSync('git', ['log', '-p'], { cwd: wiki.root, encoding: 'utf8' })).toContain('+Start. Yours')
})

test('a word being composed, an open menu, an open formula and Undo still work after a tool has written', async () => {
  const { page } = wiki.app
  const append = (new_text: string) =>
    callTool('edit_page', { action: 'edit', title: 'Open', position: 'end', new_text })
  const { compose, commit } = await inputMethod()
  await wiki.open('Open')
  await caretAfter('Start.')
  // The composition stays open across the tool's write. If the write broke it off, 'hu' would be
  // left behind as text, and the page could not end up with 'Start.湖水'.
  await compose('hu')
  await append('One.')
  await compose('hushui')
  await commit('湖水')
  await editor().getByText('One.').waitFor()

  await page.keyboard.type('\n[[Lak')
  await page.getByRole('menuitem', { name: 'Lakes' }).waitFor()
  await append('Two.')
  await editor().getByText('Two.').waitFor()
  // The first Enter takes the menu's item, which shows that the menu outlived the write of 'Two.'.
  // The second starts a new paragraph, and the last one runs `/gs`, which opens the formula.
  await page.keyboard.type('\n\n/gs\n')
  // Without this wait the 'a' could be typed before the formula's field has the focus.
  await page.locator('textarea:focus').waitFor()
  await page.keyboard.type('a')
  await append('Three.')
  await editor().getByText('Three.').waitFor()
  await page.keyboard.type('+b\n')
  const mine = ['Start.湖水', '[[questions/Lakes.md|Lakes]]', '$$\na+b\n$$', 'End.']
  await expect.poll(() => wiki.read(OPEN), PATIENCE).toBe(text(...mine, 'One.', 'Two.', 'Three.'))

  await caretAfter('Start.湖水')
  // The text is typed as one edit, since Undo takes back only the last of several edits with a pause between them.
  await page.keyboard.insertText(' Gone')
  // The tool's write is now the latest change in the page, yet Undo must take back ' Gone' and
  // leave 'Four.' in place.
  await append('Four.')
  await editor().getByText('Four.').waitFor()
  await page.keyboard.press('Control+z')
  await expect.poll(() => wiki.read(OPEN), PATIENCE).toBe(text(...mine, 'One.', 'Two.', 'Three.', 'Four.'))
})

test('a tool changes the paragraph in which a word is being composed: its letters never reach the file', async () => {
  const { compose, commit } = await inputMethod()
  await wiki.open('Composed')
  await caretAfter('The lake.')
  await compose('hu')
  await callTool('edit_page', { action: 'edit', title: 'Composed', old_text: 'The', new_text: 'A' })
  // Read at once, without polling: the tool's change is in the file when the call resolves, and
  // the unfinished 'hu' is not.
  expect(wiki.read(COMPOSED)).toBe(text('A lake.', 'End.'))
  await compose('hushui')
  await commit('湖水')
  await expect.poll(() => wiki.read(COMPOSED), PATIENCE).toBe(text('A lake.湖水', 'End.'))
})

test("in a page's source the caret stays in its line while a tool changes others, and no half word is saved", async () => {
  const { page } = wiki.app
  const { compose, commit } = await inputMethod()
  await wiki.open('Thaw')
  await press('Edit source')
  const source = page.getByRole('textbox', { name: 'Edit source' })
  // Two steps down from the top lead past 'Above.' and the blank line to 'Mine', the third line.
  await source.press('Control+Home')
  for (const key of ['ArrowDown', 'ArrowDown', 'End']) await source.press(key)
  // The first change is above the caret and makes the text 5 characters longer, so a caret kept as
  // a mere offset would slip out of place. The second is below it and must not move it at all.
  for (const [old_text, new_text] of [
    ['Above', 'High above'],
    ['Below', 'Far below'],
  ]) {
    await page.keyboard.type(' one')
    await callTool('edit_page', { action: 'edit', title: 'Thaw', old_text, new_text })
    // The next keys may come only after the field shows the tool's text, or they would not test
    // the caret after a rewrite.
    await expect.poll(() => source.inputValue(), PATIENCE).toContain(new_text)
  }
  await page.keyboard.type(' two ')
  await compose('hu')
  await callTool('edit_page', { action: 'edit', title: 'Thaw', old_text: 'High above', new_text: 'Above' })
  // The finished words are saved down to the space after 'two', while the letters being composed
  // are left out.
  expect(wiki.read(THAW)).toBe('Above.\n\nMine one one two \n\nFar below.\n')
  await compose('hushui')
  await commit('湖水')
  await expect.poll(() => wiki.read(THAW), PATIENCE).toBe('Above.\n\nMine one one two 湖水\n\nFar below.\n')

  await source.press('Control+End')
  // The trailing space is typed before the tool writes and must survive the rewrite of the field,
  // or the result would read 'Lastwords'.
  await page.keyboard.type(' Last ')
  await callTool('edit_page', { action: 'edit', title: 'Thaw', old_text: 'Above', new_text: 'High above' })
  await expect.poll(() => source.inputValue(), PATIENCE).toContain('High above')
  await page.keyboard.type('words')
  await expect.poll(() => wiki.read(THAW), PATIENCE).toMatch(/Far below\. Last words\n$/)
})

test("in a module's code and title the caret stays where it is while a tool changes them", async () => {
  const { page } = wiki.app
  const [code, title] = [page.getByLabel('Module code'), page.getByLabel('Module title')]
  const change = (changed: Row) => callTool('edit_page', { action: 'edit', title: 'Tides', module: 'm1', ...changed })
  await wiki.open('Tides')
  await press('Edit code')
  for (const key of ['Control+Home', 'End']) await code.press(key)
  // The tool adds a line on top, so the caret's line becomes the second. Both old lines read the
  // same, so only the place of '12' shows whether the caret stayed with its own line or went to
  // the twin below.
  await change({ code: '<p>new</p>\n<p>old</p>\n<p>old</p>' })
  await expect.poll(() => code.inputValue(), PATIENCE).toContain('new')
  await page.keyboard.type('12')
  // With the caret at the very start, the longer title must not push it: '34' comes out before
  // 'High tides'.
  await title.press('Home')
  await change({ module_title: 'High tides' })
  await expect.poll(() => title.inputValue(), PATIENCE).toBe('High tides')
  await page.keyboard.type('34')
  const written = htmlModule('34High tides', '<p>new</p>\n<p>old</p>12\n<p>old</p>')
  await expect.poll(() => wiki.read(TIDES), PATIENCE).toBe(text(written))
})

test('a tool replaces the code of a module only once it has read what the user typed there', async () => {
  const change = (code: string) => callTool('edit_page', { action: 'edit', title: 'Waves', module: 'm1', code })
  const read = () => callTool('browse_topics', { action: 'read', title: 'Waves', module: 'm1' })
  await wiki.open('Waves')
  await press('Edit code')
  // This read gives the tool a known version of the module. The typing that follows makes it
  // outdated, which is why the first change is refused.
  await read()
  await wiki.app.page.getByLabel('Module code').press('Control+End')
  await wiki.app.page.keyboard.type(' mine')
  await expect(change('<p>new</p>')).rejects.toThrow('you have not read that version')
  // The refusal leaves the file with the user's text, which has been saved by then although
  // nothing waited for it.
  expect(wiki.read(WAVES)).toBe(text(htmlModule('Waves', '<p>old</p> mine')))
  expect(await read()).toMatchObject({ code: '<p>old</p> mine' })
  // The same tool may write now, because the read just above returned the code with ' mine' in it.
  await change('<p>new</p> mine')
  expect(wiki.read(WAVES)).toBe(text(htmlModule('Waves', '<p>new</p> mine')))
})

test('a tool removes the paragraph in which the user types: its words can be put back after the next keys', async () => {
  await wiki.open('Removed')
  await caretAfter('The lake.')
  await wiki.app.page.keyboard.type(' Mine')
  // The text to remove includes the ' Mine' just typed and the blank line behind it, so the whole
  // paragraph goes and the caret loses its place. The next keys land at the end of the paragraph
  // before: 'Start.More'.
  await callTool('edit_page', { action: 'edit', title: 'Removed', old_text: 'The lake. Mine\n\n', new_text: '' })
  await editor().locator('.review-del-block').waitFor()
  await wiki.app.page.keyboard.type('More')
  // Cuts the file at blank lines, drops the front matter and sorts the rest, so the order of the
  // restored paragraph and 'Start.More' is left open. 'End.' must still come last, as it carries
  // the final newline.
  const paragraphs = () => wiki.read(REMOVED).split(/\n\n+/).slice(1).sort()
  await expect.poll(paragraphs, PATIENCE).toEqual(['End.\n', 'Start.More'])
  await press('Revert')
  await expect.poll(paragraphs, PATIENCE).toEqual(['End.\n', 'Start.More', 'The lake. Mine'])
})

test('a briefing appears on the open screen, and its rewrite can be undone to what the user had just typed', async () => {
  // The link names the feed item by the first 8 characters of its id, 'abcdef1234'.
  const write = (lead: string) =>
    callTool('edit_page', { action: 'create', kind: '速递', body: `${lead} [[feed:abcdef12]]` })
  await press('Daily digest')
  await wiki.app.page.getByRole('button', { name: 'Turn on' }).waitFor()
  await write('Ice is late.')
  await caretAfter('Ice is late.')
  await wiki.app.page.keyboard.type(' Mine')
  // The second briefing of the day replaces the first, and the reply tells the tool that the user
  // had edited it.
  expect(await write('Ice has come.')).toMatchObject({ overwritten: true, edited_by_user: true })
  await editor().getByText('has come').waitFor()
  await press('Reject all')
  // Rejecting brings back the first briefing together with ' Mine', which stands behind the link
  // because the caret had gone to the end of the line. The pattern leaves the length of the id in
  // the link open.
  await expect.poll(() => wiki.read(digestRel(localDate())), PATIENCE).toMatch(/Ice is late\. \[\[feed:\w+\]\] Mine\n$/)
})
