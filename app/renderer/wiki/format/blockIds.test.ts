import { isBlockId } from '@quillmere/core/wiki/wikiLinks.ts'
import { expect, test } from 'vitest'
import { assignBlockId, blockNumberOf, blockTextOf, listParagraphs, newBlockId } from './blockIds.ts'

test('new ids are valid and differ', () => {
  const ids = Array.from({ length: 20 }, newBlockId)
  expect(new Set(ids.filter((id) => isBlockId(id) && id.length === 6)).size).toBe(20)
})

test.each<[string, number | null, string | null]>([
  ['One\n\n\nTwo\n\nThree\nlines ^k3x9aa  \n', 3, 'Three\nlines'],
  ['---\ntopic: a ^k3x9aa\n---\nRight under the header ^k3x9aa', 1, 'Right under the header'],
  ['One\r\n\r\n## Method ^k3x9aa\r\n', 2, 'Method'],
  ['## Method\nUnder it ^k3x9aa', 1, 'Under it'],
  ['One\r\n\r\n- first\r\n- point ^k3x9aa\r\n', 2, 'point'],
  ['1. outer\n   - [ ] a *task* ^k3x9aa', 1, 'a *task*'],
  ['- [x] loose ^k3x9aa\n\n- [ ] tasks', 1, 'loose'],
  ['> quoted ^k3x9aa', null, null],
  ['    indented code ^k3x9aa', null, null],
  ['```\ncode ^k3x9aa\n```\n\nProse ^k3x9aa', 2, 'Prose'],
  ['Glued^k3x9aa', null, null],
])('the block of %j has the number %s and the text %j', (text, number, blockText) => {
  expect([blockNumberOf(text, 'k3x9aa'), blockTextOf(text, 'k3x9aa')]).toEqual([number, blockText])
})

const RUNS = [
  '## Method ^abcd',
  '| a |\n|---|',
  '````js\nfirst',
  'inside the code\n```',
  'still inside\n````',
  'Two\nlines',
  ':::note\nA remark\n:::',
  '<div>html</div>',
  '***',
  '- item',
  'Prose, then code\n~~~\ncode\n~~~',
  '$$\nx = 1',
  'y = 2\n$$',
  'Prose, then a container\n:::card\ntext\n:::',
  '```inline``` code begins it',
]

test('only prose is listed, and can be given an id; every run counts', () => {
  const text = RUNS.join('\n\n')
  expect(listParagraphs(text)).toEqual([
    { index: 1, text: 'Method', blockId: 'abcd' },
    { index: 6, text: 'Two\nlines', blockId: null },
    { index: 15, text: '```inline``` code begins it', blockId: null },
  ])
  const numbers = Array.from({ length: RUNS.length + 2 }, (_, number) => number)
  expect(numbers.filter((number) => assignBlockId(text, number, 'k3x9aa') !== text)).toEqual([6, 15])
})

test('giving an id changes one line end, and keeps the byte-order mark and the carriage returns', () => {
  const text = '\uFEFF---\r\nx: 1\r\n---\r\n\r\nOne\r\n\r\nTwo\r\nlines \t\r\n\r\nThree'
  expect(assignBlockId(text, 2, 'k3x9aa')).toBe(text.replace('lines \t', 'lines ^k3x9aa'))
})

test('a native document counts its top-level nodes', () => {
  const paragraph = (text: string, blockId: string | null) => ({
    type: 'paragraph',
    attrs: { blockId },
    content: [{ type: 'text', text }, { type: 'hardBreak' }, { type: 'wikiLink', attrs: { raw: '', target: 'Ice' } }],
  })
  const content = [
    { type: 'paragraph' },
    { type: 'bulletList', content: [{ type: 'listItem', content: [paragraph('Item', 'inlist')] }] },
    { type: 'blockquote', content: [paragraph('Quote', 'quoted')] },
    paragraph('Last', null),
  ]
  const text = JSON.stringify({ format: 'quillmere-topic', version: 1, head: '', doc: { type: 'doc', content } })
  expect([blockNumberOf(text, 'inlist'), blockTextOf(text, 'inlist')]).toEqual([2, 'Item\n[[Ice]]'])
  expect([blockNumberOf(text, 'quoted'), blockTextOf(text, 'quoted')]).toEqual([null, null])
  expect(assignBlockId(text, 2, 'k3x9aa')).toBe(text)

  const assigned = assignBlockId(text, 4, 'k3x9aa')
  expect(listParagraphs(assigned)).toEqual([{ index: 4, text: 'Last\n[[Ice]]', blockId: 'k3x9aa' }])
  expect(assignBlockId(assigned, 4, 'second')).toBe(assigned)
})
