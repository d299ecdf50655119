/*
 * Runs replaceChanges on editor states built from Markdown, without a view. One table types at the
 * caret to show where it has gone, another splits a paragraph and joins it again to show which
 * blanks survive, and random pages check that the document equals the wanted one. The tests go on
 * with the same transaction, so their later steps use the caret and positions that replaceChanges
 * has left.
 */
import { seededRandom, seedsWith } from '@quillmere/core/testing/seededRandom.ts'
import type { Node } from '@tiptap/pm/model'
import { EditorState, Selection, TextSelection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { wikiEditorSchema } from '../wiki/format/extensions.ts'
import { docToMarkdown, markdownToDoc } from '../wiki/format/markdown.ts'
import { editedAtRandom } from '../wiki/review/testing/randomEdits.ts'
import { replaceChanges } from './replaceChanges.ts'

const read = (markdown: string): Node => wikiEditorSchema().nodeFromJSON(markdownToDoc(markdown))

/**
 * At 12,000 characters, the change at the top must still be found alone: were the whole paragraph
 * replaced, the caret would not stay behind "End".
 */
const LONG_TEXT = 'Water and ice. '.repeat(800)

/** The caret is written as "‸". */
function stateOf(before: string): EditorState {
  // A word holds the place of an empty line, or of a blank at a paragraph's end, which Markdown
  // would drop.
  const doc = read(before.replace('‸', 'CARET'))
  let caret = 0
  // Positions count the edges of paragraphs: in "One." and "Two‸.", the second text begins at 7
  // and the mark stands 3 letters on, so the caret is 10.
  doc.descendants((node, pos) => {
    if (node.text?.includes('CARET')) caret = pos + node.text.indexOf('CARET')
  })
  const marked = EditorState.create({ doc })
  const start = marked.tr.delete(caret, caret + 5)
  // The new state starts without the mark, so keepCaret maps the caret only through the steps of
  // replaceChanges.
  return EditorState.create({ doc: start.doc, selection: TextSelection.create(start.doc, caret) })
}

/** Types at the caret after a change. The typed text shows where it has come to. */
function typeAfter(before: string, after: string, typed = 'x'): string {
  const { tr } = stateOf(before)
  replaceChanges(tr, read(after))
  return docToMarkdown(tr.insertText(typed).doc.toJSON())
}

// Letters that complete the word before the caret push it on, as from "surfac" to "surface", while
// whole words added there stay behind it. When its paragraph goes, as "Two." does, the caret maps
// to 6, between the blocks, and the search backwards ends at 5, behind "One.".
test.each([
  ['a block above', 'One.\n\nTwo‸.', 'New.\n\nOne.\n\nTwo.', 'New.\n\nOne.\n\nTwox.'],
  ['a word before the caret', 'The old lake‸ is cold.', 'The new lake is cold.', 'The new lakex is cold.'],
  ['letters at the end of the word before it', 'The surfac‸ water.', 'The surface water.', 'The surfacex water.'],
  ['an apostrophe in the word before it', 'They do‸ swim.', "They don't swim.", "They don'tx swim."],
  ['words at the caret', 'One.‸', 'One. Two.', 'One.x Two.'],
  [
    'words on both sides of it, some of them alike',
    'The heron saw the lake. He stood‸ still in the lake. The reeds grew.',
    'A heron saw a lake. He stood still in a lake. Many reeds grew.',
    'A heron saw a lake. He stoodx still in a lake. Many reeds grew.',
  ],
  [
    'words and links on both sides of it',
    'The lake of [[Ice]] is *very* cold‸ in the [[Light]].',
    'A lake of [[Snow]] is very cold in a [[Light|dim light]].',
    'A lake of [[Snow]] is very coldx in a [[Light|dim light]].',
  ],
  [
    'the word behind it, to which no blank leads yet',
    'One boat‸Two lakes.',
    'One boatThree lakes.',
    'One boatxThree lakes.',
  ],
  [
    'one word at the top of a very long paragraph',
    `Cold ${LONG_TEXT}End‸.`,
    `Warm ${LONG_TEXT}End.`,
    `Warm ${LONG_TEXT}Endx.`,
  ],
  ['another item of the list', '- one‸\n- two', '- one\n- changed\n- new', '- onex\n- changed\n- new'],
  [
    'another cell',
    '| a | b |\n| --- | --- |\n| c‸ | d |',
    '| a | b |\n| --- | --- |\n| c | e |',
    '| a | b |\n| --- | --- |\n| cx | e |',
  ],
  [
    'every cell of the row',
    '| a | b |\n| --- | --- |\n| c‸ | d |',
    '| a | b |\n| --- | --- |\n| e | f |',
    '| a | b |\n| --- | --- |\n| ex | f |',
  ],
  [
    'its paragraph, and puts one before it',
    'The lake‸ is cold.',
    'New.\n\nA lake is cold.',
    'New.\n\nA lakex is cold.',
  ],
  ['its item, and puts one before it', '- one lake‸\n- two', '- new\n- a lake\n- two', '- new\n- a lakex\n- two'],
  ['the blocks around an empty line', 'One.\n\n‸\n\nTwo.', 'New.\n\nMore.\n\nTwo.', 'New.\n\nx\n\nMore.\n\nTwo.'],
  ['a word in front of a blank', 'The old lake ‸', 'The new lake', 'The new lake x'],
  ['its whole paragraph', 'One.\n\nTwo‸.\n\nThree.', 'One.\n\nThree.', 'One.x\n\nThree.'],
  ['its bullets to numbers', '- one‸\n- two', '1. one\n2. two', '1. onex\n2. two'],
  ['its heading to a paragraph', 'One.\n\n## Two‸', 'One.\n\nTwo', 'One.\n\nTwox'],
])('the caret stays where it is, or near, while another writer changes %s', (_name, before, after, typed) => {
  expect(typeAfter(before, after)).toBe(typed)
})

test.each([
  ['a blank', 'Some‸ geese.', 'Some\n\ngeese swim.', 'Some geese swim.'],
  ['a blank and a link', 'Some‸ [[geese]].', 'Some\n\n[[geese]] swim.', 'Some [[geese]] swim.'],
  ['a line end that the file no longer holds', 'Some‸\ngeese.', 'Some\n\ngeese swim.', 'Some  \ngeese swim.'],
  ['a line end that the file still holds', 'Some‸\ngeese.', 'Some\n\n\\\ngeese swim.', 'Some  \ngeese swim.'],
  ['wide blanks, which the file holds', '湖水‸　　很冷。', '湖水\n\n很深。', '湖水很深。'],
])('Enter can be taken back in front of %s, whatever another writer has changed', (_name, before, after, joined) => {
  const { tr, selection } = stateOf(before)
  // Enter leaves the blank at the start of the second paragraph, where the file cannot hold it.
  // Unless replaceWords skips it, the joined words would run together.
  replaceChanges(tr.split(selection.head), read(after))
  // For "Some‸" the head is 5 and the first paragraph ends at 6, where the two are joined. The
  // changes lie behind that place, so the number still holds.
  expect(docToMarkdown(tr.join(selection.head + 1).doc.toJSON())).toBe(joined)
})

/**
 * The blank behind "const a = 1" counts as content, since blanksAround finds none to leave out in
 * code.
 */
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
    // About one block in four has its first run of three or more word characters replaced. Besides
    // a word, that can be the name behind ":::" or the end of a picture's address, so attributes
    // and node types change too.
    const reworded = (block: string) => (random.below(4) > 0 ? block : block.replace(/\w{3,}/, 'changed'))
    for (let run = 0; run < 100; run++) {
      const blocks = Array.from({ length: 1 + random.below(8) }, fresh)
      const doc = read(blocks.join('\n\n'))
      const wanted = read(editedAtRandom(random, blocks, fresh).map(reworded).join('\n\n'))
      const selection = Selection.near(doc.resolve(random.below(doc.content.size)))
      const state = EditorState.create({ doc, selection })
      const { tr } = state
      replaceChanges(tr, wanted)
      // Equality can be this strict because BLOCKS hold no empty lines, and no outer blanks except
      // in code: replaceChanges would keep some of those.
      expect(tr.doc.toJSON()).toEqual(wanted.toJSON())
    }
  })
}
