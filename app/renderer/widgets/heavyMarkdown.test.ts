/*
 * Checks on both sides of the limits which blocks count as heavy, by nesting, by number of marks
 * or by length.
 */
import { expect, test } from 'vitest'
import { isHeavyMarkdown } from './heavyMarkdown.ts'

// The list of links stays just below a limit: 300 lines with three opening brackets each make 900,
// and only more than 1000 are too many.
test.each([
  ['thousands of nested quotes, which end in an error', `${'>'.repeat(5000)} a`, true],
  ['a list of lists in one line', `${'- '.repeat(5000)}a`, true],
  [
    'lists that are indented ever deeper',
    Array.from({ length: 90 }, (_, depth) => `${'  '.repeat(depth)}- a`).join('\n'),
    true,
  ],
  ['thousands of closing brackets', ']'.repeat(5000), true],
  ['a paragraph without end', 'a:b\n'.repeat(20_000), true],
  ['long rules, a table and code', `${'-'.repeat(200)}\n\n${'| - '.repeat(90)}|\n\n${' '.repeat(200)}a > b`, false],
  ['a list with hundreds of links', '- [a](b) and [[c]]\n'.repeat(300), false],
])('the read-only view leaves out only what would hold it up: %s', (_name, markdown, expected) => {
  expect(isHeavyMarkdown(markdown)).toBe(expected)
})
