/*
 * Checks that a module written as a fence reads back with the same attributes, and that a page's
 * fences are located and counted. Single fences go through the serializer, the parsers and the
 * matcher. Whole pages go through the finder and the counter, whose results may differ on purpose.
 */
import { expect, test } from 'vitest'
import {
  countModuleFenceOpens,
  findModuleFences,
  matchModuleFence,
  parseIndentedModuleFence,
  parseModuleFence,
  serializeModuleFence,
} from './wikiModuleFence.ts'

const OPEN = '```quillmere-module {}'
const FENCE = `${OPEN}\n<p>a</p>\n\`\`\``
const prefixed = (prefix: string, text: string) => text.replace(/^/gm, prefix)

test("a module's fence has its members in a fixed order and more backticks than any run in the source", () => {
  const attrs = { html: '<b>', code: 'a\n`````\nb', texts: {}, state: { 数: 1 }, width: 50, title: '`x`', version: 1 }
  // The longest run in `code` has five backticks, so the fence has six. The empty `texts` is left
  // out, and `html` moves into the JSON because a react module has `code` as its body.
  expect(serializeModuleFence({ ...attrs, format: 'react', layout: 'left' })).toBe(
    '``````quillmere-module {"version":1,"title":"\\u0060x\\u0060","format":"react","layout":"left","width":50,' +
      '"state":{"数":1},"html":"<b>"}\na\n`````\nb\n``````',
  )
})

test.each([
  { html: '' },
  { html: '\n' },
  { html: '```\n\n``', title: 'a\\`\u2028\n' },
  { format: 'react' as const, code: '  x\r\n', html: '```\n', texts: { id: '`' } },
])('%j reads back as it was written, also inside a list', (attrs) => {
  // An empty source writes no body line, while "\n" writes two empty ones, so the two stay
  // distinct.
  const written = serializeModuleFence(attrs)
  expect(parseModuleFence(`${written}\n`)).toEqual({ attrs })
  expect(matchModuleFence(`${written}\nmore\n\`\`\``)).toBe(written)
  // Only the two added blanks come off each line: "  x" is indented by four here and keeps its own
  // two.
  expect(parseIndentedModuleFence(`  ${written.replaceAll('\n', '\n  ')}`)).toEqual({ attrs })
})

test.each([
  ['no metadata', '```quillmere-module\n```'],
  ['broken JSON', '```quillmere-module {\n```'],
  ['an array', '```quillmere-module []\n```'],
  ['a second source', '```quillmere-module {"format":"react","code":"a"}\nb\n```'],
  ['two fences', `${OPEN}\n\`\`\`\n\`\`\``],
  ['a closing line that is too short', `\`${OPEN}\n\`\`\``],
  ['another tag', '```quillmere-modules {}\n```'],
  ['one line', OPEN],
])('%s is not read as a module', (_name, text) => {
  expect(parseModuleFence(text)).toBeNull()
})

// The last column counts opening lines, so it exceeds the fences found where one is quoted,
// unclosed or closed at a deeper indentation. An opening line inside another code block counts for
// neither.
test.each([
  ['two in a row', `字\n${FENCE}\n${FENCE}`, [FENCE, FENCE], 2],
  ['in a list', `- a\n\n${prefixed('  ', FENCE)}\n`, [prefixed('  ', FENCE)], 1],
  ['closed deeper than opened', `  ${OPEN}\n   \`\`\``, [], 1],
  ['in a tilde block', `~~~\n${FENCE}\n~~~\n${FENCE}`, [FENCE], 1],
  ['in a longer block', `\`\`\`\`md\n${FENCE}\n\`\`\`\``, [], 0],
  ['after inline code', `\`\`\`a\`\`\`\n${FENCE}`, [FENCE], 1],
  ['quoted, and unclosed', `${prefixed('> ', FENCE)}\n\n${OPEN}\ntext`, [], 2],
])('the modules of a page are found and counted: %s', (_name, page, fences, opens) => {
  const found = findModuleFences(page)
  expect(found.map(({ raw }) => raw)).toEqual(fences)
  expect(found.map(({ start, end }) => page.slice(start, end))).toEqual(fences)
  expect(countModuleFenceOpens(page)).toBe(opens)
})
