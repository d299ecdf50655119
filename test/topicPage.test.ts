// A topic's page in the running application: what it does to sources and pages, and that every Undo works on the files
// as they are then, after the page was left and another program has written to them.

import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { pageOfTopic, topicFile } from './topicFolder.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 })

/**
 * One wait gives up after 20 seconds, well before the 90 of a whole test, so a failure points to
 * the step that hung.
 */
const PATIENCE = { timeout: 20_000 }
const MUD = '输出/Mud.md'
/**
 * The sources `fog` and `spam` are in the database but in no topic, so tests can file them as new
 * ones.
 */
const START = { Lakes: ['ice', 'reeds'], Rivers: ['delta'] }

let wiki: WikiWindow
let page: Page
const errors: string[] = []

beforeAll(async () => {
  const ids = ['ice', 'reeds', 'delta', 'fog', 'spam']
  // The file lies outside the wiki folder. Its path is the answer to the system's file dialog,
  // which the import test opens.
  const imported = join(mkdtempSync(join(tmpdir(), 'quillmere-shelf-')), 'Rain.txt')
  writeFileSync(imported, 'Rain falls on the lake.\n')
  wiki = await startWithWiki({
    rows: {
      books: ids.map((id) => ({ id, title: `On ${id}`, format: 'article', file_path: id, created_at: 1 })),
      content_raw: ids.map((id) => ({ book_id: id, raw_text: `<p>All about ${id}.</p>` })),
    },
    dialogAnswers: [[imported]],
  })
  page = wiki.app.page
  page.setDefaultTimeout(PATIENCE.timeout)
  page.on('pageerror', ({ message }) => errors.push(message))
  await page.setViewportSize({ width: 1280, height: 900 })
})
// The application keeps running between tests, and only files and browser storage are set back.
// The database is not: "On spam" stays deleted after the import test, so tests that need it have
// to come before that one.
beforeEach(async () => {
  // The function runs in the page, where `wiki` does not exist, so the root is handed over as an
  // argument. The pins are emptied before the reload, so that the page starts without them.
  await page.evaluate((root) => localStorage.setItem('velto.topicPins', JSON.stringify({ [root]: [] })), wiki.root)
  await page.reload()
  // Whole folders go, so that pages a test has created do not reach the next one, which may
  // compare the full list of files. `force` accepts a folder that is not there.
  for (const folder of ['questions', '输出', 'concepts'])
    rmSync(join(wiki.root, folder), { recursive: true, force: true })
  for (const [title, ids] of Object.entries(START)) writeTopic(title, ids)
  wiki.write(MUD, pageOfTopic('Lakes', 'Mud remembers.'))
  // Tests rely on each of these links: the one to Mud is the reference that breaks when Mud is
  // deleted, the one to Rivers shows that topic as referenced, and the last makes "On fog" a
  // linked source of Lakes.
  wiki.write('concepts/Turnover.md', pageOfTopic('Lakes', 'See [[Mud]], [[Rivers]] and [[book:fog]].'))
  // `Object.keys` returns a finished list, so removing entries inside the loop skips none. Without
  // this, tabs left open by one test could return in the next and spoil the checks that no tab is
  // left.
  await page.evaluate(() => {
    for (const key of Object.keys(localStorage)) if (key.startsWith('pageTabs:')) localStorage.removeItem(key)
  })
  await wiki.open('Lakes')
  // Once Mud is listed, the application has read the new files, and a test can act on them.
  await listing().getByText('Mud').waitFor()
  // Vitest runs the returned function after the test. `splice(0)` empties the list while reading
  // it, so an error fails the test it occurred in and not the following ones as well.
  return () => expect(errors.splice(0)).toEqual([])
})
// `wiki` is still undefined when the start itself failed. The `?.` keeps that first error from
// being followed by a second one.
afterAll(() => wiki?.app.stop())

/**
 * `exact` keeps "Add" from also matching "Add sources". It has no effect on a regular expression,
 * which may match a part of the name.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const listing = () => page.getByRole('region', { name: 'This topic · Lakes' })
/**
 * A notice on its way out is still in the document for a moment, and is left out here. The text
 * may be any part of the notice, in upper or lower case.
 */
const notice = (text: string) => page.locator('[data-sonner-toast][data-removed=false]', { hasText: text })
const exists = (rel: string) => existsSync(join(wiki.root, rel))
/**
 * `read` is called again until the expectation holds, so it must be a function that looks at the
 * files anew, not a value read beforehand.
 */
const eventually = <Value>(read: () => Value) => expect.poll(read, PATIENCE)
const headOf = (title: string): string => JSON.parse(wiki.read(`questions/${title}.tiptap.json`)).head

function writeTopic(title: string, bookIds: string[]): void {
  for (const [rel, file] of Object.entries(topicFile(title, bookIds))) wiki.write(rel, file)
}

/**
 * Reads the files, not the interface, so a test sees what was really stored. Topics in the older
 * `.md` format are not included.
 */
function sourcesByTopic(): Record<string, string[]> {
  const files = readdirSync(join(wiki.root, 'questions')).filter((name) => name.endsWith('.tiptap.json'))
  // The `s` flag lets the pattern run across lines and cut everything up to the list. From ` [ice,
  // reeds]` and the closing dashes, the second pattern takes `ice` and `reeds`; dashes alone do
  // not match, as an id starts with a word character. An empty list matches nothing and gives
  // `[]`. A header field after `book_ids` would be taken for ids.
  const idsOf = (title: string) =>
    headOf(title)
      .replace(/.*book_ids:/s, '')
      .match(/\w[\w-]*/g) ?? []
  return Object.fromEntries(files.map((name) => name.replace('.tiptap.json', '')).map((title) => [title, idsOf(title)]))
}

async function choose(menu: string, entry: string): Promise<void> {
  await button(menu).click()
  await page.getByRole('menu').getByText(entry, { exact: true }).click()
}

async function move(menu: string, typed: string): Promise<void> {
  await choose(menu, 'Move to another topic…')
  // Keys go to whatever has the focus, so typing must wait for the field. The line break at the
  // end presses Enter, which takes the topic found ("riv" finds Rivers) or creates one of that
  // name.
  await page.locator('[role=combobox]:focus').waitFor()
  await page.keyboard.type(`${typed}\n`)
}

/** Presses Undo in the notice after `meanwhile`. The pointer stays on the notice, which keeps it from closing. */
async function undo(text: string, meanwhile?: () => unknown): Promise<void> {
  await notice(text).hover()
  await meanwhile?.()
  await notice(text).getByRole('button', { name: 'Undo' }).click()
}

async function leaveTopic(): Promise<void> {
  const trail = page.getByRole('navigation', { name: 'Topic navigation' })
  // The event is sent straight to the button, so the pointer does not leave the notice that `undo`
  // keeps open with it.
  await trail.getByRole('button', { name: 'Topics' }).dispatchEvent('click')
  await trail.waitFor({ state: 'detached' })
}

async function typeInMud(words: string): Promise<void> {
  // What an earlier test typed there is offered for review, since the file was written anew.
  await page.locator('[contenteditable=true] > p').getByText('Mud remembers.').click()
  // The click lands somewhere within the words. End brings the caret behind them, so that a second
  // call continues after the text of the first.
  await page.keyboard.press('End')
  await page.keyboard.type(words)
}

test('sources are picked by keyboard and taken from their topics; Undo spares what was filed since', async () => {
  await button('Add sources').click()
  await page.locator('input[type=search]:focus').waitFor()
  await page.keyboard.type('FOG')
  await page.getByRole('checkbox', { name: 'On fog' }).click()
  // Emptying the field brings back the sources that "FOG" had filtered out, while "On fog" stays
  // checked. From the field, the keys then lead into the list and to "On delta".
  await page.getByRole('searchbox').fill('')
  for (const key of ['Tab', 'ArrowDown', 'ArrowDown', 'Space']) await page.keyboard.press(key)
  await button('Add').click()
  await undo('Added 2 sources and removed them from their previous topics', async () => {
    // The picked sources go to the end of Lakes, and `delta` leaves Rivers, which stays as an
    // empty topic.
    expect(sourcesByTopic()).toEqual({ Lakes: ['ice', 'reeds', 'fog', 'delta'], Rivers: [] })
    await listing().getByText('On delta').waitFor()
    await leaveTopic()
    // Stands for another program that files `spam` while the notice is open. Undo has to take out
    // `fog` and `delta` alone, and return `delta` to Rivers; writing back the old list would lose
    // `spam`.
    writeTopic('Lakes', ['ice', 'reeds', 'fog', 'delta', 'spam'])
  })
  await eventually(sourcesByTopic).toEqual({ Lakes: ['ice', 'reeds', 'spam'], Rivers: ['delta'] })
})

test('a linked source is added, and a removed one comes back unless it was filed elsewhere', async () => {
  await page.getByRole('region', { name: 'Rivers' }).getByText('Referenced').waitFor()
  await choose('Source actions: On fog', 'Add to this topic')
  await notice('Added "On fog" to Lakes').waitFor()
  await page.getByRole('region', { name: 'Other' }).waitFor({ state: 'detached' })

  await listing().getByText('On ice').click()
  await button('Map').click()
  await choose('Source actions: On ice', 'Remove from this topic')
  // Removing the source also closes its tab. Undo is pressed only after no tab is left, so it
  // meets the finished removal.
  await undo('Removed "On ice" from Lakes', () => page.getByRole('tab').waitFor({ state: 'detached' }))
  await listing().getByText('On ice').waitFor()

  await choose('Source actions: On reeds', 'Remove from this topic')
  // By the time Undo is pressed, `reeds` has a place in Rivers, and putting it back into Lakes
  // would file it twice.
  await undo('Removed "On reeds"', () => writeTopic('Rivers', ['delta', 'reeds']))
  await choose('Source actions: On fog', 'Remove from this topic')
  await undo('Removed "On fog"', leaveTopic)
  // `ice` stands before `fog`, though `fog` was in the list when `ice` came back: Undo returns a
  // source to its old place, not to the end.
  await eventually(sourcesByTopic).toEqual({ Lakes: ['ice', 'fog'], Rivers: ['delta', 'reeds'] })
})

test('a move that fails changes nothing, and Undo takes a new topic away only while it is empty', async () => {
  await choose('Source actions: On ice', 'Move to another topic…')
  // The file goes after the list of topics was opened, so Rivers can still be chosen although
  // there is nothing left to move to.
  rmSync(join(wiki.root, 'questions/Rivers.tiptap.json'))
  await page.getByRole('option', { name: 'Rivers' }).click()
  await page.locator('[data-sonner-toast][data-type=error]').waitFor()
  expect([sourcesByTopic(), await notice('Moved').count()]).toEqual([{ Lakes: START.Lakes }, 0])

  // The title has signs with a meaning in links and headers, and one outside the usual alphabets.
  // Undo must still find the topic to remove it. Rivers is missing from the result because it was
  // deleted above.
  await move('Source actions: On ice', 'C# [frost] ❄')
  await undo('and moved "On ice" there')
  await eventually(sourcesByTopic).toEqual({ Lakes: START.Lakes })

  await move('Source actions: On reeds', 'Shores')
  await undo('Created topic "Shores"', async () => {
    await leaveTopic()
    // Shores now holds `spam` too. Undo takes back `reeds` but must leave the topic, or `spam`
    // would lose its place.
    writeTopic('Shores', ['reeds', 'spam'])
  })
  await eventually(sourcesByTopic).toEqual({ Lakes: ['ice', 'reeds'], Shores: ['spam'] })
})

test('an import is filed in the topic, and a deleted source leaves no trace in it', async () => {
  writeTopic('Lakes', ['ice', 'spam'])
  await button('Import').click()
  await button(/Click to choose files/).click()
  await listing().getByText('Rain').waitFor()
  await choose('Source actions: On spam', 'Delete')
  await button('Delete source').click()
  await notice('Source deleted').waitFor()
  // The id of the imported source is not known in advance, so the second entry is only required
  // not to be `spam`. The length of two shows that the import was filed.
  expect(sourcesByTopic().Lakes).toEqual(['ice', expect.not.stringMatching('spam')])
})

test('Undo of a status sets back only the status', async () => {
  await choose('Research status: In progress', 'Done for now')
  await undo('"Lakes" changed to Done for now', async () => {
    await button('Research status: Done for now').waitFor()
    await leaveTopic()
    const rel = 'questions/Lakes.tiptap.json'
    // Changes the list of sources while the notice is open. If Undo wrote the whole earlier file
    // back, `reeds` would return in place of `fog`.
    wiki.write(rel, wiki.read(rel).replace('reeds', 'fog'))
  })
  // A dot does not match a line break, so the pattern asks for the old status and, on the very
  // next line, the new list.
  await eventually(() => headOf('Lakes')).toMatch(/status: 部分回答\n.*ice, fog/)
})

test('whoever presses Undo in a notice goes on writing where they were', async () => {
  await listing().getByText('Mud').click()
  await choose('Research status: In progress', 'Done for now')
  await typeInMud(' One.')
  await undo('"Lakes" changed to Done for now')
  // Nothing is clicked before this typing. The words reach the page only if Undo has given the
  // focus and the caret back to the editor.
  await page.keyboard.type(' Two.')
  await eventually(() => wiki.read(MUD)).toContain('One. Two.')
})

test('whoever turns from a notice to another field writes there, also while the last notice ends', async () => {
  await listing().getByText('Mud').click()
  await page.locator('[data-assistant-disc]').click()
  const message = page.locator('[data-assistant-panel] textarea')
  await choose('Research status: In progress', 'Done for now')
  await typeInMud(' One.')
  const first = notice('changed to Done for now')
  // The click puts the focus on the notice itself, and the next one moves it to the assistant's
  // field. From then on the notice must not return the focus to the editor.
  await first.getByText('changed').click()
  await message.click()
  await page.keyboard.type('How ')

  await choose('Research status: Done for now', 'To research')
  await typeInMud(' Two.')
  // This time Undo is reached and pressed by keyboard, and the focus has to go back to the editor,
  // where " Three." is typed.
  await notice('changed to To research').getByRole('button', { name: 'Undo' }).focus()
  await page.keyboard.press('Enter')
  await page.locator('[contenteditable=true]:focus').waitFor()
  await page.keyboard.type(' Three.')
  await message.click()
  // The moment under test is the end of the first notice. "deep?" is typed after it without a
  // click, so it joins "How " only if the focus stayed in the field.
  await first.waitFor({ state: 'detached' })
  await page.keyboard.type('deep?')
  expect(await message.inputValue()).toBe('How deep?')
  await eventually(() => wiki.read(MUD)).toContain('One. Two. Three.')
})

test('Undo of a moved page keeps what was written since, and does not bring back a deleted page', async () => {
  await move('Actions: Mud', 'riv')
  await undo('Moved "Mud" to Rivers', async () => {
    await leaveTopic()
    // The new line is added to the file as the move left it, with Rivers in its header. Undo
    // should change that header alone, so the whole file is compared below.
    wiki.write(MUD, `${wiki.read(MUD)}\nAnd forgets.\n`)
  })
  await eventually(() => wiki.read(MUD)).toBe(pageOfTopic('Lakes', 'Mud remembers.\n\nAnd forgets.'))

  await wiki.open('Lakes')
  await move('Actions: Turnover', 'riv')
  // The page is deleted while its notice is open. Undo must then report that it failed, and not
  // create the file again from what it remembers.
  await undo('Moved "Turnover"', () => rmSync(join(wiki.root, 'concepts/Turnover.md')))
  await notice("Couldn't undo").waitFor()
  expect(exists('concepts/Turnover.md')).toBe(false)
})

test('a deleted page comes back with its last words, but never over a new page of its name', async () => {
  await listing().getByText('Mud').click()
  await button('Map').click()
  await typeInMud(' Always.')
  // The deletion follows the typing at once, perhaps before the words were saved. They have to be
  // in the file that Undo restores.
  await choose('Actions: Mud', 'Delete')
  await undo('Deleted "Mud". 1 reference is now broken.', () => expect(exists(MUD)).toBe(false))
  await listing().getByText('Mud').waitFor()
  expect(wiki.read(MUD)).toBe(pageOfTopic('Lakes', 'Mud remembers. Always.'))

  await choose('Actions: Mud', 'Delete')
  // A new page takes the freed name before Undo is pressed. Undo has to stop with an error, since
  // restoring Mud would overwrite it.
  await undo('Deleted "Mud"', () => wiki.write(MUD, 'Another page.\n'))
  await page.locator('[data-sonner-toast][data-type=error]').waitFor()
  expect(wiki.read(MUD)).toBe('Another page.\n')
})

test('undoing the creation of a summary that has text by now can itself be undone', async () => {
  const rel = '输出/Untitled summary.md'
  await choose('New', 'New summary')
  // The summary gets its text after it was created, so undoing the creation deletes written words.
  // That deletion therefore shows a notice with an Undo of its own, which the next line presses.
  await undo('Summary created', () => wiki.write(rel, pageOfTopic('Lakes', 'First words.')))
  await undo('Deleted "Untitled summary"')
  // The file is missing until the second Undo is done. Until then the check yields `false` rather
  // than reading it, and is repeated.
  await eventually(() => exists(rel) && wiki.read(rel)).toContain('First words.')
})

test('a summary is still saved after a failed rename or deletion', async () => {
  await listing().getByText('Mud').click()
  await page.getByRole('textbox', { name: 'Summary title' }).fill('Silt')
  // The name is taken between typing the title and pressing Enter, so the rename itself has to
  // find the conflict.
  wiki.write('输出/Silt.md', 'Taken meanwhile.\n')
  await page.keyboard.press('Enter')
  await notice("Couldn't rename").waitFor()
  await typeInMud(' One.')
  await eventually(() => wiki.read(MUD)).toContain('One.')

  await choose('Topic actions: Lakes', 'Delete this summary')
  const text = wiki.read(MUD)
  // The bytes 0xff and 0xfe never occur in UTF-8, so the page cannot be read as text and the
  // deletion fails. The file must stay, and the editor must save to it again once the text is
  // back.
  wiki.write(MUD, new Uint8Array([0xff, 0xfe, 0xff]))
  await button('Delete').click()
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })
  expect(exists(MUD)).toBe(true)
  wiki.write(MUD, text)
  await typeInMud(' Two.')
  await eventually(() => wiki.read(MUD)).toContain('One. Two.')

  await choose('Topic actions: Lakes', 'Delete this summary')
  await page.getByRole('alertdialog').getByText('1 page links to it').waitFor()
  await button('Delete').click()
  await notice('Deleted "Mud"').waitFor()
  expect([exists(MUD), await page.getByRole('tab').count()]).toEqual([false, 0])
})

test('a renamed topic keeps what was just typed in its pages, and its pin', async () => {
  await choose('Topic actions: Lakes', 'Pin to sidebar')
  await listing().getByText('Mud').click()
  await typeInMud(' By any name.')
  await choose('Topic actions: Lakes', 'Rename topic')
  await page.getByRole('dialog').getByRole('textbox').fill('Meres')
  await page.keyboard.press('Enter')
  await notice('Renamed to "Meres"').waitFor()
  await button('Topic actions: Meres').click()
  // The menu offers to unpin only a pinned topic, so this entry shows that the pin has followed
  // the topic to its new title.
  await page.getByRole('menuitem', { name: 'Unpin from sidebar' }).waitFor()
  expect([sourcesByTopic(), wiki.read(MUD)]).toEqual([
    { Meres: START.Lakes, Rivers: START.Rivers },
    pageOfTopic('Meres', 'Mud remembers. By any name.'),
  ])
})

test('a deleted topic takes its open pages along, and Undo brings them back with their last words', async () => {
  // With `reeds` in Rivers as well, only `ice` is left without a topic when Lakes is deleted,
  // hence the "1 of them" in the question below.
  writeTopic('Rivers', ['delta', 'reeds'])
  await leaveTopic()
  await wiki.open('Lakes')
  await listing().getByText('Mud').click()
  await typeInMud(' To the end.')
  await choose('Topic actions: Lakes', 'Delete topic')
  await page.getByRole('alertdialog').getByText('1 of them will go back to Unsorted').waitFor()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete topic' }).click()
  await undo('Deleted topic "Lakes"', async () => {
    await page.getByRole('heading', { level: 1, name: 'Topics' }).waitFor()
    expect([exists(MUD), Object.keys(sourcesByTopic())]).toEqual([false, ['Rivers']])
  })
  await eventually(() => exists(MUD) && wiki.read(MUD)).toContain('To the end.')
  expect(sourcesByTopic().Lakes).toEqual(START.Lakes)
})

test('when the creation of the shown topic is undone, its page says so and leads to all topics', async () => {
  await leaveTopic()
  await button('New topic').click()
  await page.locator('[role=dialog] input:focus').waitFor()
  // The first line break leads from the title to the description, and the second creates the
  // topic.
  await page.keyboard.type('Tarns\nSmall and high\n')
  await undo('Topic created', async () => {
    await page.locator('[data-topic-rel$="/Tarns.md"] .folder').dispatchEvent('click')
    await page.getByRole('navigation', { name: 'Topic navigation' }).waitFor()
  })
  await button('Show all topics').click()
  // The two names differ by one letter: "Topic navigation" is on the page of one topic, "Topics
  // navigation" on the page of all.
  await page.getByRole('navigation', { name: 'Topics navigation' }).waitFor()
})

test('a source opens in focus mode from its row and its tab; the tab of a summary does not offer that', async () => {
  await choose('Source actions: On ice', 'Read in focus mode')
  await page.getByText('All about ice.').waitFor()
  // While the menu is still closing, Escape could go to it instead of ending the focus mode.
  await page.getByRole('menu').first().waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await page.getByRole('tab', { name: 'On ice' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Open in this page' }).click()
  await page.getByText('Esc to exit').waitFor()
  await page.getByRole('heading', { level: 1 }).getByRole('button').click()
  await button('Map').click()
  await listing().getByText('Mud').click()
  await page.getByRole('tab', { name: 'Mud' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Copy page link' }).waitFor()
  // `count()` does not wait, so it would also be 0 before the menu has opened. The entry awaited
  // above shows that it is open.
  expect(await page.getByRole('menuitem', { name: 'Open in this page' }).count()).toBe(0)
})

test("an older topic's note becomes one summary, word for word, however often the topic is opened", async () => {
  // Repeated spaces, underscores for bold, asterisks for a list and a comment are what a Markdown
  // editor tends to rewrite on saving. The summary must have them unchanged.
  const note = 'Tides   come __twice__.\n\n* a day\n* see [[book:fog]]\n\n<!-- mine -->\n'
  wiki.write('questions/Tides.md', `---\nstatus: 未解答\n---\n\n${note}`)
  await wiki.open('Tides')
  await page.getByRole('heading', { level: 1, name: 'Tides' }).waitFor()
  await wiki.open('Tides')
  for (const member of ['On fog', 'Research notes'])
    await page.getByRole('region', { name: 'This topic · Tides' }).getByText(member).waitFor()
  // The topic was opened twice, yet there is one new page beside Mud. A second conversion would
  // add another file here.
  expect(readdirSync(join(wiki.root, '输出'))).toEqual(['Mud.md', 'Research notes.md'])
  expect(wiki.read('输出/Research notes.md')).toBe(pageOfTopic('Tides', note.trimEnd()))

  // The files that a conversion leaves when it fails after making the summary.
  wiki.write('questions/Floods.md', note)
  // This summary already has the note's text, so opening Floods has to take it up. The three files
  // are Mud, Research notes and this one.
  wiki.write('输出/Half done.md', pageOfTopic('Floods', note.trimEnd()))
  await wiki.open('Floods')
  await notice('converted to the summary "Half done"').waitFor()
  expect(readdirSync(join(wiki.root, '输出'))).toHaveLength(3)
})

test('a page on its own is edited as source, which Tab does not leave, and keeps its header and line ends', async () => {
  const rel = 'concepts/Thaw.md'
  wiki.write(rel, '---\r\n# mine\r\ntopic: Lakes\r\n---\r\nIn __March__\r\n')
  await page.reload()
  await wiki.open('Thaw')
  await button('Edit source').click()
  await page.getByRole('textbox', { name: 'Edit source' }).press('Control+End')
  await page.keyboard.press('Tab')
  await page.keyboard.type('.\n\n## Why')
  await button('Back to rich text').click()
  await page.getByRole('heading', { name: 'Why' }).waitFor()
  // The full stop follows `__March__` directly, so Tab neither left the field nor added a
  // character. The typed line breaks have become `\r\n` like the rest, and the remark in the
  // header is still there.
  await eventually(() => wiki.read(rel)).toBe('---\r\n# mine\r\ntopic: Lakes\r\n---\r\nIn __March__.\r\n\r\n## Why\r\n')
})
