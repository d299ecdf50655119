/*
 * Checks that marks are counted by paragraph, not over the whole text.
 */
import { expect, test } from 'vitest'
import { hasTooManyMarks } from './tooManyMarks.ts'

// The glossary is one block with four runs of marks a line, 8000 in all. The long page has 40,000,
// but two a paragraph.
test.each([
  ['unpaired marks without end', '*a '.repeat(20_000), true],
  ['a glossary', '- **Term**, see [a](b) and [[c]]\n'.repeat(2000), false],
  ['a long page', 'A **bold** word.\n\n'.repeat(20_000), false],
  ['deeply indented code', `\`\`\`\n${' '.repeat(200)}- a\n\`\`\``, false],
])('only a text far beyond real pages has too many marks: %s', (_name, markdown, expected) => {
  expect(hasTooManyMarks(markdown)).toBe(expected)
})
