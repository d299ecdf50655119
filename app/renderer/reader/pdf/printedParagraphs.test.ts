/*
 * Checks how printed lines become paragraphs, with pages drawn as plain text instead of a real
 * document. linesOf turns a drawing into the records that printedParagraphs takes, with each line
 * selected in full; the test of a partial selection then replaces that field. Some tests compare
 * the text of the paragraphs, others only their number. The joining of two lines is also tested by
 * itself, through joinLines.
 */
import { expect, test } from 'vitest'
import { joinLines, type PrintedLine, printedParagraphs } from './printedParagraphs.ts'

/**
 * Each line of a page as "left-right top size text", as a browser and a typesetter have printed them. The width of the
 * first word may follow the size after a slash.
 */
const COLUMNS = `
86-780 101 30 How shallow lakes change their colour in
86-524 137 30 the course of one summer
86-278 214 24 1 Introduction
86-430 264 16 In early summer a shallow lake may still
86-429 286 16 be clear enough, while a few weeks later
86-429 308 16 it is green.
108-429 330 16 Phosphorus is usually the limiting
86-430 352 16 element. International comparisons
86-421 374 16 demonstrate the consequences of delay.
108-204 396 16 A short one.
108-429 418 16 Afterwards, plants disappear because in-
86-429 440 16 sufficient light reaches them, and the
463-807 245 16 sediment is stirred up. What helps is
463-680 267 16 the following:
508-807 304 16 reducing the external loading of
508-729 326 16 phosphorus, which takes years;
508-623 348 16 removing fish;
508-807 370 16 planting reeds along the shores where
508-744 392 16 the waves are weak.
488-708 430 16 1. First measure the inflow.
488-807 452 16 2. Then estimate how much of the
508-754 474 16 incoming load settles.
488-569 496 16 3. Decide.
97-137,233-280,350-380 819 16 Como 154 m 146
97-174,233-270,350-380 849 16 Müggelsee 4.9 m 7.4
97-134,233-270,350-380 879 16 Taihu 1.9 m 238`

/**
 * The three lines of the list at the end all begin at 122, so their left edges do not tell that
 * the second continues the first and the third is a new item. The first reaches the right edge at
 * 552, the second ends at 336.
 */
const CHINESE = `
77-250 99 25 湖⽔为什么变绿
110-552 158 17 初夏的浅水湖往往清澈见底，几周之后，同一片湖水却变成
77-552 186 17 了豌豆汤的颜色。湖沼学家称之为“稳态转换”。这种转变（见
77-484 214 17 Scheffer 等人的论文）并不是逐渐积累的结果。
110-208 242 17 很短的一段。
122-552 280 17 减少来自农业的磷输入，这需要很多年的时间才能见到效
122-336 308 17 果，而且需要各方面的配合；
122-204 336 17 移除鱼类。`

/**
 * Width alone would mislead here: the first line ends at 460, and "And" with about 25 more would
 * pass the widest line's 473, as in a full line of prose.
 */
const POEM = `
86-460 156 17 The water holds its breath beneath the snow
86-406 179 17 And every reed has put its whisper by,
86-463 202 17 The paths we walked in summer do not show
86-442 225 17 But keep beneath the white a warmer dye.
86-421 248 17 A single crow goes over, black and slow,
86-406 271 17 Its shadow like a stitch across the sky,
86-473 294 17 And where the stream comes in, the ice below
86-400 317 17 Is thin enough to let the current sigh.`

/** A page on which the first word of the second line is wider than its share of the letters. */
const RAGGED = `
62-651 120 13 In early summer a shallow lake may still be clear enough to see the bottom, while a few
62-623 138 13/42 weeks later the same water is green. Ecologists call this a regime shift, and it rarely
62-174 157 13/72 announces itself.
62-644 189 13 Phosphorus is usually the limiting element. International comparisons demonstrate the
62-688 208 13 extraordinarily disproportionate consequences of the delay, which the ministry has denied.`

/**
 * All five lines begin with a capital, as in a poem. The paragraph ends after the second line,
 * which stops at 670: the next word, 53 wide, would still have fitted before 731. The first line
 * is full, since 720 + 41 is more than that.
 */
const GERMAN = `
103-720 183 14/15 Im Frühsommer ist ein flacher See oft noch klar bis auf den Grund, doch wenige Wochen später ist dasselbe
103-670 203 14/41 Wasser grün. Die Gewässerökologie nennt das einen Regimewechsel, und er kündigt sich selten an.
103-731 224 14/53 Phosphor ist meist das begrenzende Element. Die Wasserrahmenrichtlinie verpflichtet die Mitgliedstaaten zur
103-712 243 14/45 Nährstoffbilanzierung; Gewässerunterhaltungsverbände und Landwirtschaftskammern streiten seither über
103-198 264 14/95 Zuständigkeiten.`

/** A page in a Chinese font, which counts as monospaced, also for the Latin words in it. */
const MIXED = `
62-616 135 16 根据 Scheffer 等人 2001 年在 Nature 上发表的论文，浅水湖有两种稳定状态
62-616 158 16 （alternative stable states）。这种转变通常由 phosphorus loading 引起，
62-616 181 16m 并且伴随着 macrophytes 的消失，恢复往往需要 biomanipulation 才能实
62-94 204 16m 现。`

/** A table in letters as large as those of a heading. */
const LARGE_TABLE = `
62-672 62 13 In early summer a shallow lake may still be clear enough to see the bottom, while a few weeks later the
62-450 81 13 same water is green.
65-97,140-180 184 16 Lake Depth
65-105,140-181 208 16 Como 154 m
65-135,140-177 231 16 Taihu 1.9 m`

/**
 * The cells of the head begin at 130 and 283, those of the rows below at 65 and 228, so the left
 * edges do not show that they belong to one table.
 */
const CENTRED_HEAD = `
62-148 80 14 很短的一段。
130-158,283-311 118 14 湖泊 深度
65-93,228-265 142 14 太湖 1.9 米
65-108,228-265 166 14 鄱阳湖 8.4 米`

/** A list of references in a narrow column. The first line of one entry ends with a full stop. */
const REFERENCES = `
465-808 235 15 Lauridsen, A. (2001). When we speak of free soft-
480-808 253 15 ware we are referring to. Journal of Environmental
480-808 271 15 Management and Limnology, 35(2), 355-
480-502 289 15 512.
465-808 310 15 Zhang, H., Blindow, H., Jackson, B., Li, K. (1982).
480-772 328 15 Each contributor grants a patent. Limnology, 40(2).
465-808 349 15 Klein, C., Hosper, G., Zhang, F., Søndergaard, G.
480-808 367 15 (1990). If the program specifies that a proxy can.
480-613 385 15 Limnology, 16(6).`

function linesOf(page: string): PrintedLine[] {
  return page
    .trim()
    .split('\n')
    .map((line) => {
      // In "14/42" the letters are 14 high and the first word is 42 wide; in "16m" the line is
      // monospaced. Both marks may be absent.
      const [, places = '', top, size, word, monospaced, text = ''] =
        /^(\S+) (\d+) (\d+)(?:\/(\d+))?(m?) (.*)$/.exec(line) ?? []
      // Prose has one cell, a table row several: "97-137,233-280,350-380" gives three.
      const cells = places.split(',').map((cell) => {
        const [left = 0, right = 0] = cell.split('-').map(Number)
        return { left, right }
      })
      // Reaches from the first cell to the last, with the gaps between them: 380 - 97 = 283 for
      // that row.
      const width = (cells.at(-1)?.right ?? 0) - (cells[0]?.left ?? 0)
      // Where a drawing gives no width for the first word, it is the word's share of the letters:
      // "A short one." is 96 wide with 12 characters, so "A" gets 8. A line without a blank counts
      // as one word, since the pattern also matches at the end.
      return {
        page: 1,
        cells,
        top: Number(top),
        size: Number(size),
        isMonospaced: monospaced === 'm',
        text,
        firstWordWidth: word ? Number(word) : (width * text.search(/\s|$/)) / text.length,
        selected: text,
      }
    })
}

// The second column begins higher up, at 245 after 440, and still continues the sentence. The
// hyphen of "in-sufficient" stays because no function is passed that knows words.
test('the lines of a paragraph are joined, also across columns; headings, list items and table rows stay apart', () => {
  expect(printedParagraphs(linesOf(COLUMNS))).toEqual([
    'How shallow lakes change their colour in the course of one summer',
    '1 Introduction',
    'In early summer a shallow lake may still be clear enough, while a few weeks later it is green.',
    'Phosphorus is usually the limiting element. International comparisons demonstrate the consequences of delay.',
    'A short one.',
    'Afterwards, plants disappear because in-sufficient light reaches them, and the sediment is stirred up. What helps is the following:',
    'reducing the external loading of phosphorus, which takes years;',
    'removing fish;',
    'planting reeds along the shores where the waves are weak.',
    '1. First measure the inflow.',
    '2. Then estimate how much of the incoming load settles.',
    '3. Decide.',
    'Como 154 m 146',
    'Müggelsee 4.9 m 7.4',
    'Taihu 1.9 m 238',
  ])
  // The first character after 湖 in the drawn heading is a radical sign that only looks like 水; the
  // result must hold the ordinary character. A blank has to appear before "Scheffer", where
  // Chinese meets Latin letters at the end of a line.
  expect(printedParagraphs(linesOf(CHINESE))).toEqual([
    '湖水为什么变绿',
    '初夏的浅水湖往往清澈见底，几周之后，同一片湖水却变成了豌豆汤的颜色。湖沼学家称之为“稳态转换”。这种转变（见 Scheffer 等人的论文）并不是逐渐积累的结果。',
    '很短的一段。',
    '减少来自农业的磷输入，这需要很多年的时间才能见到效果，而且需要各方面的配合；',
    '移除鱼类。',
  ])
})

// In RAGGED the second line ends at 623. By its share of the letters "announces" would be 59 wide
// and fit before the widest edge, 688; its true width of 72 does not fit, so the paragraph goes
// on.
test.each([
  ['a ragged line before a wide word is full', RAGGED, 2],
  ['German nouns at the heads of lines make no poem', GERMAN, 2],
  ['Chinese with Latin words is no code', MIXED, 1],
  ['the rows of a table in large letters are no heading', LARGE_TABLE, 4],
  ['the centred head of a table stays apart from its first row', CENTRED_HEAD, 4],
])('%s', (_, page, count) => {
  expect(printedParagraphs(linesOf(page))).toHaveLength(count)
})

// Here the first line of an entry stands at 465 and the further ones at 480, the reverse of an
// indented paragraph. Neither the full stop after "(1982)" nor the one after "can" may end an
// entry.
test('entries whose further lines are indented stay whole, and lose a hyphen that only divides a word', () => {
  // Only "software" counts as a word, so "soft-" loses its hyphen while the page range "355-512"
  // keeps it.
  expect(printedParagraphs(linesOf(REFERENCES), (word) => word === 'software')).toEqual([
    'Lauridsen, A. (2001). When we speak of free software we are referring to. Journal of Environmental Management and Limnology, 35(2), 355-512.',
    'Zhang, H., Blindow, H., Jackson, B., Li, K. (1982). Each contributor grants a patent. Limnology, 40(2).',
    'Klein, C., Hosper, G., Zhang, F., Søndergaard, G. (1990). If the program specifies that a proxy can. Limnology, 16(6).',
  ])
})

test('each line of a poem stays a line', () => {
  expect(printedParagraphs(linesOf(POEM))).toHaveLength(8)
})

test('a selection that begins and ends within lines has the paragraphs of the whole lines', () => {
  // The places match the lines of COLUMNS: four lines come before the selection, and those after
  // the seventh entry become empty too.
  const selected = ['', '', '', '', 'a few weeks later', 'it is green.', 'Phosphorus']
  // Only the selected part changes. The text and the cells stay whole, so the paragraphs can still
  // be divided as on the full page.
  const lines = linesOf(COLUMNS).map((line, index) => ({ ...line, selected: selected[index] ?? '' }))
  expect(printedParagraphs(lines)).toEqual(['a few weeks later it is green.', 'Phosphorus'])
})

// A hyphen right after a letter joins without a blank, but one after a blank is a dash and keeps
// its distance. Chinese and Latin text share the curly quotes, so the letters inside them have to
// decide. Korean gets a blank between words, unlike Chinese.
test.each([
  ['one', 'two', 'one two'],
  ['well-', 'known', 'well-known'],
  ['a pause -', 'and on', 'a pause - and on'],
  ['湖水', '变绿。', '湖水变绿。'],
  ['湖水，', '变绿', '湖水，变绿'],
  ['他说：“湖水”', '“变绿”', '他说：“湖水”“变绿”'],
  ['见', 'Scheffer', '见 Scheffer'],
  ['“lake”', '“pond”', '“lake” “pond”'],
  ['호수가', '푸르다', '호수가 푸르다'],
])('%j and %j are joined to %j', (above, below, joined) => {
  expect(joinLines(above, below)).toBe(joined)
})
