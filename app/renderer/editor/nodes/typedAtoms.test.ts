/*
 * Types or pastes Markdown into an editor and checks two things: the text still reads as it was
 * typed, and the right parts of it have become link or formula nodes. The text alone cannot show
 * this, because a node is written out just as it was typed.
 */
import { expect, test, vi } from 'vitest'
import { mountEditor, type TestEditor } from '../testing/testEditor.tsx'

const atomsOf = ({ editor }: TestEditor) =>
  editor.state.doc.child(0).children.flatMap(({ isText, attrs }) => (isText ? [] : [attrs.raw]))

test.each([
  ['see [[Ice#^old123|that]] and $x^2$.', ['[[Ice#^old123|that]]', '$x^2$']],
  ['[[a [b]]] $a$b$ c', ['[[a [b]]]', '$a$']],
  ['[[From $a$ on]]', ['[[From $a$ on]]']],
  ['\\$a$ or $5 and $6', []],
  ['$$x$$', []],
  ['`$HOME/$USER` and `a[[0]]`', []],
])('typing %s gives its links and formulas at once', async (typed, atoms) => {
  const page = await mountEditor('')
  await page.type(typed)
  expect([page.text().trim(), atomsOf(page)]).toEqual([typed, atoms])
})

test('a typed link stays bold with the words around it, and Backspace makes it text again', async () => {
  const page = await mountEditor('**one two**')
  await page.placeCaret(' two')
  await page.type('[[Ice]]')
  expect(page.text()).toBe('**one[[Ice]] two**')
  await page.press('Backspace')
  expect([page.text(), atomsOf(page)]).toEqual(['**one[[Ice]] two**', []])
})

test('links that are pasted as plain text are links, except in code', async () => {
  // pasteText and pasteHTML create a ClipboardEvent when they are given no event, so a plain Event
  // takes its place.
  vi.stubGlobal('ClipboardEvent', Event)
  const page = await mountEditor('')
  const pasted = '[[Ice]], `[[0]]` and [[Snow]]'
  await page.run(() => page.editor.view.pasteText(pasted))
  expect([page.text().trim(), atomsOf(page)]).toEqual([pasted, ['[[Ice]]', '[[Snow]]']])
})

test('an address that is pasted between two pairs of brackets stays', async () => {
  vi.stubGlobal('ClipboardEvent', Event)
  const page = await mountEditor('')
  // The address splits "[[1]]" into several text nodes. The first, "[[", is shorter than the
  // match, so putAtom gives up and the address is kept.
  await page.run(() => page.editor.view.pasteHTML('<p>[[<a href="https://a.org/1">1</a>]]</p>'))
  expect(page.text()).toContain('https://a.org/1')
})
