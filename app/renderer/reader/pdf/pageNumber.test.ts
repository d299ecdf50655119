/*
 * Parses a small page drawn as text and checks that only the lone 7 goes: it lies 780 below the
 * nearest line, far more than twice the letters' height of 16.
 */
import { expect, test } from 'vitest'
import { withoutPageNumber } from './pageNumber.ts'

/** The lines of a page in the order of the file, each piece as "left-right top size text". */
const PAGE = `
60-300 20 16 The Harbour
60-67 900 16 7
60-84 80 11 1991 | 100-440 80 16 seventeen gulls, and ice until the second week of April
60-84 100 11 1992 | 100-440 100 16 nine gulls, and no ice in front of the harbour at all
60-84 120 11 1993 | 100-440 120 16 forty gulls, which was written upon the wall in chalk`

test('a quote leaves out the page number, wherever the file holds it, and keeps the years of a table', () => {
  const lines = PAGE.trim()
    .split('\n')
    .map((line) =>
      line.split(' | ').map((piece) => {
        const [, left, right, top, size, text = ''] = /^(\d+)-(\d+) (\d+) (\d+) (.*)$/.exec(piece) ?? []
        return { text, left: Number(left), right: Number(right), top: Number(top), size: Number(size) }
      }),
    )
  // The number's line stays as an empty array, so the lines after it keep their indexes.
  expect(withoutPageNumber(lines)).toEqual(lines.with(1, []))
})
