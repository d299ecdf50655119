/*
 * Checks how a change is told to the reader, in the text and on its card. For the text, `marked`
 * writes a token diff as one string, with [-…] for what went and [+…] for what came, so that the
 * expected results read as sentences. The limit on length is checked by the kinds of segments
 * alone. The cards take another path, from two whole pages through `reviewChangesBetween` to
 * `gistOfChange`, and need a book in the store for the title in a citation.
 */
import { expect, test } from 'vitest'
import type { Book } from '../../library/book.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { reviewChangesBetween } from '../../wiki/review/reviewModel.ts'
import { wordTokens } from '../../wiki/review/wordTokens.ts'
import { gistOfChange } from './changeGist.ts'
import { tokenDiff } from './wordDiff.ts'

function marked(before: string, after: string): string {
  const [a, b] = [wordTokens(before), wordTokens(after)]
  const parts = tokenDiff(a, b).map((segment) => {
    if (segment.kind === 'delete') return `[-${a.slice(...segment.a).join('')}]`
    const text = b.slice(...segment.b).join('')
    return segment.kind === 'insert' ? `[+${text}]` : text
  })
  return parts.join('')
}

// In "ab cd ef" the kept "cd" has two letters, few enough to be joined with the changes around it.
// "same one" fails on the share of equal text: "same " is 5 of 24 characters, about 0.21, below
// 0.4, so all of it counts as replaced.
test.each([
  ['hello world', 'hello there world', 'hello [+there ]world'],
  ['The cat sat on the mat', 'The dog sat on the mat', 'The [-cat][+dog] sat on the mat'],
  ['我们今天去公园', '我们明天去公园', '我们[-今][+明]天去公园'],
  ['Über die Brücke 😀', 'Über die Brücken 😁', 'Über die [-Brücke 😀][+Brücken 😁]'],
  ['ab cd ef', 'xy cd zw', '[-ab cd ef][+xy cd zw]'],
  ['这一句话的甲和乙都留下来', '这一句话的丙和丁都留下来', '这一句话的[-甲和乙][+丙和丁]都留下来'],
  ['same one', 'same but much longer now', '[-same one][+same but much longer now]'],
  ['', 'new', '[+new]'],
  ['old', '', '[-old]'],
  ['', '', ''],
])('changed words are found between "%s" and "%s"', (before, after, expected) => {
  expect(marked(before, after)).toBe(expected)
})

// 2000 × 2000 is exactly the limit of 4,000,000 and is still compared; 2001 × 2000 is above it,
// and even equal characters then come out as replaced.
test('blocks too long to compare are replaced whole', () => {
  const kinds = (length: number) => tokenDiff(Array(length).fill('字'), Array(2000).fill('字')).map(({ kind }) => kind)
  expect([kinds(2000), kinds(2001)]).toEqual([['equal'], ['delete', 'insert']])
})

test.each([
  ['a word replaced', 'The cat sat on the mat', 'The dog sat on the rug', { removed: 'cat', added: 'dog' }],
  ['a link added', 'See the page now', 'See the page [[A|lake]] now', { added: 'lake' }],
  ['only formatting', 'The cat sat', 'The **cat** sat', null],
  ['a long new block', 'a', `a\n\n- one  two\n- ${'长'.repeat(30)}`, { added: `one two ${'长'.repeat(20)}…` }],
  ['a removed heading', 'a\n\n## Old', 'a', { removed: 'Old' }],
  ['a new formula', 'a', 'a\n\n$$\nx^2\n$$', { added: '$$ x^2 $$' }],
  ['a changed formula', 'So $x$ holds here', 'So $y$ holds here', { removed: 'x', added: 'y' }],
  ['a removed citation', 'So it is [[book:b1?pos=page%3A3]]', 'So it is', { removed: '[Walden]' }],
])('the card says in a few words what changed: %s', (_name, before, after, gist) => {
  useBookStore.setState({ books: [{ id: 'b1', title: 'Walden' } as Book] })
  // The list around `gist` also demands that each pair of pages yields exactly one change.
  // `toEqual` passes over keys that are undefined, so a case may name just `added` or `removed`.
  expect(reviewChangesBetween(before, after).map(gistOfChange)).toEqual([gist])
})
