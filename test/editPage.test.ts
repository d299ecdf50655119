// The tool `edit_page` in the running application: on pages in which the user is typing, and with modules.

import { execFileSync } from 'node:child_process'
import { readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { SHOWN_SOURCES } from '@quillmere/core/tools/modules/testing/shownSources.ts'
import { findModuleFences } from '@quillmere/core/wikiModuleFence.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { htmlModule, reactModule } from './modulePages.ts'
import { type CallTool, connectTools } from './toolCalls.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

const PATIENCE = { timeout: 20_000 }
const SKILL = new URL('../agent/skills/interactive-modules/SKILL.md', import.meta.url)
/**
 * Makes pages and expected results alike, with a blank line between blocks: text('a', 'b') ends in
 * "a", a blank line, "b" and a line break. Tests can therefore compare whole files.
 */
const text = (...blocks: string[]) => `---\ntopic: Lakes\n---\n\n${blocks.join('\n\n')}\n`
/**
 * Thirty of these above and below the edited line make the page far taller than the window, so
 * that there is something to scroll.
 */
const LINES = Array(30).fill('A line that is long enough to need a second one in a narrower column.')
/**
 * Changes its state about every 30 milliseconds, so a page that holds it hardly ever comes to
 * rest.
 */
const CLOCK = htmlModule(
  'Clock',
  '<script>setInterval(() => quillmereModule.setState({ at: Date.now() }), 30)</script>',
)

let wiki: WikiWindow
let callTool: CallTool

beforeAll(async () => {
  wiki = await startWithWiki({
    files: {
      'questions/Lakes.md': '',
      '输出/Shared.md': text('The lake is green.', 'Notes:', 'The end.'),
      '输出/Same line.md': text('The lake is green. Notes:'),
      '输出/Listed.md': text('- The lake is green.\n- Notes:\n- Last.'),
      '输出/Long.md': text(...LINES, 'The lake is green.', 'Notes:', ...LINES),
      '输出/Ticking.md': text('The lake is green.', 'Notes:', CLOCK),
      '输出/Reborn.md': text('Notes:'),
      '输出/Unfiled.md': 'Once here.\n',
      'concepts/Algae.md': text('Once here.'),
      '输出/Doomed.md': text('Notes:'),
    },
  })
  await wiki.app.page.setViewportSize({ width: 1400, height: 1000 })
  callTool = await connectTools(wiki.app)
})

afterAll(() => wiki.app.stop())

const editPage = (args: Record<string, unknown>) => callTool('edit_page', args)
const editor = () => wiki.app.page.locator('.page-text[contenteditable="true"]:visible')
const cards = () => wiki.app.page.locator('[data-review-card]:visible')
const frame = (title: string) => wiki.app.page.frameLocator(`iframe[title="${title}"]`)

/**
 * Leaves the caret right behind "Notes:", which is why the expected texts read "Notes:" followed
 * directly by what was typed.
 */
async function openForTyping(title: string): Promise<void> {
  await wiki.open(title)
  await editor().getByText('Notes:').click()
  await wiki.app.page.keyboard.press('End')
}

/** Types numbered words without a pause, from before `work` begins until after it has ended. Returns what was typed. */
async function typeDuring(work: () => Promise<unknown>): Promise<string> {
  let typed = ''
  let count = 0
  // The condition is looked at after each word, so at least one word is typed and none is cut
  // short.
  async function typeWords(until: () => boolean): Promise<void> {
    do {
      const word = ` w${count++}`
      await wiki.app.page.keyboard.type(word, { delay: 40 })
      typed += word
    } while (!until())
  }
  // Two words, w0 and w1, go in before the work begins, so that it meets a page with fresh typing.
  await typeWords(() => count === 2)
  let isDone = false
  // The flag is set in `finally`, so the typing also ends when the work fails, and the failure is
  // then passed on to the test.
  await Promise.all([work().finally(() => (isDone = true)), typeWords(() => isDone)])
  // Two more words follow the end of the work. If six had been typed by then, `last` is 8, and w6
  // and w7 are added.
  const last = count + 2
  await typeWords(() => count === last)
  return typed
}

test('edits of a page in which the user is typing lose no word of either side, and wait for review', async () => {
  await openForTyping('Shared')
  const typed = await typeDuring(async () => {
    await editPage({ action: 'edit', title: 'Shared', old_text: 'is green', new_text: 'is blue in winter' })
    await editPage({ action: 'edit', title: 'Shared', position: 'end', new_text: 'Appended.' })
  })
  const file = () => wiki.read('输出/Shared.md')
  // The words were typed between the two edited places, so all three changes must meet in one
  // file.
  await expect.poll(file, PATIENCE).toBe(text('The lake is blue in winter.', `Notes:${typed}`, 'The end.', 'Appended.'))
  await expect.poll(() => cards().count(), PATIENCE).toBe(2)

  // The first card belongs to the changed sentence. Its revert must bring back "green" and leave
  // both the typed words and the appended paragraph.
  await cards().first().getByRole('button', { name: 'Revert' }).click()
  await expect.poll(file, PATIENCE).toBe(text('The lake is green.', `Notes:${typed}`, 'The end.', 'Appended.'))
})

test('an edit of the very paragraph in which the user is typing loses no word either', async () => {
  await openForTyping('Same line')
  const typed = await typeDuring(() =>
    editPage({ action: 'edit', title: 'Same line', old_text: 'is green', new_text: 'is blue in winter' }),
  )
  // A key that falls into the moment of the write leaves both versions of the paragraph.
  await expect.poll(() => wiki.read('输出/Same line.md'), PATIENCE).toContain(`. Notes:${typed}\n`)
  expect(wiki.read('输出/Same line.md')).toContain('The lake is blue in winter.')
})

test('the caret keeps its place behind a typed blank when the list grows before it', async () => {
  await openForTyping('Listed')
  // The blank at the end is the delicate part, as Markdown does not keep one at the end of a line.
  // If the edit dropped it or moved the caret before it, the result would not read "one two".
  await wiki.app.page.keyboard.type(' one ')
  await editPage({ action: 'edit', title: 'Listed', old_text: 'green', new_text: 'blue in winter' })
  await editor().getByText('blue in winter').waitFor()
  await wiki.app.page.keyboard.type('two')
  const expected = text('- The lake is blue in winter.\n- Notes: one two\n- Last.')
  await expect.poll(() => wiki.read('输出/Listed.md'), PATIENCE).toBe(expected)
})

test('the line in which the user types stays where it is on the screen while text is added above it', async () => {
  await openForTyping('Long')
  const lineTop = async () => Math.round((await editor().getByText('Notes:').boundingBox())?.y ?? 0)
  const before = await lineTop()
  // The edit adds nine paragraphs above the line, which would push it down unless the page scrolls
  // by the same amount.
  await typeDuring(() =>
    editPage({
      action: 'edit',
      title: 'Long',
      old_text: 'is green.',
      new_text: `is blue.${'\n\nAnd cold.'.repeat(9)}`,
    }),
  )
  // The card shows that the edit has arrived on the screen; a measurement before that would prove
  // nothing.
  await cards().first().waitFor()
  // The browser may place a line between two pixels.
  expect(Math.abs((await lineTop()) - before)).toBeLessThanOrEqual(1)
})

test('a module that keeps setting its state does not hold up a rewrite, nor count as a change to review', async () => {
  const file = () => wiki.read('输出/Ticking.md')
  await openForTyping('Ticking')
  // Once its state is in the file, the module is known to be running, and the edit meets a page
  // that keeps changing.
  await expect.poll(file, PATIENCE).toContain('"at":')
  const typed = await typeDuring(() =>
    editPage({ action: 'edit', title: 'Ticking', old_text: 'green', new_text: 'blue' }),
  )
  await expect.poll(file, PATIENCE).toContain(`The lake is blue.\n\nNotes:${typed}\n`)
  // The single card stands for the edit. The state, which has changed many times by now, has none.
  await expect.poll(() => cards().count(), PATIENCE).toBe(1)

  // The rewrite names the module as m1 instead of repeating its code, so the page is read through
  // the tool first.
  await callTool('browse_topics', { action: 'read', title: 'Ticking' })
  await editPage({ action: 'edit', title: 'Ticking', rewrite: true, new_text: 'Anew.\n\n[quillmere-module m1]' })
  await editor().getByText('Anew.').waitFor()
  // The earlier edit was still waiting for review as well, so rejecting everything leads back to
  // "green" and not to "blue".
  await wiki.app.page.getByRole('button', { name: 'Reject all' }).click()
  await expect.poll(file, PATIENCE).toContain(`The lake is green.\n\nNotes:${typed}\n`)
})

test('an open page that is deleted stays deleted, and its last words are in the history', async () => {
  await openForTyping('Doomed')
  await wiki.app.page.keyboard.type(' last words')
  await editPage({ action: 'delete', title: 'Doomed' })
  // Leaving the deleted page is the moment at which an editor might still write its text, and so
  // bring the file back.
  await wiki.open('Shared')
  await editor().getByText('The end.').waitFor()
  expect(() => wiki.read('输出/Doomed.md')).toThrow('ENOENT')
  const history = execFileSync('git', ['log', '-p', '--', '输出/Doomed.md'], { cwd: wiki.root, encoding: 'utf8' })
  // The plus sign marks an added line in the history: the words typed just before the deletion
  // were recorded before the file went.
  expect(history).toContain('+Notes: last words')
})

test('a deletion that removed no page does not promise that it can be recovered', async () => {
  const { note } = await editPage({ action: 'delete', titles: ['Nowhere', 'Never'] })
  expect(note).not.toContain('recover')
})

test('the title of a deleted page is free even while its tab is open, and the tab shows the new page', async () => {
  await openForTyping('Reborn')
  await editPage({ action: 'delete', title: 'Reborn' })
  await editor().waitFor({ state: 'detached' })
  await editPage({ action: 'create', kind: '总结', topic: 'Lakes', title: 'Reborn', body: 'Second life.' })
  // The page is not opened again after its creation, so the tab that was left open must pick up
  // the new text by itself.
  await editor().getByText('Second life.').waitFor()
})

// Covers a summary without front matter, which has no topic, and a concept.
test.each(['Unfiled', 'Algae'])('the screen of the deleted page "%s" no longer shows it as saved', async (title) => {
  await wiki.open(title)
  await wiki.app.page.locator('.page-text:visible').getByText('Once here.').waitFor()
  await editPage({ action: 'delete', title })
  await wiki.app.page.getByText("This page isn't in the wiki").waitFor()
})

test('a link that leads out of the folder reaches no file', async () => {
  const outside = join(wiki.root, '..', 'Secret.md')
  writeFileSync(outside, 'Secret.\n')
  // The link lies among the pages, while the file it leads to is beside the wiki's folder.
  symlinkSync(outside, join(wiki.root, '输出/Secret.md'))
  await editPage({ action: 'create', kind: '概念', topic: 'Lakes', title: 'Silt', body: 'Makes the folder be read.' })
  await expect(editPage({ action: 'edit', title: 'Secret', rewrite: true, new_text: 'Gone.' })).rejects.toThrow()
  // A refusal alone would not show that nothing was written before it, so the file itself is read
  // as well.
  expect(readFileSync(outside, 'utf8')).toBe('Secret.\n')
})

test("the skill's examples pass the tool without a warning, and work", async () => {
  const examples = findModuleFences(readFileSync(SKILL, 'utf8')).map(({ raw }) => raw)
  // Guards the rest of the test: if no example were found, the body would be empty and would pass
  // without a warning.
  expect(examples).toHaveLength(3)
  const body = examples.join('\n\n')
  expect(
    await editPage({ action: 'create', kind: '总结', topic: 'Lakes', title: 'Examples', body }),
  ).not.toHaveProperty('warnings')
  await wiki.open('Examples')
  await frame('Check yourself').getByRole('button', { name: 'Show answer' }).first().click()
  await frame('Check yourself').getByText('About ninety minutes.').waitFor()
  await frame('Sleep research').getByText('Brain waves recorded').waitFor()
  await frame('Hours of sleep').getByRole('slider').fill('4')
  await frame('Hours of sleep').getByText('4 cycles are 6 hours').waitFor()
})

test('modules that the compile check accepts are shown in their frames', async () => {
  const sources = Object.entries(SHOWN_SOURCES)
  // The titles serve twice, as names of the modules and, below, to find the frame of each by its
  // title.
  const body = sources.map(([title, code]) => reactModule(title, code)).join('\n\n')
  await editPage({ action: 'create', kind: '总结', topic: 'Lakes', title: 'Accepted', body })
  await wiki.open('Accepted')
  for (const [title] of sources) await frame(title).getByText('shown').waitFor()
})
