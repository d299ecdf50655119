/*
 * Checks that putting a passage into a page changes the quoted text and leaves the neighbouring
 * lines alone. The replacement cases run against one shared page that mixes a table, a paragraph
 * and a nested list, once with LF and once with CRLF line ends. The appending cases look at the
 * separator: a single line break continues a table, and a blank line starts a new block.
 */
import { expect, test } from 'vitest'
import { appendPassageTo, replaceSpan } from './passages.ts'

const TABLE = '| a | b |\n| - | - |\n| 1 | 2 |\n| 3 | 4 |'
/**
 * The fixture carries its edge cases in its text: blanks after the last table row, an indented
 * item, and a last line without a line end.
 */
const PAGE = `Before.\n\n${TABLE}\n| 5 | 6 |  \n\nAfter the table, foo bar.\n\n- one\n  - two\n- three`

/**
 * Builds the span as `replaceSpan` expects it, without the outer white space, but passes `quoted`
 * on untrimmed.
 */
function replace(text: string, quoted: string, written: string): string {
  const start = text.indexOf(quoted.trim())
  return replaceSpan(text, { start, end: start + quoted.trim().length }, quoted, written)
}

// The columns are the name, the quoted and the written text, then the change expected in PAGE.
// Replacing "| 1 | 2 |" by nothing must also take its line end, since an empty line would split
// the table.
test.each<[string, string, string, string, string]>([
  ['a row', '| 1 | 2 |\n', '| 1 | 9 |\n', '| 1 | 2 |', '| 1 | 9 |'],
  ['a row without its line end', '| 1 | 2 |', '| 1 | 9 |\n', '| 1 | 2 |', '| 1 | 9 |'],
  ['a row with only its old line end', '| 1 | 2 |\n', '| 1 | 9 |', '| 1 | 2 |', '| 1 | 9 |'],
  ['a row by two', '\n| 1 | 2 |\n', '\n| 1 | 2 |\n| x | y |\n', '| 1 | 2 |', '| 1 | 2 |\n| x | y |'],
  ['the first row by nothing', '| 1 | 2 |', '', '| 1 | 2 |\n', ''],
  ['two rows by nothing', '| 1 | 2 |\n| 3 | 4 |\n', '\n', '| 1 | 2 |\n| 3 | 4 |\n', ''],
  ['the last row by nothing, with the blanks after it', '| 5 | 6 |', '', '| 5 | 6 |  \n', ''],
  ['a nested item', '  - two', '  - zwei', '- two', '- zwei'],
  ['the indentation of an item', '  - two\n', '- two\n', '  - two', '- two'],
  ['a nested item by nothing', '- two', '', '  - two\n', ''],
  ['the last line by nothing', '- three', '', '- three', ''],
  ['a word, with the blanks that were quoted', ' foo ', ' baz ', 'foo', 'baz'],
  ['a word, though the blanks that were quoted are not written', ' foo ', 'baz', 'foo', 'baz'],
  ['a word by a comma, with the blank before it', ' bar', ',', ' bar', ','],
  ['a word by nothing, in a longer line', 'Before', '', 'Before', ''],
  ['a word by nothing, with the blank after it', 'foo ', '', 'foo ', ''],
  ['a word by nothing, with both blanks', ' foo ', '', 'foo ', ''],
  ['the last word by nothing, with the blank before it', ' bar.', '', ' bar.', ''],
  ['one paragraph by two', 'After the table,', 'After the table,\n\n', 'table,', 'table,\n\n'],
])('no other line changes when the model replaces %s', (_name, quoted, written, before, after) => {
  // The replacement is a function so that a "$" in it would stay literal.
  const expected = PAGE.replace(before, () => after)
  const crlf = (text: string) => text.replaceAll('\n', '\r\n')
  expect(replace(PAGE, quoted, written)).toBe(expected)
  expect(replace(crlf(PAGE), crlf(quoted), crlf(written))).toBe(crlf(expected))
})

// "More | or less." has a bar but does not start with one, so it is no row. The passage with "|
// :-: |" brings its own head and starts a new table.
test.each([
  ['a row', TABLE, '| 5 | 6 |', '\n'],
  ['rows and a paragraph', `Text.\n\n${TABLE}\n\n`, '| 5 | 6 |\n| 7 | 8 |\n\nMore.', '\n'],
  ['a paragraph after a table', TABLE, 'More | or less.', '\n\n'],
  ['a table after a table', TABLE, '| x |\n| :-: |\n| 1 |', '\n\n'],
  ['a paragraph after a list', '- one', 'More.', '\n\n'],
])('a passage joins the last block only if it continues a table: %s', (_name, body, passage, between) => {
  expect(appendPassageTo(body, passage)).toBe(`${body.trimEnd()}${between}${passage}\n`)
})
