import type { Node } from '@tiptap/pm/model'
import { EditorState, TextSelection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { wikiEditorSchema } from '../wiki/format/extensions.ts'
import { docToMarkdown, markdownToDoc } from '../wiki/format/markdown.ts'
import { replaceChanges } from './replaceChanges.ts'

const read = (markdown: string): Node => wikiEditorSchema().nodeFromJSON(markdownToDoc(markdown))

/** "‸" is the caret. What is typed after the change shows where it has come to. */
function typeAfter(before: string, after: string, typed = 'x'): string {
  const doc = read(before.replace('‸', 'CARET'))
  let caret = 0
  doc.descendants((node, pos) => {
    if (node.text?.includes('CARET')) caret = pos + node.text.indexOf('CARET')
  })
  const marked = EditorState.create({ doc })
  const start = marked.tr.delete(caret, caret + 5)
  const state = EditorState.create({ doc: start.doc, selection: TextSelection.create(start.doc, caret) })
  const { tr } = state
  replaceChanges(tr, read(after), true)
  return docToMarkdown(tr.insertText(typed).doc.toJSON())
}

test.each([
  ['a block above', 'One.\n\nTwo‸.', 'New.\n\nOne.\n\nTwo.', 'New.\n\nOne.\n\nTwox.'],
  ['a word before the caret', 'The old lake‸ is cold.', 'The new lake is cold.', 'The new lakex is cold.'],
  ['words at the caret', 'One.‸', 'One. Two.', 'One.x Two.'],
  ['a new block above a changed one', 'One lake‸.', 'New.\n\nOne lake, cold.', 'New.\n\nOne lakex, cold.'],
  ['another item of the list', '- one‸\n- two', '- one\n- changed\n- new', '- onex\n- changed\n- new'],
  [
    'another cell',
    '| a | b |\n| --- | --- |\n| c‸ | d |',
    '| a | b |\n| --- | --- |\n| c | e |',
    '| a | b |\n| --- | --- |\n| cx | e |',
  ],
  ['the paragraph itself is gone', 'One.\n\nTwo‸.\n\nThree.', 'One.\n\nThree.', 'One.\n\nx\n\nThree.'],
  ['the item itself is gone', '- one\n- two‸\n- three', '- one\n- three', '- one\n- x\n- three'],
  ['the heading becomes a paragraph', '## One‸ two', 'One two', 'Onex two'],
])('the caret stays while another writer changes %s', (_name, before, after, typed) => {
  expect(typeAfter(before, after)).toBe(typed)
})

const BLOCKS = [
  'One lake.',
  'One *cold* lake, [[Light]] in it.',
  'Two **lakes** and $x^2$. ^a1',
  '## Water',
  '- ice\n- snow\n  - frost\n- rain',
  '- ice\n- [[Snow]]',
  '1. first\n2. second',
  '- [ ] open\n- [x] done',
  '> quoted\n>\n> twice',
  '```js\nconst a = 1 \n```',
  '$$\na + b\n$$',
  '| a | b |\n| --- | --- |\n| c | d |',
  '| a | b | c |\n| --- | --- | --- |\n| c | d | e |\n| f | g | h |',
  ':::excerpt{src=concepts/Light.md}\nQuoted.\n\n- item\n:::',
  '![](a.png)',
  '---',
]

/** Each seed gives the same numbers every time. */
function numbersFrom(seed: number): (below: number) => number {
  let state = seed
  return (below) => {
    state = (Math.imul(state, 1103515245) + 12345) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

const regressions: number[] = []
const today = Date.now() % 1e6
for (const seed of [...regressions, ...Array.from({ length: 200 }, (_, index) => today + index)]) {
  test(`the editor holds the other writer's page, whatever changes, seed ${seed}`, () => {
    const pick = numbersFrom(seed)
    const blocks = Array.from({ length: 1 + pick(8) }, () => BLOCKS[pick(BLOCKS.length)] ?? '')
    const doc = read(blocks.join('\n\n'))
    for (let edit = 0; edit <= pick(4); edit++)
      blocks.splice(pick(blocks.length + 1), pick(3), ...(pick(3) ? [BLOCKS[pick(BLOCKS.length)] ?? ''] : []))
    const place = pick(blocks.length)
    blocks[place] = blocks[place]?.replace(/\w+/, 'changed') ?? 'New.'
    const wanted = read(blocks.join('\n\n'))
    const caret = TextSelection.near(doc.resolve(pick(doc.content.size + 1)))
    const { tr } = EditorState.create({ doc, selection: caret })
    replaceChanges(tr, wanted, false)
    expect(tr.doc.toJSON()).toEqual(wanted.toJSON())
    tr.doc.check()
  })
}
