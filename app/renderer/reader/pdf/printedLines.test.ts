/*
 * Checks when joinPieces puts a blank between two pieces: letters of size 10 need a gap above 10,
 * and neither piece may bring a blank of its own.
 */
import { expect, test } from 'vitest'
import { joinPieces } from './printedLines.ts'

type Place = readonly [text: string, left: number, right: number]

// In the first row the second piece stands to the left, so the gap is 100 - 50.
test.each<[string, Place, Place, string]>([
  ['a year and the number of its line, which follows it in the file', ['2016', 100, 150], ['53', 40, 50], '2016 53'],
  ['two cells of a table', ['1990', 100, 130], ['12', 160, 170], '1990 12'],
  ['the parts of a word', ['Quill', 100, 130], ['mere', 131, 160], 'Quillmere'],
  ['two words that have a blank', ['two ', 100, 130], ['words', 150, 180], 'two words'],
])('a quote holds %s as they are printed', (_name, first, second, expected) => {
  const pieces = [first, second].map(([text, left, right]) => ({ text, left, right, top: 0, size: 10 }))
  expect(joinPieces(pieces, 10)).toBe(expected)
})
