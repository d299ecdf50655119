/*
 * Checks that page bodies keep their nodes and their text between markdown and the editor's
 * document. Markdown cases read with `markdownToDoc` and write with `docToMarkdown`, while
 * `outline` condenses the nodes into one comparable string. Other cases build a document by hand
 * from the small helpers below and look at the text it gives, or read that text again. Except for
 * one call that passes a loaded body, the writer has no source here, so the expected text is in
 * its own spelling.
 */
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { serializeModuleFence } from '@quillmere/core/wikiModuleFence.ts'
import { describe, expect, test } from 'vitest'
import { docToMarkdown, markdownToDoc } from './markdown.ts'
import { outline } from './testing/documents.ts'

/**
 * The html holds an empty line, a line of blanks, a quote sign and a backtick fence. The module
 * must come back as one node with the same text, so none of these may end it early.
 */
const MODULE = serializeModuleFence({
  version: 1,
  title: '计数',
  format: 'html',
  layout: 'block',
  width: 100,
  html: '<p>\n  \n> \n```\n</p>',
})

const doc = (...content: EditorNode[]): EditorNode => ({ type: 'doc', content })
const paragraph = (...content: EditorNode[]): EditorNode => ({ type: 'paragraph', content })
/**
 * Marks are given by type alone, so a mark that needs attributes, such as a link's address, can't
 * be made with this.
 */
const text = (words: string, ...marks: string[]): EditorNode => ({
  type: 'text',
  text: words,
  marks: marks.map((type) => ({ type })),
})
const item = (...content: EditorNode[]): EditorNode => ({ type: 'listItem', content })
const BREAK = { type: 'hardBreak' }

describe('text in the writer’s spelling is read as these nodes and written the same again', () => {
  test.each([
    ['', 'paragraph'],
    ['Text ^abc123', 'paragraph^abc123("Text")'],
    ['## Intro ^h1x9z2', 'heading^h1x9z2("Intro")'],
    ['- point ^k3x9aa', 'bulletList(listItem(paragraph^k3x9aa("point")))'],
    ['> Text ^abc123', 'blockquote(paragraph("Text ^abc123"))'],
    ['`x ^abcd`', 'paragraph(code:"x ^abcd")'],
    ['[[Page#^abc123|here]] and [[a [b] c]]', 'paragraph(wikiLink " and " wikiLink)'],
    ['$x$ for $5 or $6, not $ x$', 'paragraph(mathInline " for $5 or $6, not $ x$")'],
    ['**see $a*b$ and [[a*b]]**', 'paragraph(bold:"see " bold:mathInline bold:" and " bold:wikiLink)'],
    ['$$\na\n\nb\n$$', 'mathBlock'],
    ['$$ a $$ b', 'paragraph("$$ a $$ b")'],
    ['-\n  - -', 'bulletList(listItem(paragraph bulletList(listItem(paragraph bulletList(listItem(paragraph))))))'],
    ['Energy $$E=mc^2$$ and $x$$y$', 'paragraph("Energy $$E=mc^2$$ and " mathInline mathInline)'],
    [
      'a \\* b &amp; <kbd>C</kbd>',
      'paragraph("a " wikiRawInline " b " wikiRawInline " " wikiRawInline "C" wikiRawInline)',
    ],
    ['<div>\n<img src=x>\n</div>', 'wikiRawBlock("<div>\\n<img src=x>\\n</div>")'],
    ['[//]: # (one)\n\n[//]: # (two)', 'wikiRawBlock("[//]: # (one)") wikiRawBlock("[//]: # (two)")'],
    ['Claim[^1]\n\n[^1]: Source', 'paragraph("Claim[^1]") paragraph("[^1]: Source")'],
    ['[![build](a.svg)](https://x.test "Title")', 'paragraph(link:image)'],
    ['[`code`](<a b.md>) [\\[1\\]](u) [](empty)', 'paragraph(link+code:"code" " " link:"[1]" " " wikiRawInline)'],
    ['See https://x.test/a_b, www.x.test.', 'paragraph("See " link:"https://x.test/a_b" ", " link:"www.x.test" ".")'],
    ['<https://x.test>后', 'paragraph(link:"https://x.test" "后")'],
    [
      '**重点：**后文见**[[页]]**的~~“旧”~~话',
      'paragraph(bold:"重点：" "后文见" bold:wikiLink "的" strike:"“旧”" "话")',
    ],
    ['**[[甲]]**、**乙**', 'paragraph(bold:wikiLink "、" bold:"乙")'],
    ['3~5 天到 7~9 天', 'paragraph("3~5 天到 7~9 天")'],
    ['<strong>Note:</strong>text <em>x</em>', 'paragraph(bold:"Note:" "text " wikiRawInline "x" wikiRawInline)'],
    ['A. Smith wrote it', 'paragraph("A. Smith wrote it")'],
    ['````md\n```\n \n```\n````', 'codeBlock("```\\n \\n```")'],
    ['3. a\n\n   b\n4. c', 'orderedList(listItem(paragraph("a") paragraph("b")) listItem(paragraph("c")))'],
    ['1. ```\n   code\n   ```', 'orderedList(listItem(paragraph codeBlock("code")))'],
    ['1. [x] done', 'orderedList(listItem(paragraph("[x] done")))'],
    [
      '- [x] a\n  - [ ] b\n- [ ]',
      'taskList(taskItem(paragraph("a") taskList(taskItem(paragraph("b")))) taskItem(paragraph))',
    ],
    ['- &nbsp;', 'bulletList(listItem(paragraph(wikiRawInline)))'],
    ['&nbsp;\n\na\n\n\n\nb', 'paragraph paragraph("a") paragraph paragraph("b")'],
    [':::card  \n\na ^abc123\n\n:::', 'wikiContainer(paragraph("a ^abc123"))'],
    ['::::grid\n:::card\na\n:::\n::::', 'wikiContainer(wikiContainer(paragraph("a")))'],
    [':::Card\n*a*\n:::', 'wikiRawBlock(":::Card\\n*a*\\n:::")'],
    ['::: card\na\n:::', 'paragraph("::: card\\na\\n:::")'],
    [MODULE, 'interactiveModule'],
    ['```quillmere-module {"id":1}\n```', 'wikiRawBlock("```quillmere-module {\\"id\\":1}\\n```")'],
    [
      '|  a  |\n|:-----:|\n| b<br>[[P\\|q]] |',
      'table(tableRow(tableHeader(paragraph("a"))) tableRow(tableCell(paragraph("b" hardBreak wikiLink))))',
    ],
    ['## Ice<br><br>on *lakes* ^a1b2c3', 'heading^a1b2c3("Ice" hardBreak hardBreak "on " italic:"lakes")'],
    ['| a |\n| - |\n| b | too many |', 'wikiRawBlock("| a |\\n| - |\\n| b | too many |")'],
  ])('%j', (markdown, nodes) => {
    // The round trip alone would also pass if a whole page were kept as raw text. The outline pins
    // down which nodes were read.
    const read = markdownToDoc(markdown)
    expect(outline(read)).toBe(nodes)
    expect(docToMarkdown(read)).toBe(markdown)
  })
})

// These inputs don't come back as they stood, since no loaded body is passed. For example, `* a`
// followed by the task `* [ ] b` becomes two lists, with `-` as the bullet and an empty line
// between them.
test.each([
  ['a block that follows a paragraph directly', 'a\n:::note\nb\n:::\n$$ c $$', 'a\n\n:::note\nb\n:::\n\n$$ c $$'],
  ['an empty item with a blank behind its marker', '1. \n2. b\n\n- \n- c', '1.\n2. b\n\n-\n- c'],
  ['tasks among other items', '* a\n* [ ] b', '- a\n\n- [ ] b'],
  ['an alias in a cell', '| a |\n| - |\n| [[P|q]] |', '| a |\n| --- |\n| [[P\\|q]] |'],
  ['a reference link', '[a][r]\n\n[r]: /u', '[a](/u)\n\n[r]: /u'],
  ['a fence that is indented', ' ```\n a\n ```', '```\na\n```'],
])('%s keeps its meaning in the writer’s spelling', (_name, markdown, written) => {
  expect(docToMarkdown(markdownToDoc(markdown))).toBe(written)
})

// Some of these documents have no direct markdown form. Bold around " b " is written `a **b** c`,
// because asterisks with blanks inside them open no emphasis. In the overlap case the last italic
// part becomes an `<em>` tag, as one more asterisk would run into the three that close the marks
// before it.
test.each<[string, EditorNode[], string]>([
  ['typed syntax stays unescaped', [paragraph(text('# a * b <c> & d'))], '# a * b <c> & d'],
  ['emphasis leaves its spaces outside', [paragraph(text('a'), text(' b ', 'bold'), text('c'))], 'a **b** c'],
  [
    'marks that overlap',
    [paragraph(text('一', 'bold'), text('二', 'bold', 'italic'), text('三', 'italic'))],
    '**一*二***<em>三</em>',
  ],
  ['two line breaks stay one paragraph', [paragraph(text('a'), BREAK, BREAK, text('b'), BREAK)], 'a  \n\\\nb'],
  [
    'a heading stays on one line',
    [{ type: 'heading', attrs: { level: 2 }, content: [text('a '), BREAK, BREAK, text('b\nc\\'), BREAK, text('d')] }],
    '## a<br><br>b c\\\\<br>d',
  ],
  ['leading spaces make no code', [paragraph(text('     a'))], 'a'],
  ['empty paragraphs at the end', [paragraph(text('a')), paragraph(), paragraph()], 'a'],
  [
    'an empty nested item underlines no heading',
    [
      {
        type: 'bulletList',
        content: [item(paragraph(text('a')), { type: 'bulletList', content: [item(paragraph())] })],
      },
    ],
    '- a\n\n  -',
  ],
  [
    'a table without header cells gets an empty header',
    [
      {
        type: 'table',
        content: [
          {
            type: 'tableRow',
            content: [{ type: 'tableCell', content: [paragraph(text('a|b')), paragraph(text('c'))] }],
          },
        ],
      },
    ],
    '|  |\n| --- |\n| a\\|b<br>c |',
  ],
])('%s', (_name, nodes, written) => {
  expect(docToMarkdown(doc(...nodes))).toBe(written)
})

describe('a typed line that opens a block takes nothing of what follows', () => {
  // Gives each line a paragraph of its own, as if Enter had been pressed after it.
  const typed = (...lines: string[]) => lines.map((line) => paragraph(text(line)))
  // Stands last as a witness: if the typed line opened a block that ran on, this formula would be
  // swallowed and not be read back as a `mathBlock`.
  const formula = { type: 'mathBlock', attrs: { raw: '$$\nx\n$$' } }

  test.each(['```', '```中文 words', '~~~ so tired', '$$', '<!-- check this', '<script> is a tag', '<?php'])(
    '%s',
    (line) => {
      const blocks = [...typed(line, 'Next'), formula]
      // The same blocks stand at the top level, in a container and in a list item, where the lines
      // around them and their indentation differ.
      for (const page of [
        doc(...blocks),
        doc({ type: 'wikiContainer', content: blocks }),
        doc({ type: 'bulletList', content: [item(...blocks)] }),
      ]) {
        // The second text comes from the writer that knows a loaded body, where "Next" already
        // stands with a CRLF line end. Both ways of writing have to escape the typed line.
        for (const written of [docToMarkdown(page), docToMarkdown(page, 'Next\r\n')]) {
          expect(written).toContain(`\\${line}`)
          // The backslash and the sign behind it are read as a raw inline node, so the text node
          // starts one sign later: `$$` is written `\$$` and leaves the text "$". The parenthesis
          // after it closes that paragraph, which shows that "Next" was not drawn into it.
          expect(outline(markdownToDoc(written))).toContain(
            `${JSON.stringify(line.slice(1))}) paragraph("Next") mathBlock`,
          )
        }
      }
    },
  )

  // A backslash is added only where something would stay open. Here a later line closes the fence,
  // formula or comment, or the line opens no block at all, so the paragraphs are just joined by
  // empty lines.
  test.each([[['```js', 'a', '```']], [['$$', 'x', '$$']], [['<!-- a', 'b -->']], [['```a``` b', '<preface> c']]])(
    '%j leaves nothing open, and stays as typed',
    (lines) => expect(docToMarkdown(doc(...typed(...lines)))).toBe(lines.join('\n\n')),
  )
})

test('merged cells move no cell into another column, and code in a cell stays code, but a heading becomes text', () => {
  const cell = (words: string, attrs = {}): EditorNode => ({
    type: 'tableCell',
    attrs,
    content: [paragraph(text(words))],
  })
  const heading = { type: 'heading', attrs: { level: 3 }, content: [text('Head')] }
  // A cell holds one line of markdown, so the heading loses its level and each code line becomes a
  // code span, joined by `<br>`.
  const code = { type: 'tableCell', content: [heading, { type: 'codeBlock', content: [text('a\nb')] }] }
  // Each row fills three columns once the spans count: "wide" takes two, and "tall" also takes the
  // first column of the last row. Empty cells stand in for the covered places.
  const rows = [
    [cell('wide', { colspan: 2 }), cell('z')],
    [cell('tall', { rowspan: 2 }), cell('1'), cell('z1')],
    [cell('2'), code],
  ]
  const written = docToMarkdown(doc({ type: 'table', content: rows.map((content) => ({ type: 'tableRow', content })) }))
  // The first two lines are left out: the empty header that a table without header cells gets, and
  // the delimiter row.
  expect(written.split('\n').slice(2)).toEqual([
    '| wide |  | z |',
    '| tall | 1 | z1 |',
    '|  | 2 | Head<br>`a`<br>`b` |',
  ])
})

test("a backslash in a picture's address or title only escapes the sign behind it", () => {
  // The source reads `![a](x\)y\*z "t\"i")`: the escaped parenthesis must not end the address, nor
  // the escaped quote the title. The picture lies inside a paragraph, hence two steps down.
  const [picture] = markdownToDoc('![a](x\\)y\\*z "t\\"i")').content?.[0]?.content ?? []
  expect(picture?.attrs).toEqual({ src: 'x)y*z', alt: 'a', title: 't"i' })
})

// Signs that are easily lost: a backslash before a non-ASCII sign escapes nothing in markdown, two
// backslashes must stay two, `$1` has a meaning in replacement strings, and a blank would end a
// bare address.
test.each(['\\，', '\\\\😀', '$1\\*', 'a b\\'])('an address with %j is read as it was written', (signs) => {
  const address = `https://h.test/${signs}x`
  const written = docToMarkdown(doc(paragraph({ type: 'image', attrs: { src: address } })))
  // Only the address is compared, so the writer may choose any escaping that reads back the same.
  expect(markdownToDoc(written).content?.[0]?.content?.[0]?.attrs?.src).toBe(address)
})

// The bodies have 40,004 and 60,003 characters. Each must end up as a single raw block and be
// written back unchanged, without an error from deep nesting or many open marks.
test.each([
  ['is nested in thousands of quotes', `${'> '.repeat(20_000)}deep`, 'wikiRawBlock'],
  ['has thousands of unpaired marks', `${'*a '.repeat(20_000)}end`, 'wikiRawBlock'],
])('text that %s is kept as it is', (_name, body, type) => {
  const read = markdownToDoc(body)
  expect(read.content?.map((block) => block.type)).toEqual([type])
  expect(docToMarkdown(read)).toBe(body)
})
