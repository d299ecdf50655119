import { seededRandom, seedsWith } from '@quillmere/core/testing/seededRandom.ts'
import type { Node } from '@tiptap/pm/model'
import { EditorState, Selection, TextSelection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { wikiEditorSchema } from '../wiki/format/extensions.ts'
import { docToMarkdown, markdownToDoc } from '../wiki/format/markdown.ts'
import { editedAtRandom } from '../wiki/review/testing/randomEdits.ts'
import { replaceChanges } from './replaceChanges.ts'

const read = (markdown: string): Node => wikiEditorSchema().nodeFromJSON(markdownToDoc(markdown))

/** Types after a change at the caret, which is written as "‸". The typed text shows where it has come to. */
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
  ['its item becomes a paragraph', '- one\n- two‸\n- two', '- one\n\ntwo\n\n- two', '- one\n\ntwox\n\n- two'],
  ['its quote becomes text, in other words', '> One.\n>\n> 湖水‸冷', 'One.\n\n冬天湖水很冷', 'One.\n\n冬天湖水x很冷'],
  ['its paragraph becomes an item', 'One\n\nTwo ‸', '- One\n- Two', '- One\n- Two x'],
  ['something else takes the place of its item', '- one\n- two‸', '- one\n\nthree', '- one\n- x\n\nthree'],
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

for (const seed of seedsWith(1)) {
  test(`the editor holds the other writer's page, whatever has changed, seed ${seed}`, () => {
    const random = seededRandom(seed)
    const fresh = () => random.pick(BLOCKS)
    const reworded = (block: string) => (random.below(4) > 0 ? block : block.replace(/\w{3,}/, 'changed'))
    for (let run = 0; run < 100; run++) {
      const blocks = Array.from({ length: 1 + random.below(8) }, fresh)
      const doc = read(blocks.join('\n\n'))
      const wanted = read(editedAtRandom(random, blocks, fresh).map(reworded).join('\n\n'))
      const selection = Selection.near(doc.resolve(random.below(doc.content.size)))
      const state = EditorState.create({ doc, selection })
      const { tr } = state
      replaceChanges(tr, wanted, false)
      expect(tr.doc.toJSON()).toEqual(wanted.toJSON())
      const typing = state.tr
      replaceChanges(typing, wanted, true)
      expect(typing.doc.textContent).toBe(wanted.textContent)
      typing.doc.check()
    }
  })
}
