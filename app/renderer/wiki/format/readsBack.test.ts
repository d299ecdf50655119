// A page that is read again holds the same lists, tables and words as in the editor, also while items are still empty.

import { type Random, seededRandom, seedsWith } from '@quillmere/core/testing/seededRandom.ts'
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { expect, test } from 'vitest'
import { docToMarkdown, markdownToDoc } from './markdown.ts'

/**
 * Apart from the first three, each word holds a character that means something in markdown or in a
 * table row. In 'C:\\' the backslash comes last, where it could escape whatever is written next.
 */
const WORDS = ['swim', 'read', '冰', 'a|b', '\\', 'C:\\', 'US$$5$']
const ATOMS: EditorNode[] = [
  { type: 'text', text: 'a|b', marks: [{ type: 'code' }] },
  { type: 'mathInline', attrs: { raw: '$|x|$' } },
  { type: 'wikiLink', attrs: { raw: '[[Ice|frost]]' } },
]

const some = <T>(random: Random, most: number, make: () => T): T[] =>
  Array.from({ length: random.below(most + 1) }, make)

/** Blanks keep the words from forming markdown with their neighbours. */
function words(random: Random): EditorNode[] {
  const word = (marks: string[]) => ({ type: 'text', text: random.pick(WORDS), marks: marks.map((type) => ({ type })) })
  const blank = { type: 'text', text: ' ' }
  const more = some(random, 3, () => [blank, random.pick([word([]), word(['bold']), ...ATOMS])])
  // The plain "I" keeps the text from starting with a blank or a block marker. The last word is
  // unmarked, so a backslash can end the paragraph or the cell.
  return [{ type: 'text', text: 'I' }, ...more.flat(), blank, word([])]
}

function paragraph(random: Random): EditorNode {
  return { type: 'paragraph', content: random.below(2) ? words(random) : [] }
}

function list(random: Random, depth: number): EditorNode {
  const [type, itemType] = random.pick([
    ['bulletList', 'listItem'],
    ['orderedList', 'listItem'],
    ['taskList', 'taskItem'],
  ] as const)
  // `depth` falls by one with each nested list and ends the recursion at 0, so list(random, 2) is
  // at most three lists deep.
  const item = () => ({
    type: itemType,
    content: [paragraph(random), ...(depth > 0 && random.below(2) ? [list(random, depth - 1)] : [])],
  })
  return { type, content: [item(), ...some(random, 2, item)] }
}

function table(random: Random): EditorNode {
  const path = { type: 'text', text: 'C:\\' }
  // A lone backslash, and paths whose backslash stands right before a line break or the end of the
  // cell.
  const short = [[{ type: 'text', text: '\\' }], [path, { type: 'hardBreak' }, path]]
  const cell = () => random.pick([paragraph(random), { type: 'paragraph', content: random.pick(short) }])
  const row = (type: string) => ({ type: 'tableRow', content: [1, 2].map(() => ({ type, content: [cell()] })) })
  return { type: 'table', content: [row('tableHeader'), row('tableCell')] }
}

/** Describes a node. An escaped backslash counts as one, and the pieces that a text is cut into don't count. */
function outlineOf({ type, text, attrs, marks = [], content = [] }: EditorNode): string {
  const characters = type === 'wikiRawInline' && attrs?.raw === '\\\\' ? '\\' : text
  const style = marks.map((mark) => mark.type).join('+')
  // The style goes before each character, so bold "ab" gives "boldaboldb" whether it is one text
  // node or two.
  if (characters !== undefined) return [...characters].map((character) => style + character).join('')
  // Of a node's attributes, only `raw` goes into the outline.
  return `${type}${attrs?.raw ?? ''}(${content.map(outlineOf).join('')})`
}

for (const seed of seedsWith(1)) {
  test(`what is written reads back the same, seed ${seed}`, () => {
    const random = seededRandom(seed)
    for (let run = 0; run < 300; run++) {
      const quote = () => ({ type: 'blockquote', content: [list(random, 1)] })
      // A maker is picked first and then called, so the others draw no random numbers.
      const blocks = [random.pick([() => list(random, 2), () => table(random), quote])()]
      const markdown = docToMarkdown({ type: 'doc', content: blocks })
      // The markdown is passed as the message, so a failure shows the text that was read back.
      expect(markdownToDoc(markdown).content?.map(outlineOf), markdown).toEqual(blocks.map(outlineOf))
    }
  })
}
