/*
 * Selects a whole node by its document position, then types, presses Enter or pastes, and compares
 * the page's Markdown to show that the node survived and where the new text went.
 */
import { expect, test } from 'vitest'
import { mountEditor } from '../testing/testEditor.tsx'

const TABLE = '| a |\n| --- |\n| b |'

test.each([
  ['a link', 'See [[Ice]] here', 5, 'See [[Ice]]x here'],
  ['a formula', 'a\n\n$$\ny\n$$\n\nb', 3, 'a\n\n$$\ny\n$$\n\nx\n\nb'],
  ['a line', '- a\n\n  ---', 5, '- a\n\n  ---\n\n  x'],
  ['a table', `${TABLE}\n\nb`, 0, `${TABLE}\n\nx\n\nb`],
])(
  'what is typed while %s is selected goes behind it and replaces nothing',
  async (_name, body, position, expected) => {
    const page = await mountEditor(body)
    await page.run(() => page.editor.commands.setNodeSelection(position))
    // Shift alone has a key name longer than one character, so it must leave the selection as it
    // is; the "x" then moves the caret.
    await page.press('Shift', 'x')
    await page.type('x')
    expect(page.text()).toBe(expected)
  },
)

test('Enter keeps a link that is selected in a list', async () => {
  const page = await mountEditor('- See [[Ice]]')
  await page.run(() => page.editor.commands.setNodeSelection(7))
  await page.press('Enter')
  await page.type('x')
  expect(page.text()).toBe('- See [[Ice]]\n- x')
})

test.each([
  ['a word goes behind a selected link', 'See [[Ice]] here', 5, 'x', 'See [[Ice]]x here'],
  ['a word goes behind a selected table', `${TABLE}\n\nb`, 0, 'x', `${TABLE}\n\nx\n\nb`],
  ['a copied cell goes into the selected ones', TABLE, 0, '<table><td>x</td></table>', '| x |\n| --- |\n| x |'],
])('when pasted, %s', async (_claim, body, position, html, expected) => {
  const page = await mountEditor(body)
  // A plain object does for the clipboard, as the handlers read only these members.
  const clipboardData = { getData: (type: string) => (type === 'text/html' ? html : ''), files: [] }
  await page.run(() => page.editor.commands.setNodeSelection(position))
  await page.run(() => page.editor.view.dom.dispatchEvent(Object.assign(new Event('paste'), { clipboardData })))
  expect(page.text()).toBe(expected)
})
