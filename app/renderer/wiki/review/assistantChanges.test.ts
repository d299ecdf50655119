/*
 * Checks how mergeReviewBlocks builds the new snapshot out of three versions of a page: the stored
 * one, the one in the editor and the last snapshot. The table writes a page as a string with one
 * letter per block, while the later tests build nodes by hand for what letters cannot show.
 */
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { expect, test } from 'vitest'
import { mergeReviewBlocks } from './assistantChanges.ts'

const block = (text: string): EditorNode => ({ type: 'paragraph', content: [{ type: 'text', text }] })
const textOf = (node: EditorNode | undefined) => node?.content?.[0]?.text ?? ''

// The strings are base, ours, theirs and the result. In the first row B was added to AC and is
// still pending, while X is the user's, so ABXC without B gives AXC.
test.each([
  ['an insertion beside an added block', 'ABC', 'ABXC', 'AC', 'AXC'],
  ['a new block in the very place of a removed one', 'AB', 'AXB', 'AYB', 'AYXB'],
  ['neighbouring rewrites', 'ABCD', 'AXCD', 'ABYD', 'AXYD'],
  ['no edit', 'AbC', 'AbC', 'ABCD', 'ABCD'],
  ['nothing pending', 'ABC', 'AXCY', 'ABC', 'AXCY'],
  ['one of three rewrites undone', 'AbcdE', 'ABcdE', 'ABCDE', 'ABCDE'],
  ['typing in one of three rewrites', 'AbcdE', 'AbXdE', 'ABCDE', 'ABXDE'],
  ['one of three added blocks deleted', 'AxyzE', 'AxzE', 'AE', 'AE'],
  ['a new block between added ones', 'AxyE', 'AxNyE', 'AE', 'ANE'],
  ['one of three removed blocks put back', 'AE', 'ACE', 'ABCDE', 'ABCDE'],
  ['typing on both sides of a removed block', 'AE', 'XY', 'ABE', 'XBY'],
  ['a removed block put back beside typing', 'AE', 'XBY', 'ABCE', 'XBCY'],
  ['several undos among moved blocks', 'CBA', 'AB', 'AB', 'AB'],
  ['an undo among blocks that are alike', '--', 'A-', 'A-', 'A-'],
  ['the neighbours of a removed block deleted', 'ZAE', 'Z', 'ZABE', 'ZB'],
])("the snapshot takes in the user's edits: %s", (_name, base, ours, theirs, expected) => {
  const blocks = (letters: string) => [...letters].map(block)
  expect(mergeReviewBlocks(blocks(base), blocks(ours), blocks(theirs)).map(textOf).join('')).toBe(expected)
})

// Whole nodes are compared, as the empty line would vanish from a joined string.
test('an empty line in the very place of a removed block does not keep that from being restored', () => {
  const [kept, removed, line] = [block('A'), block('B'), { type: 'paragraph' }]
  expect(mergeReviewBlocks([kept], [kept, line], [kept, removed])).toEqual([kept, removed, line])
})

// If the new state counted as an edit, the quote would be taken as reviewed and join the snapshot.
test('a module deep inside an added block leaves that block pending when it sets its state', () => {
  const quoted = (state: object): EditorNode => ({
    type: 'blockquote',
    content: [{ type: 'wikiContainer', content: [block('B'), { type: 'interactiveModule', attrs: { state } }] }],
  })
  const kept = block('A')
  expect(mergeReviewBlocks([kept, quoted({})], [kept, quoted({ seen: true })], [kept])).toEqual([kept])
})

// A differs from its snapshot just by the id, so it is no change and comes from the page. The
// pending b gives way to B.
test('unchanged blocks keep the ids that they have now', () => {
  const cited = { ...block('A'), attrs: { blockId: 'abc123' } }
  const page = [cited, block('b')]
  expect(mergeReviewBlocks(page, page, [block('A'), block('B')])).toEqual([cited, block('B')])
})
