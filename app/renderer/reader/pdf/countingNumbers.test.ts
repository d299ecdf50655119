import { expect, test } from 'vitest'
import { type PlacedText, withoutCountingNumbers } from './countingNumbers.ts'

/** The lines of a page as typesetters have printed them, each piece as "left-right size text". */
const NUMBERED = `
213-727 16 For example, if you distribute copies of such a program | 169-174 9 2
188-727 16 or for a fee, you must give the recipients all the rights | 169-174 9 3
188-727 16 that you have. In 1996, | 169-174 9 4
188-727 16 they received the source code, which | 169-174 9 5
188-384 16 must tell them their rights. | 169-174 9 6`

/** The numbers run down the page on their own, as in papers under review. */
const RULER = `
60-74 9 000
60-74 9 001
60-74 9 002
60-74 9 003
60-74 9 004
100-440 16 The keeper counted seventeen
100-440 16 gulls and wrote the number upon
100-108 16 3 | 124-260 16 The harbour
100-105 9 1 | 124-260 16 in 400 gulls`

/** A word processor prints the numbers as large as the text. */
const LARGE_NUMBERS = `
56-64 16 7 | 90-540 16 The ferryman kept a ledger in which he entered every passenger
56-64 16 8 | 90-540 16 and the weather of the day while nobody knew why the numbers
56-64 16 9 | 90-540 16 had been written backwards. In 1871, a teacher from Ely`

/** The file holds the number at the foot of the page before the text: as "top text". */
const FOOT = `
20 The Harbour
900 7
80 seventeen gulls, and wrote
100 the number upon the wall`

const TABLE = `
66-73 15 1 | 95-420 15 A finding about lakes and their colours
66-73 15 2 | 95-420 15 Another one, which is about their depth
66-73 15 3 | 95-420 15 The last one, with a remark on the ice`

/** Short lines at the left edge, and entries that hang below their marks. */
const EDGES = `
74-98 15 and fdopen.
74-110 15 [Bla93] | 130-520 15 Richard Black. Fast cyclic redundancy checks in software, and
130-300 15 how to test them, 1993.`

test.each([
  ['small numbers beside the lines', NUMBERED, /^\d$/],
  ['numbers beside the lines that stand on their own, but not that of a heading', RULER, /^\d{3}$/],
  ['numbers beside the lines that are as large as the text', LARGE_NUMBERS, /^\d$/],
  ['no number of a table, and no word at the edge', TABLE + EDGES, /^$/],
])('a quote leaves out %s', (_, page, leftOut) => {
  const lines = page
    .trim()
    .split('\n')
    .map((pieces, index) => pieces.split(' | ').map((piece) => placed(piece, 20 * index)))
  const expected = lines.map((pieces) => pieces.filter(({ text }) => !leftOut.test(text)))
  expect(withoutCountingNumbers(lines)).toEqual(expected)
})

test('a quote leaves out the page number, wherever the file holds it', () => {
  const lines = FOOT.trim()
    .split('\n')
    .map((line) => {
      const [top = '', text = ''] = line.split(/ (.*)/)
      return [{ text, left: 60, right: 300, top: Number(top), size: 16 }]
    })
  expect(
    withoutCountingNumbers(lines)
      .flat()
      .map(({ top }) => top),
  ).toEqual([20, 80, 100])
})

function placed(piece: string, top: number): PlacedText {
  const [, left, right, size, text = ''] = /^(\d+)-(\d+) (\d+) (.*)$/.exec(piece) ?? []
  return { text, left: Number(left), right: Number(right), top, size: Number(size) }
}
