/*
 * Selects passages in a small article, copies them through `copyParagraphs` into an imitation
 * clipboard, and checks the two things written there: the reference that names each paragraph's
 * place, and the HTML that other programs paste.
 */
import { beforeEach, expect, test } from 'vitest'
import { readClipboardRef } from '../../editor/cite/clipboardRef.ts'
import { copyParagraphs } from './articleSelection.ts'
import { numberParagraphs } from './paragraphs.ts'

// The page is built anew for each test, and numbered before anything is copied, since the expected
// positions are these numbers.
beforeEach(() => {
  document.body.innerHTML = `<article><h2>Ice</h2><p>A lid on <b>the</b> lake.</p><pre>0 °C</pre>
    <ul><li><p>Cold.</p></li></ul><table><tr><td>1961</td><td>812</td></tr><tr><th>1962</th></tr></table>
    <pre><code>if a:\n  <i>b</i></code></pre><pre><u>Ice floats\non water.</u></pre></article>`
  numberParagraphs(article())
})
const article = () => document.querySelector('article') as HTMLElement

/**
 * Returns false when nothing was copied, and otherwise the reference as read back from the
 * clipboard.
 */
function copied(from: [string, number], to: [string, number]) {
  const { hasCopied, clipboard } = copy(from, to)
  return hasCopied && readClipboardRef(clipboard)
}

/**
 * Each end is a selector and an offset into the first child of the first match. `['td', 0]` to
 * `['th', 4]` thus runs from the start of 1961 to the end of 1962.
 */
function copy(from: [string, number], to: [string, number]) {
  const node = (selector: string) => document.querySelector(selector)?.firstChild as Node
  getSelection()?.setBaseAndExtent(node(from[0]), from[1], node(to[0]), to[1])
  const data = new Map<string, string>()
  const clipboard = {
    clearData: () => data.clear(),
    getData: (type: string) => data.get(type) ?? '',
    setData: (type: string, text: string) => void data.set(type, text),
  } as unknown as DataTransfer
  // The 7 is the reader's current place, which a passage outside every paragraph falls back to.
  return { hasCopied: copyParagraphs(clipboard, article(), 'b', 7), clipboard }
}

// A list item and the paragraph inside it are numbered separately, so the same two letters appear
// under both 2 and 3. The `pre` has no number and gets 7.
test.each<[string, [string, number], [string, number], Array<[string, string]>]>([
  [
    'over three paragraphs',
    ['h2', 1],
    ['li p', 2],
    [
      ['para:0', 'ce'],
      ['para:1', 'A lid on the lake.'],
      ['para:2', 'Co'],
      ['para:3', 'Co'],
    ],
  ],
  ['inside one paragraph', ['b', 0], ['b', 2], [['para:1', 'th']]],
  ['outside every paragraph', ['pre', 0], ['pre', 1], [['para:7', '0']]],
])('a passage copied %s names the place of each paragraph', (_where, from, to, blocks) => {
  const expected = blocks.map(([position, text]) => ({ position, text }))
  expect(copied(from, to)).toEqual({ v: 1, kind: 'book', bookId: 'b', blocks: expected })
})

// A range inside one cell stops at that cell and stays text, while one across rows finds the table
// around it. The reference is stored as an attribute in the HTML and is cut out before comparing.
test.each<[string, [string, number], [string, number], string]>([
  [
    'rows stay a table',
    ['td', 0],
    ['th', 4],
    '<table><tbody><tr><td>1961</td><td>812</td></tr><tr><th>1962</th></tr></tbody></table>',
  ],
  ['one cell is text', ['td', 0], ['td', 4], '<div>1961</div>'],
  ['lines stay code', ['code', 0], ['i', 1], '<pre>if a:\n  <i>b</i></pre>'],
  [
    'a line of code is text, also with its end, as a triple click selects it',
    ['code', 0],
    ['code', 6],
    '<div>if a:\n</div>',
  ],
  ['a sentence with fixed lines is text', ['u', 0], ['u', 20], '<div>Ice floats\non water.</div>'],
])('copied from an article, %s', (_what, from, to, html) => {
  const { clipboard } = copy(from, to)
  expect(clipboard.getData('text/html').replace(/ data-quillmere-ref="[^"]*"/, '')).toBe(html)
})

test('a line copied from a paragraph that is longer than the view leads to that line', () => {
  const paragraph = document.querySelector('p') as HTMLElement
  paragraph.getBoundingClientRect = () => ({ top: -100, height: 1000 }) as DOMRect
  // The test's page lays nothing out, and its ranges have no such function.
  Range.prototype.getBoundingClientRect = () => ({ top: 400 }) as DOMRect
  // The line lies 400 - (-100) = 500 px down a paragraph of 1000 px, which is half of it and is
  // written as `.5000`.
  expect(copied(['b', 0], ['b', 2])).toMatchObject({ blocks: [{ position: 'para:1.5000', text: 'th' }] })
})

// Both ends are the same point, so the selection is collapsed and the clipboard is left as it was.
test('nothing is copied without a selection', () => {
  expect(copied(['b', 1], ['b', 1])).toBe(false)
})
