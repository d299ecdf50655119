/*
 * Builds small pages from drawn lines, separates each with separateMargin and checks both parts.
 * The pages come in pairs of opposites: numbers and notes that belong to the margin, and cells or
 * spaced words that look alike but must stay in the text.
 */
import { expect, test } from 'vitest'
import { type PlacedText, separateMargin } from './pageMargin.ts'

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
100-440 16 the wall beside the lamp.`

/**
 * The gap of 11 after "does." is wider than 0.6 × 16 = 9.6, so the last line falls into two runs.
 * "does." still stays in the text, since its middle at 206 lies within the other full lines.
 */
const NOTES = `
188-727 16 We have designed this license in order to use it for | 741-829 13 See the chap-
741-800 13 ter on lakes
188-727 16 free software, because free software needs free
188-727 16 documentation: a free program should come with
188-727 16 manuals providing the same freedoms that
188-224 16 does. | 235-727 16 But this license is not limited to manuals`

/** Every fifth line has a number, and the last word of a note looks like the mark of a list. */
const NUMBERED_WITH_NOTES = `
134-638 16 The ferryman kept a ledger | 652-843 13 The crossing was aban-
652-673 13 don.
134-638 16 in which he entered every
134-638 16 passenger. Nobody knew why the
134-638 16 numbers had been written
134-638 16 backwards, until a teacher | 114-120 9 5
134-638 16 held the pages against the
134-638 16 looking-glass of her neighbour
134-638 16 and copied them. The ledger
134-638 16 mentions salt only twice and
134-638 16 otherwise glass | 109-119 9 10
134-638 16 from the workshop of a maker
134-638 16 of lenses, who complained
134-638 16 about the price of charcoal
134-638 16 and an assistant who had
134-638 16 broken a lens. | 109-119 9 15`

/**
 * The two pieces of the note overlap by 4, less than 0.6 × 11 = 6.6, and so form one run. Chinese
 * has no small letters to show prose; the note is known by its size, 11 against a limit of 0.9 ×
 * 16 = 14.4.
 */
const CHINESE_NOTES = `
165-616 16 船夫留有一本账簿，每位乘客都登记在内，并注明天气 | 632-767 11 渡口在大水之后废弃， | 763-831 11 见县志。
134-616 16 与水位。账簿被发现时，谁也不明白数字为什么倒着写，直到
134-616 16 先生把它举到镜子前面，才发现其中反复提到的是玻璃
134-307 16 和一块无可替代的透镜。`

/**
 * The numbers are as large as the text and no row begins with a small letter, so nothing here may
 * count as margin, although the numbers grow with the lines.
 */
const TABLE = `
66-73 15 1 | 95-420 15 A finding about lakes and their colours
66-73 15 2 | 95-420 15 Another one, which is about their depth
66-73 15 3 | 95-420 15 The last one, with a remark on the ice`

/** The text in the cells takes several lines, as that beside a note does. */
const CHINESE_TABLE = `
66-98 16 灯塔 | 134-616 16 在海岸上发光的建筑物，船只据此辨认方位，
134-616 16 每座灯塔的节律都不相同，并且登记在册。雾天中
134-616 16 轮廓先于灯光消失，因此须借助节律来识别。
134-616 16 节律由明暗的长短组成，一个周期约十二秒。`

/** A column of two lines beside a full one. */
const SHORT_COLUMN = `
51-452 15 Moss, B. (2006). You may add your own copyright
51-452 15 statement to your modifications and may provide
51-452 15 additional terms for use, reproduction, or for
466-867 15 Scheffer, M. (2011). We protect your rights with a
481-508 15 two | 530-560 15 step | 582-867 15 method: we copyright the library`

// Each row holds a title, the page, one line that the text must contain, and all the notes in
// their order.
test.each([
  ['numbers that count the lines are no part of them', NUMBERED, 'that you have. In 1996,', []],
  ['numbers beside the lines are no part of them', RULER, 'gulls and wrote the number upon', []],
  [
    'notes stand apart',
    NOTES,
    'We have designed this license in order to use it for',
    ['See the chap-', 'ter on lakes'],
  ],
  [
    'numbers of every fifth line are no part of them, and a note keeps its last word',
    NUMBERED_WITH_NOTES,
    'otherwise glass',
    ['The crossing was aban-', 'don.'],
  ],
  [
    'notes beside Chinese text stand apart',
    CHINESE_NOTES,
    '船夫留有一本账簿，每位乘客都登记在内，并注明天气',
    ['渡口在大水之后废弃， 见县志。'],
  ],
  ['the numbers of a table are its text', TABLE, '2 Another one, which is about their depth', []],
  [
    'the first column of a Chinese table is its text',
    CHINESE_TABLE,
    '灯塔 在海岸上发光的建筑物，船只据此辨认方位，',
    [],
  ],
  ['words between wide gaps are no notes', SHORT_COLUMN, 'two step method: we copyright the library', []],
])('%s', (_, page, line, notes) => {
  // Without the trim, the line break that opens each page would add an empty first line. The tops
  // grow by 20, in the order of the file.
  const lines = page
    .trim()
    .split('\n')
    .map((pieces, index) => pieces.split(' | ').map((piece) => placed(piece, 20 * index)))
  const written = (lines: PlacedText[][]) => lines.map((pieces) => pieces.map(({ text }) => text).join(' '))
  const parts = separateMargin(lines)
  // The whole line has to match: a number left behind would make it "that you have. In 1996, 4"
  // and fail.
  expect(written(parts.text)).toContain(line)
  expect(written(parts.notes)).toEqual(notes)
})

function placed(piece: string, top: number): PlacedText {
  // "169-174 9 2" becomes left 169, right 174, size 9 and the text "2". A piece that does not fit
  // the pattern gets NaN for its numbers instead of an error.
  const [, left, right, size, text = ''] = /^(\d+)-(\d+) (\d+) (.*)$/.exec(piece) ?? []
  return { text, left: Number(left), right: Number(right), top, size: Number(size) }
}
