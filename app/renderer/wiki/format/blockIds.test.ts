/*
 * Checks that a block id leads to the same block's number and text, in markdown pages and in
 * native documents, and that new ids are usable. Both lookups run on each text, so they must also
 * agree on when there is no such block.
 */
import { isBlockId } from '@quillmere/core/wiki/wikiLinks.ts'
import { expect, test } from 'vitest'
import { blockNumberOf, blockTextOf, newBlockId } from './blockIds.ts'

test('new ids are valid and differ', () => {
  const ids = Array.from({ length: 20 }, newBlockId)
  expect(new Set(ids.filter((id) => isBlockId(id) && id.length === 6)).size).toBe(20)
})

// Numbers count runs of non-blank lines after the header, so "Three\nlines" is run 3 however many
// blank lines precede it. A heading shares its run with the line under it, yet its words stay out
// of that paragraph's text.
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
  // The list is the second top-level node, hence 2. The hard break becomes a line feed, and the
  // link's empty `raw` gives way to its target.
  expect([blockNumberOf(text, 'inlist'), blockTextOf(text, 'inlist')]).toEqual([2, 'Item\n[[Ice]]'])
  expect([blockNumberOf(text, 'quoted'), blockTextOf(text, 'quoted')]).toEqual([null, null])
})
