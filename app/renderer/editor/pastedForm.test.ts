/*
 * Sends made-up paste events to a mounted editor and compares the page's Markdown with what is
 * expected. Each test mounts its own page, sets the caret or selection, calls paste() and, where
 * the place of writing matters, types "!" there. Plain text passes through clipboardTextParser,
 * HTML through transformPastedHTML and then the paste plugins.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { mountEditor, type TestEditor } from './testing/testEditor.tsx'

// With Event in its place, an instanceof check against ClipboardEvent also accepts the plain Event
// that paste() makes.
beforeEach(() => void vi.stubGlobal('ClipboardEvent', Event))

async function paste({ editor, run }: TestEditor, type: string, copied: string): Promise<void> {
  // Only the asked type has content, so HTML comes without plain text beside it, and the other way
  // round.
  const clipboardData = { getData: (asked: string) => (asked === type ? copied : ''), files: [] }
  const event = Object.assign(new Event('paste', { bubbles: true, cancelable: true }), { clipboardData })
  await run(() => editor.view.dom.dispatchEvent(event))
}

/**
 * The deeper line below "def f(a):" marks this as code. Outside a fence, Markdown would read __a__
 * as bold.
 */
const CODE = 'def f(a):\n    b = __a__\n\n    # note\n    return b'
// Where markdownOf returns null, ProseMirror makes a paragraph of each line, and the first runs on
// from "Two". "if a:" has a deeper line below it, so only isProse keeps that letter out of a
// fence.
test.each([
  ['code', CODE, `Two\n\n\`\`\`\n${CODE}\n\`\`\``],
  ['a nested list', '- a\r\n  - b\r\n- c', 'Two\n\n- a\n  - b\n- c'],
  ['a table', '| a |\n| --- |\n| b |\n　　c', 'Two\n\n| a |\n| --- |\n| b |\n\n　　c'],
  ['a letter', 'Ship to:\n  Ann\nThanks\n-- \nBob', 'TwoShip to:\n\nAnn\n\nThanks\n\n--\n\nBob'],
  ['Chinese', '他说(对):\n    第一段。\n    第二段。', 'Two他说(对):\n\n第一段。\n\n第二段。'],
  ['notes', 'todo:\n  buy milk\nfor the trip:\n  tent', 'Twotodo:\n\nbuy milk\n\nfor the trip:\n\ntent'],
  ['a letter with code in it', 'Try this.\nif a:\n  b()', 'TwoTry this.\n\nif a:\n\nb()'],
  ['a letter with a nested list', ':\n- a\n  - b\nBye\nAnn\n-- \nIce', 'Two:\n\n- a\n  - b\n\nBye\n\nAnn\n\n--\n\nIce'],
])('plain text keeps its form: %s', async (_name, text, expected) => {
  const page = await mountEditor('Two')
  await page.run(() => page.editor.commands.setTextSelection(4))
  await paste(page, 'text/plain', text)
  expect(page.text()).toBe(expected)
})

test('a link, heading or table from a browser brings its words and not the look of its page', async () => {
  const page = await mountEditor('')
  const look = 'style="font-weight: 700; text-decoration: underline"'
  const html = `<h2 ${look}>Ice <b>now</b></h2><p><a href="https://a.org" ${look}>site</a> <span ${look}>mine</span></p>
    <table><tr><th ${look}>a</th></tr><tr><td>b</td></tr></table>`
  await paste(page, 'text/html', html)
  // The span stays bold and underlined, since only links, headings and header cells lose their
  // style. The b element in the heading is no style and stays too.
  expect(page.text()).toBe('## Ice **now**\n\n[site](https://a.org) <u>**mine**</u>\n\n| a |\n| --- |\n| b |')
})

const CELL = '<table><tr><td>7</td></tr></table>'
const TABLE = '<table><tr><th>a</th></tr><tr><td>b</td></tr></table>'
const WRITTEN_TABLE = '| a |\n| --- |\n| b |'
const LINES = '- a\n  - b\n'
// In the last case, the en dash of "–13" is not among the listed signs, so indexOf gives -1 and
// the fallback writes ⁻. "th" is no number and the raised 1 holds a link, so neither is rewritten.
test.each([
  ['whole lines stay apart from the sentence behind them', '‸Ice', 'plain', LINES, `${LINES}\n!Ice`],
  ['whole lines take no bullet away', '- One\n- ‸Ice', 'plain', LINES, '- One\n- a\n  - b!Ice'],
  ['a single cell is text in a sentence', 'No‸ ice', 'html', CELL, 'No7! ice'],
  ['a single cell is text in a table', '| a‸ |\n| --- |', 'html', CELL, '| a7! |\n| --- |'],
  ['the user writes on in the last of several cells', '| A‸ |\n| --- |', 'html', TABLE, '| a |\n| --- |\n| b! |'],
  ['the cells of several tables stay apart', 'A‸', 'html', CELL + CELL, 'A7\n\n7!'],
  ['the user writes on below a table', 'A‸\n\n## B', 'html', TABLE, `A\n\n${WRITTEN_TABLE}\n\n!\n\n## B`],
  ['the rest of a heading keeps its form', '## A‸ b', 'html', TABLE, `## A\n\n${WRITTEN_TABLE}\n\n## ! b`],
  ['lines of code stay apart from the words', 'A‸ b', 'html', '<pre>c\n# d</pre>', 'A\n\n```\nc\n# d\n```\n\n! b'],
  ['lines of code take in no words behind them', '‸b', 'html', '<pre>c\n# d</pre>', '```\nc\n# d\n```\n\n!b'],
  [
    'lines of code stay in their list',
    '- a\n- ‸b',
    'html',
    '<pre>c\n# d</pre>',
    '- a\n- ```\n  c\n  # d\n  ```\n\n  !b',
  ],
  ['lines of code leave a heading its form', '## ‸b', 'html', '<pre>c\nd</pre>', '## c d!b'],
  ['a sentence with fixed lines is text', 'A‸ b', 'html', '<pre>c\nd.</pre>', 'Ac\nd.! b'],
  ['a word of code is text in a sentence', 'A‸ b', 'html', '<pre>c</pre>', 'Ac! b'],
  [
    'powers stay raised',
    '‸',
    'html',
    '10<sup>–13</sup> n<sup>th</sup><sup><a href="#n">1</a></sup>',
    '10⁻¹³ nth[1](#n)!',
  ],
])('pasted at the caret: %s', async (_name, body, type, copied, expected) => {
  const page = await mountEditor(body)
  await page.placeCaret('‸')
  const { from } = page.editor.state.selection
  // The mark is the one character behind the caret, so the caret stays in place when it goes.
  await page.run(() => page.editor.commands.deleteRange({ from, to: from + 1 }))
  await paste(page, `text/${type}`, copied)
  await page.type('!')
  expect(page.text()).toBe(expected)
})

// With the whole page selected, $from has depth 0 and pasteCode adds no line above the code, only
// the one below that takes the "!".
test('the user writes on below code that has taken the place of the whole page', async () => {
  const page = await mountEditor('One\n\nTwo')
  await page.run(() => page.editor.commands.selectAll())
  await paste(page, 'text/html', '<pre>a\nb</pre>')
  await page.type('!')
  expect(page.text()).toBe('```\na\nb\n```\n\n!')
})
