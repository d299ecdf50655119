// Opening a page and editing it changes only what was edited: tried on the examples of the CommonMark standard and on
// the READMEs of the installed packages.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import type { Node as LiveNode } from '@tiptap/pm/model'
import { Transform } from '@tiptap/pm/transform'
import commonMark from 'commonmark-spec/spec.txt?raw'
import { describe, expect, test, vi } from 'vitest'
import { wikiEditorSchema } from './extensions.ts'
import { docToMarkdown, loadBody, markdownToDoc } from './markdown.ts'

const schema = wikiEditorSchema()

/**
 * The lazy group ends at the first line that is just ".", so it takes the markdown and leaves out
 * the expected HTML. The specification writes tabs as arrows.
 */
const EXAMPLES = [...commonMark.matchAll(/^`{32} example\n(.*?)^\.$/gms)].map(([, text = '']) =>
  text.replaceAll('→', '\t'),
)
/**
 * Vite's glob skips node_modules unless `exhaustive` is set. BOM and "\r\n" are removed so that
 * each test can choose its own line ends.
 */
const READMES = Object.values(
  import.meta.glob<string>('/node_modules/*/README.md', {
    query: '?raw',
    import: 'default',
    eager: true,
    exhaustive: true,
  }),
).map((text) => text.replace(/^\ufeff/, '').replaceAll('\r\n', '\n'))

type Edit = (change: Transform, positionOf: (words: string) => number) => Transform

/**
 * `write` must come from the same load as `doc`, because it compares the edited nodes with the
 * blocks of that body.
 */
function edited(body: string, edit: Edit): string {
  const { doc, write } = loadBody(body)
  const live = schema.nodeFromJSON(doc)
  return write(edit(new Transform(live), (words) => positionIn(live, words)).doc)
}

/**
 * Finds the first text node that holds all the words; words spread over two nodes give -1. The
 * position is that of the document before the edit, so an edit of several steps has to add any
 * shift itself.
 */
function positionIn(doc: LiveNode, words: string): number {
  let found = -1
  doc.descendants(({ text }, position) => {
    if (found < 0 && text?.includes(words)) found = position + text.indexOf(words)
  })
  return found
}

/**
 * ProseMirror allows no empty text node, so a paragraph without words gets empty content.
 */
const paragraph = (words?: string) => schema.node('paragraph', null, words ? schema.text(words) : [])
const typeBefore =
  (words: string): Edit =>
  (change, positionOf) =>
    change.insert(positionOf(words), schema.text('NEW '))
const append: Edit = (change) => change.insert(change.doc.content.size, paragraph('NEW'))

describe('real texts', () => {
  // With an empty list of texts, the loops and filters below would pass without testing anything.
  test('there are hundreds of real texts', () => {
    expect([EXAMPLES.length > 600, READMES.length > 100]).toEqual([true, true])
  })

  test.each(['\n', '\r\n'])('real texts stay the same beside a new first paragraph, with line ends %j', (lineEnd) => {
    // Blank lines at the start are cut because the writer puts the space before the first source
    // block at the top of the page, which would be above NEW.
    const bodies = [...EXAMPLES, ...READMES].map((text) => `${text.replace(/^\s*\n/, '')}\n`.replaceAll('\n', lineEnd))
    // Collecting the bodies that differ makes a failure show the texts themselves.
    const changed = bodies.filter(
      (body) => edited(body, (change) => change.insert(0, paragraph('NEW'))) !== `NEW${lineEnd}${lineEnd}${body}`,
    )
    expect(changed).toEqual([])
  })

  test('real texts keep every word and address when all their blocks pass the writer', () => {
    // Gathers text, image sources, raw syntax and link targets. White space is dropped, since the
    // writer may space blocks differently.
    const contentOf = (node: EditorNode): string =>
      [
        node.text,
        node.type === 'image' ? node.attrs?.src : node.attrs?.raw,
        ...(node.marks ?? []).map(({ attrs }) => attrs?.href),
        ...(node.content ?? []).map(contentOf),
      ]
        .join('')
        .replace(/\s/g, '')
    for (const body of READMES) {
      const doc = markdownToDoc(body)
      // docToMarkdown gets no source text here. The spelling may therefore change, and the
      // documents are compared instead of the markdown.
      expect(contentOf(markdownToDoc(docToMarkdown(doc)))).toBe(contentOf(doc))
    }
  })

  test('real texts change in one line when one word changes', () => {
    for (const body of READMES) {
      const { doc, write } = loadBody(body)
      const live = schema.nodeFromJSON(doc)
      const positions: number[] = []
      live.descendants(({ type, text, marks }, position) => {
        // The + 1 steps over the blank, so that "NEW " lands directly before "the".
        if (text && marks.length === 0 && text.includes(' the ')) positions.push(position + text.indexOf(' the ') + 1)
        // Tables are not entered: a changed table is written anew in its normal form, which can
        // alter more than one line.
        return type.name !== 'table'
      })
      const lines = body.split('\n')
      for (const position of positions.filter((_, index) => index % 7 === 0).slice(0, 5)) {
        // Each insertion starts again from `live`, so edits don't add up. It adds no line, which
        // lets the lines be compared by index.
        const written = write(new Transform(live).insert(position, schema.text('NEW ')).doc).split('\n')
        expect(written.filter((line, index) => line !== lines[index])).toEqual([expect.stringContaining('NEW the')])
      }
    }
  })
})

// Each row has a name, the body, the edit and the exact text expected. Offsets count ProseMirror
// tokens: in "+ a\n+ bc" the "a" is at 3, and the split at 4 with depth 2 closes and reopens
// paragraph and item. These four tokens put the new item's text at 8, which is at('a') + 5.
test.each<[string, string, Edit, string]>([
  ['a list keeps its bullets and spacing', '* _a_\n\n* b\n    + c\n', typeBefore('b'), '* _a_\n\n* NEW b\n    + c\n'],
  [
    'a new item looks like the others',
    '+ a\n+ bc',
    (change, at) => change.split(at('a') + 1, 2).insert(at('a') + 5, schema.text('NEW')),
    '+ a\n+ NEW\n+ bc',
  ],
  [
    'so does a new item that is still empty',
    '* _a_\n* b',
    (change, at) => change.split(at('b') + 1, 2),
    '* _a_\n* b\n*',
  ],
  ['other lines keep their reference links', '[a][r]\nb\n\n[r]: /u', typeBefore('b'), '[a][r]\nNEW b\n\n[r]: /u'],
  ['an underlined heading stays one', 'Title\n=====\ntext', typeBefore('Title'), 'NEW Title\n=====\ntext'],
  [
    'BOM and line ends stay',
    '\ufeff\r\n## A\r\nb\r\nc\r\n\r\n',
    typeBefore('c'),
    '\ufeff\r\n## A\r\nb\r\nNEW c\r\n\r\n',
  ],
  ['a changed table takes the normal form', '|  a  |\n|:-----:|\n|b|', typeBefore('b'), '| a |\n| :---: |\n| NEW b |'],
  ['a changed container takes the normal form', ':::card\n\nword\n\n:::', typeBefore('word'), ':::card\nNEW word\n:::'],
  [
    'a heading that becomes text stays a block of its own',
    '## A\nb',
    (change) => change.setBlockType(1, 1, paragraph().type),
    'A\n\nb',
  ],
  [
    'an emptied first item underlines no heading',
    'text\n- word',
    (change, at) => change.delete(at('word'), at('word') + 4),
    'text\n\n-',
  ],
  ['code that was never closed does not take new text', '```\ncode', append, '```\ncode\n```\n\nNEW'],
  [
    'indented code does not slip into a list',
    '- a\n\nb\n\n    code',
    (change, at) => change.delete(at('b') - 1, at('b') + 2),
    '- a\n\n```\ncode\n```',
  ],
  [
    'blocks that look alike keep their own spelling',
    '***\n\na\n\n___\n\nb',
    (change) => change.delete(0, 1),
    'a\n\n___\n\nb',
  ],
  [
    'a moved block keeps its spelling',
    '_a_\n\n+ b',
    (change) => change.insert(change.doc.content.size, change.doc.child(0)).delete(0, 3),
    '+ b\n\n_a_',
  ],
  [
    'an empty paragraph keeps two lists apart',
    '- a\n\nb\n\n- c',
    (change, at) => change.delete(at('b'), at('b') + 1),
    '- a\n\n&nbsp;\n\n- c',
  ],
  ['the first words of an empty page', '', (change) => change.insert(1, schema.text('NEW')), 'NEW'],
])('%s', (_name, body, edit, expected) => {
  expect(edited(body, edit)).toBe(expected)
})

test('a key converts only the block that it changed', () => {
  const { doc, write } = loadBody(Array.from({ length: 2000 }, (_, index) => `Paragraph ${index}`).join('\n\n'))
  const first = new Transform(schema.nodeFromJSON(doc)).insert(1, schema.text('a')).doc
  // This first write fills the writer's cache for all 2000 paragraphs, so it has to come before
  // the spy.
  write(first)
  // Nodes inherit toJSON from this prototype, so one spy counts the calls for all of them.
  const toJson = vi.spyOn(Object.getPrototypeOf(first) as LiveNode, 'toJSON')
  const written = write(new Transform(first).insert(2, schema.text('b')).doc)
  // The two calls are for the changed paragraph and its text node. The other 1999 paragraphs are
  // the same objects as before, since ProseMirror shares unchanged nodes, and are found in the
  // cache.
  expect([written.slice(0, 26), toJson.mock.calls.length]).toEqual(['abParagraph 0\n\nParagraph 1', 2])
  toJson.mockRestore()
})
