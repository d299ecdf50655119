/*
 * Mounts the whole editor on a piece of markdown and checks what it reports back and what it
 * leaves alone. Each test calls `mountEditor`, acts through the page it returns, and then compares
 * the markdown in `page.changes` or `page.text()`, or the calls of a callback. Edits, key events
 * and editor commands go through the page's helpers, and `page.update` stands for new props on the
 * same editor. Some tests replace browser globals before mounting, because the editor may use them
 * as soon as it starts.
 */
import { createRef } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { useBookStore } from '../library/useBookStore.ts'
import { buildTitleIndex } from '../wiki/links.ts'
import { testIndex } from '../wiki/testing/testIndex.ts'
import { openEditorsOf } from './cite/openEditors.ts'
import type { WikiEditorHandle } from './editorProps.ts'
import { changeModuleState } from './modules/moduleChanges.ts'
import { mountEditor, testBook } from './testing/testEditor.tsx'

// The last test switches to fake timers; they are put back here even if one of its expectations
// fails.
afterEach(() => void vi.useRealTimers())

// The body has a heading equal to the page name and spelling that a rewrite could tidy away, so
// the test sees both what is hidden and what is kept.
test('a title that repeats the page name is not shown, and stays in the file until something else changes', async () => {
  const body = '# lake\n\nStill *water*.\n\n* odd   spelling\n'
  const page = await mountEditor(body)
  expect(page.editor.getText()).not.toContain('lake')
  await page.type('A')
  await page.run(() => page.editor.commands.undo())
  // The edit drops '# lake' from the text, while undo gives back the very string that was loaded,
  // with its heading and the three spaces in 'odd   spelling'.
  expect(page.changes).toEqual(['AStill *water*.\n\n* odd   spelling\n', body])

  await page.update({ rel: 'concepts/Sea.md' })
  await page.type('A')
  await page.run(() => page.editor.commands.undo())
  // Under another page name the same undo leads to the text without the heading: the loaded string
  // is no longer what comes back.
  expect(page.changes.at(-1)).toBe('Still *water*.\n\n* odd   spelling\n')

  // A fragment has no title of its own above it, so its heading is shown although it says the same
  // as the page name.
  const fragment = await mountEditor(body, { fragment: true })
  expect(fragment.element.querySelector('h1')?.textContent).toBe('lake')
})

test('signs that markdown takes for no emphasis survive typing and pasting', async () => {
  // `pasteHTML` creates a ClipboardEvent when it is given none, so a plain Event takes the place
  // of that class.
  vi.stubGlobal('ClipboardEvent', Event)
  const page = await mountEditor('')
  await page.type('2 * 3 * 4, a _ b _ c, __bold__ *it* ~~old~~ ')
  // A star or underscore with spaces on both sides stays as typed, without a backslash before it.
  // '__bold__' becomes real bold and is therefore written with stars.
  expect(page.text()).toBe('2 * 3 * 4, a _ b _ c, **bold** *it* ~~old~~')
  await page.run(() => page.editor.commands.selectAll())
  await page.run(() => page.editor.view.pasteHTML('<p>a * b * c, _own_name, <code>__init__</code>, __bold__</p>'))
  // The underscore inside '_own_name' cannot close an emphasis, and those within the code element
  // are left alone, but '__bold__' in plain text is still read as bold.
  expect(page.text()).toBe('a * b * c, _own_name, `__init__`, **bold**')
})

test('Tab indents code, and does not lead out of a list whose item has nowhere to go', async () => {
  const page = await mountEditor('```\ncode\n```\n\n- item')
  // The event is built by hand because the test has to look at it afterwards. It must be
  // cancelable, or `defaultPrevented` would stay false whatever the editor does.
  const tab = new KeyboardEvent('keydown', { key: 'Tab', bubbles: true, cancelable: true })
  await page.placeCaret('code')
  await page.press('Tab')
  await page.placeCaret('item')
  await page.run(() => page.editor.view.dom.dispatchEvent(tab))
  // The code gets four spaces. The only item of the list has none before it to go under, so the
  // text stays, yet the key is still taken and the focus does not move.
  expect([page.text(), tab.defaultPrevented]).toEqual(['```\n    code\n```\n\n- item', true])
})

test('Tab and Shift+Tab stay in the text, but lead on from a box inside it, and from a module', async () => {
  vi.stubGlobal('requestIdleCallback', () => {}) // the module then never starts by itself
  const module = '```quillmere-module {"version":1}\n<p>Clock</p>\n```'
  const page = await mountEditor(`${module}\n\nGreen water\n\n| a |\n| --- |\n| b |\n\n- [ ] task\n- end`)
  const { dom } = page.editor.view
  // Tells whether the editor took the key: a Tab whose default is not prevented moves the focus on
  // in a browser.
  async function staysInText(target: Element, shiftKey: boolean): Promise<boolean> {
    const tab = new KeyboardEvent('keydown', { key: 'Tab', shiftKey, bubbles: true, cancelable: true })
    await page.run(() => target.dispatchEvent(tab))
    return tab.defaultPrevented
  }
  // In these places Tab has little or nothing to do: 'a' is in the first cell, with none before
  // it, and 'task' is the first item of its list.
  for (const [word, shiftKey] of [
    ['water', false],
    ['water', true],
    ['a', true],
    ['task', false],
  ] as const) {
    await page.placeCaret(word)
    expect(await staysInText(dom, shiftKey)).toBe(true)
  }
  // `expect.unreachable` throws, so a missing checkbox fails here and not in a confusing way
  // further down.
  const box = dom.querySelector('input') ?? expect.unreachable()
  expect([await staysInText(box, false), await staysInText(box, true)]).toEqual([false, false])
  await page.run(() => page.editor.commands.setNodeSelection(0))
  // Position 0 is the module, selected as a whole. The empty list of changes covers all the Tabs
  // above: none of them altered the page.
  expect([await staysInText(dom, false), page.changes]).toEqual([false, []])
})

test('Tab changes nothing when the selection leads out of the code', async () => {
  const page = await mountEditor('```\n  code\n```\n\nSee [[Lake]]')
  // Position 1 is inside the code block, and the end of the document less one is inside the last
  // paragraph, so the selection spans both.
  const [from, to] = [1, page.editor.state.doc.content.size - 1]
  await page.run(() => page.editor.commands.setTextSelection({ from, to }))
  for (const shiftKey of [false, true]) {
    const tab = new KeyboardEvent('keydown', { key: 'Tab', shiftKey, bubbles: true, cancelable: true })
    await page.run(() => page.editor.view.dom.dispatchEvent(tab))
    // Both directions are taken by the editor, and neither indents the code line nor takes away
    // its two spaces.
    expect([page.changes, tab.defaultPrevented]).toEqual([[], true])
  }
})

test('a native document is reported as a document', async () => {
  const paragraph = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const onDocumentChange = vi.fn()
  // A page given as `document` has no markdown to report, so `page.changes` must stay empty while
  // `onDocumentChange` gets the JSON.
  const page = await mountEditor('', { document: { type: 'doc', content: [paragraph('green')] }, onDocumentChange })
  await page.type('A')
  expect(page.changes).toEqual([])
  // `toMatchObject` lets the nodes carry attributes that are not listed here.
  expect(onDocumentChange.mock.calls.map(([doc]) => doc)).toMatchObject([
    { type: 'doc', content: [paragraph('Agreen')] },
  ])
})

test("a composed word is reported as the user's edit, also when a module sets its state right after it", async () => {
  vi.stubGlobal('requestIdleCallback', () => {}) // the module then never starts by itself
  const onChange = vi.fn()
  const page = await mountEditor('```quillmere-module {"version":1}\n<p>Clock</p>\n```\n\nWater', { onChange })
  const { dom } = page.editor.view
  await page.placeCaret('Water')
  // The letters arrive between the start and the end of a composition, as from an input method,
  // and nothing may be reported until it ends.
  await page.run(() => {
    dom.dispatchEvent(new Event('compositionstart'))
    page.editor.view.dispatch(page.editor.state.tr.insertText('hu'))
  })
  expect(onChange).not.toHaveBeenCalled()
  // Both happen in one step, so the word is still waiting when the module sets its state.
  await page.run(() => {
    dom.dispatchEvent(new Event('compositionend'))
    changeModuleState(page.editor, 0, { n: 1 })
  })
  // One report holds both changes and counts as the user's. If the later change decided,
  // `isModuleState` would be true and the typed word would pass for the module's work.
  expect(onChange.mock.calls).toEqual([
    [expect.stringMatching(/"n":1.*\n\nhuWater/s), expect.objectContaining({ isModuleState: false })],
  ])
})

test('only an editable editor counts as open and reports changes; switching is no change and keeps the editor', async () => {
  const page = await mountEditor('Text', { readOnly: true })
  // A command can change the text even in an editor that takes no typing, so this checks that such
  // a change is not reported.
  await page.run(() => page.editor.commands.insertContent('more '))
  expect(openEditorsOf('concepts/Lake.md')).toEqual([])

  await page.update({ readOnly: false })
  expect([page.editor.isEditable, page.changes, openEditorsOf('concepts/Lake.md').includes(page.editor)]).toEqual([
    true,
    [],
    true,
  ])
  await page.update({ readOnly: false, rel: 'concepts/Pond.md' })
  // The new path replaces the old one: the editor is listed under Pond and no longer under Lake.
  expect(['Lake', 'Pond'].map((title) => openEditorsOf(`concepts/${title}.md`).length)).toEqual([0, 1])
})

test('an inserted link keeps its distance from a word, and shows the title of what it points to', async () => {
  const index = testIndex('concepts/Algae.md')
  const editorRef = createRef<WikiEditorHandle>()
  useBookStore.setState({ books: [testBook('b1', { title: 'Ponds ]] and\nlakes' })] })
  const page = await mountEditor('', { editorRef, names: buildTitleIndex(index) })
  await page.type('See')
  // These are a title, a path, a title with words of its own, and a book. The path gets the page's
  // title as its alias, while a plain title needs none.
  const links: Array<[string, string?]> = [['Algae'], ['concepts/Algae.md'], ['Algae', 'a [b]'], ['book:b1']]
  for (const link of links) await page.run(() => editorRef.current?.insertWikiLink(...link))
  // A space is put between 'See' and the first link. In the book's title ']]' would end the link
  // early, so it is written with wide brackets, and the line break becomes a space.
  expect(page.text().trim()).toBe(
    'See [[Algae]] [[concepts/Algae.md|Algae]] [[Algae|a [b]]] [[book:b1|Ponds ］］ and lakes]]',
  )
})

test('an inserted link leaves what is selected', async () => {
  const editorRef = createRef<WikiEditorHandle>()
  const page = await mountEditor('My own words.\n\n![map](a.png)', { editorRef })
  // Places 4 to 7 hold the word 'own', since the text of the first paragraph begins at 1.
  await page.run(() => page.editor.commands.setTextSelection({ from: 4, to: 7 }))
  await page.run(() => editorRef.current?.insertWikiLink('AI'))
  // The size of the first paragraph is also the place where the image begins, so this selects the
  // image as a whole.
  await page.run(() => page.editor.commands.setNodeSelection(page.editor.state.doc.firstChild?.nodeSize ?? 0))
  await page.run(() => editorRef.current?.insertWikiLink('Bo'))
  expect(page.text()).toBe('My own [[AI]] words.\n\n![map](a.png)\n\n[[Bo]]')
})

test('a block is located at every new request; one in a quote is given up after four tries', async () => {
  const onLocated = vi.fn()
  const page = await mountEditor('[[Other#^abc123]]\n\n- item ^abc123\n\n> quoted ^def456\n', { onLocated })
  const scrolled: Array<string | null> = []
  // Records the text of the element that is scrolled to, which shows the block that was found.
  Element.prototype.scrollIntoView = function () {
    scrolled.push(this.textContent)
  }
  // The second update repeats number 1 and is no new request, so three updates give two scrolls.
  // The link in the first line names the same block id but is not taken for the block.
  for (const seq of [1, 1, 2]) await page.update({ locate: { blockId: 'abc123', seq } })
  expect([scrolled, onLocated.mock.calls.length]).toEqual([['item', 'item'], 2])

  vi.useFakeTimers()
  await page.update({ locate: { blockId: 'def456', seq: 3 } })
  vi.advanceTimersByTime(599)
  // After 599 ms the search still goes on, so no third call has come.
  expect(onLocated).toHaveBeenCalledTimes(2)
  vi.advanceTimersByTime(1000)
  // Giving up is reported through `onLocated` as well, but without a scroll: the calls go from two
  // to three and the scrolls stay at two.
  expect([scrolled.length, onLocated.mock.calls.length]).toEqual([2, 3])
})
