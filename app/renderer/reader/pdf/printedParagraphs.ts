// Joins the printed lines of a PDF into paragraphs. The file holds only pieces of text and their places, so a
// paragraph's end is recognised as the eye does it: by a short last line, indents, gaps and sizes.

import { withoutRadicals } from '@quillmere/core/cjk.ts'
import type { HasWord } from './documentWords.ts'

/** A line as it is printed. Its places are in pixels from the top left of the page. */
export interface PrintedLine {
  page: number
  /** The parts of the line, divided by gaps wider than a usual blank. */
  cells: ReadonlyArray<{ left: number; right: number }>
  top: number
  /** The height of the line's letters. */
  size: number
  isMonospaced: boolean
  text: string
  firstWordWidth: number
  /** The selected part of the text. */
  selected: string
}

interface Measured extends PrintedLine {
  left: number
  right: number
  /** All lines of the same column: each stands below the one before it. */
  column: readonly Measured[]
}

interface Page {
  bodySize: number
  isMonospaced: boolean
  /** The usual distance from line to line, in multiples of the letters' height. */
  pitch: number
}

// The distances below are in multiples of the letters' height.

/** The narrowest column in which the end of a line says something. */
const NARROWEST_COLUMN = 12
const INDENT = 0.6
/** The tolerance for the left edge: lines that begin closer to each other begin at the same place. */
const SAME_EDGE = 0.5
/** The tolerances for the ends of justified lines, and for the edges of a table's cells. */
const JUSTIFIED_EDGE = 0.15
const CELL_EDGE = 0.2
/** The least gap that only the lines of a table have. */
const VERY_WIDE_GAP = 2
/** The least distance from line to line between a page's header and its text. */
const HEADER_PITCH = 2.5
/** The distance from line to line below which two lines belong to one heading. */
const HEADING_PITCH = 1.6
/** The width of the blank that the next word would need before it. */
const BLANK = 0.3

// The numbers below are shares and ratios.

const SAME_SIZE = 0.05
/**
 * The most by which the letters of one text differ in size. Smaller ones belong to another text, such as a footnote.
 */
const LARGEST_SIZE_CHANGE = 0.1
const HEADING_SIZE = 1.15
/** The least distance between two paragraphs, compared with the usual one from line to line. */
const PARAGRAPH_PITCH = 1.17
/**
 * The shortest first line of a heading of several lines, compared with the next one. A shorter line is the whole title,
 * and the next one its author.
 */
const SHORTEST_HEADING_LINE = 0.6
const SHORTEST_VERSE = 0.5
const VERSES_WITH_CAPITAL = 0.8
/**
 * The share of a page's letters from which a size is that of text, and not of a heading, however small the references
 * below it are.
 */
const USUAL_SIZE = 0.2

/** The number of lines before and after an indent that tell what it means. */
const NEARBY_LINES = 8
/** A line that ends within a sentence tells as much about an indent as this many other lines. */
const WITHIN_SENTENCE_WEIGHT = 3
const BULLET = /^[•◦▪▫‣∙·●○■□➢✓*]/u
const ITEM_NUMBER =
  /^(?:[-–—]|[([]?(?:\d{1,3}|[a-z]|[ivx]{1,4})[.)\]]|[（(]?[一二三四五六七八九十\d]{1,3}[）)、])\s*\S/iu
const SENTENCE_END = /[.!?:;。！？：；]\p{P}?\s*$/u
const CAPITAL = /^\P{L}*\p{Lu}/u
const HYPHEN_AT_END = /\p{L}[-‐‑\u00AD]$/u
const WORD_BEFORE_HYPHEN = /\p{L}+(?=[-‐‑\u00AD]$)/u
const WORD_AT_START = /^\p{L}+/u
const NUMBERS_JOINED = /\d[-‐‑–]$/u
const CHINESE_OR_JAPANESE = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303F\uFF00-\uFF60‘’“”…—]/u
const HAN_OR_KANA = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u

/**
 * Returns the selected text in paragraphs. Pass all lines of the pages in reading order: the lines around a line tell
 * whether it is a full one. `hasWord` tells whether the document has a word.
 */
export function printedParagraphs(lines: readonly PrintedLine[], hasWord?: HasWord): string[] {
  const measured = measure(lines.filter(({ text }) => text.trim()))
  const pages = new Map([...Map.groupBy(measured, ({ page }) => page)].map(([page, its]) => [page, usualLayout(its)]))
  const paragraphs: string[] = []
  let paragraph: Measured[] = []
  for (const [index, line] of measured.entries()) {
    const text = withoutRadicals(line.selected).trim()
    const page = pages.get(line.page) as Page
    const continues = paragraph.length > 0 && isContinued(paragraph, line, measured[index + 1], page)
    paragraph = continues ? [...paragraph, line] : [line]
    if (!text) continue
    const above = continues ? paragraphs.at(-1) : undefined
    if (above) paragraphs[paragraphs.length - 1] = joinLines(above, text, hasWord)
    else paragraphs.push(text)
  }
  return paragraphs
}

/**
 * Joins two lines. A hyphen at the end of the first stays, since the word may have one of its own, unless the document
 * has it without.
 */
export function joinLines(above: string, below: string, hasWord: HasWord = () => false): string {
  const start = WORD_BEFORE_HYPHEN.exec(above)?.[0]
  const end = WORD_AT_START.exec(below)?.[0]
  if (start && end && hasWord(start + end)) return above.slice(0, -1) + below
  const isChinese =
    CHINESE_OR_JAPANESE.test(above.slice(-1)) &&
    CHINESE_OR_JAPANESE.test(below.slice(0, 1)) &&
    HAN_OR_KANA.test(above.slice(-2) + below.slice(0, 2))
  const isRange = NUMBERS_JOINED.test(above) && /^\d/.test(below)
  return above + (isChinese || isRange || HYPHEN_AT_END.test(above) ? '' : ' ') + below
}

function isContinued(paragraph: readonly Measured[], line: Measured, next: Measured | undefined, page: Page): boolean {
  const first = paragraph[0] as Measured
  const above = paragraph.at(-1) as Measured
  const size = Math.max(above.size, line.size)
  if (isWordCut(above, line)) return true
  if (Math.min(above.size, line.size) < (1 - LARGEST_SIZE_CHANGE) * size || BULLET.test(line.text)) return false
  if (above.isMonospaced && line.isMonospaced && !page.isMonospaced) return false
  if (isTableRow(above, line)) return false

  const isBelow = above.column === line.column
  const pitch = (line.top - above.top) / size
  if (isBelow && size > HEADING_SIZE * page.bodySize) {
    // A heading of several lines, rather than a title and its author.
    const isLong = above.right - above.left > SHORTEST_HEADING_LINE * (line.right - line.left)
    return isLong && pitch < HEADING_PITCH && !ITEM_NUMBER.test(line.text)
  }
  if (isBelow && pitch > PARAGRAPH_PITCH * page.pitch) return false

  const isEnded = hasRoomFor(above, line)
  if (isEnded) return false
  const isListItem = BULLET.test(first.text) || ITEM_NUMBER.test(first.text)
  if (isListItem && ITEM_NUMBER.test(line.text) && beginsAlike(first, line)) return false
  const below = next?.column === line.column ? next : undefined
  if (!isBelow) return !below || continuesAtTop(line, below)
  if (isIndented(line, above)) return above === first && (isListItem || isHanging(line, above))
  return above === first || !isIndented(above, line)
}

/** Returns whether the first line of a column or page goes on with the last one before it, which is full. */
function continuesAtTop(line: Measured, below: Measured): boolean {
  if (isHeader(line, below)) return false
  if (isIndented(line, below)) return isHanging(line, below)
  return !(isIndented(below, line) && isHanging(below, line))
}

/**
 * Returns whether a word is cut at the end of the line above. It then goes on in the next one, whatever the lines look
 * like.
 */
function isWordCut(above: Measured, line: Measured): boolean {
  return HYPHEN_AT_END.test(above.text.trimEnd()) && /^\s*\p{Ll}/u.test(line.text)
}

/**
 * Returns whether an indented line continues its entry, as in a list of references, rather than begins a paragraph. The
 * lines nearby tell: before an indent that continues an entry the line is full, and after its last line there is room.
 * Around the indent of a paragraph it is the other way round.
 */
function isHanging(line: Measured, outer: Measured): boolean {
  const index = line.column.indexOf(line)
  const nearby = line.column.slice(Math.max(0, index - NEARBY_LINES), index + NEARBY_LINES)
  let votes = 0
  for (const [place, upper] of nearby.entries()) {
    const lower = nearby[place + 1]
    if (!lower || (lower === line && SENTENCE_END.test(upper.text)) || !isAlike(upper, line) || !isAlike(lower, line))
      continue
    const weight = SENTENCE_END.test(upper.text) ? 1 : WITHIN_SENTENCE_WEIGHT
    if (isIndented(lower, upper)) votes += hasRoomFor(upper, lower) ? -weight : weight
    if (isIndented(upper, lower)) votes += hasRoomFor(upper, lower) ? weight : -weight
  }
  const below = line.column[index + 1]
  const isAligned = below !== undefined && beginsAlike(below, line)
  return votes === 0 ? isAligned && !SENTENCE_END.test(outer.text) : votes > 0
}

function isIndented(line: Measured, other: Measured): boolean {
  return line.left - other.left > INDENT * line.size
}

function beginsAlike(line: Measured, other: Measured): boolean {
  return Math.abs(line.left - other.left) < SAME_EDGE * line.size
}

function isAlike(line: Measured, other: Measured): boolean {
  return Math.abs(line.size - other.size) < SAME_SIZE * line.size
}

/** Returns whether the line is the header of its page, which stands apart from the text. */
function isHeader(line: Measured, below: Measured): boolean {
  return below.top - line.top > HEADER_PITCH * line.size
}

/**
 * Returns whether the first word of `below` would have fitted after `above`, which is then the end of its paragraph.
 */
function hasRoomFor(above: Measured, below: Measured): boolean {
  const isWide = above.right - above.left > NARROWEST_COLUMN * above.size
  const withSameEnd = above.column.filter(({ right, size }) => Math.abs(right - above.right) < JUSTIFIED_EDGE * size)
  // More than two lines that end at the same place are justified text.
  if (isWide && withSameEnd.length > 2) return false

  const [header, second] = above.column
  const hasHeader = header && second && isHeader(header, second)
  const besides = above.column
    .slice(hasHeader ? 1 : 0)
    .filter((line) => isAlike(line, above) && (beginsAlike(line, above) || beginsAlike(line, below)))
  const edge = Math.max(above.right, ...besides.map(({ right }) => right))
  if (edge - above.left < NARROWEST_COLUMN * above.size) return true

  const hasRoom = (line: Measured, next: Measured) => edge - line.right > widthToBreak(next) + BLANK * line.size
  // The lines of a poem begin with a capital and are about as long as each other. German prose may have such capitals
  // by chance, but breaks no sentence before the line is full.
  const long = besides.filter(
    (line) => line.right - line.left > SHORTEST_VERSE * (edge - above.left) && !hasVeryWideGap(line),
  )
  const isVerse =
    long.length > 3 &&
    long.filter(({ text }) => CAPITAL.test(text)).length > VERSES_WITH_CAPITAL * long.length &&
    long.some((line) => {
      const next = line.column[line.column.indexOf(line) + 1]
      return next && !ITEM_NUMBER.test(next.text) && !SENTENCE_END.test(line.text) && hasRoom(line, next)
    })
  return isVerse || hasRoom(above, below)
}

/**
 * Returns the width that the next word needs: for Chinese that of two characters, since a line may break nearly
 * everywhere.
 */
function widthToBreak({ text, firstWordWidth, size }: Measured): number {
  return HAN_OR_KANA.test(text.slice(0, 2)) ? 2 * size : firstWordWidth
}

/**
 * Returns whether both lines are rows of a table, whose cells begin or end at the same place. In justified text, wide
 * gaps do so by chance, and the last words always: their end counts only after a very wide gap.
 */
function isTableRow(above: Measured, line: Measured): boolean {
  if (hasVeryWideGap(above) && hasVeryWideGap(line)) return true
  const [cells, others] = [line, above].map(({ cells, size }) =>
    cells.slice(1).map(({ left, right }, index) => {
      const isApart = left - (cells[index]?.right ?? 0) > VERY_WIDE_GAP * size
      return { left, right: index < cells.length - 2 || isApart ? right : Number.NaN }
    }),
  )
  const isNear = (a: number, b: number) => Math.abs(a - b) < CELL_EDGE * line.size
  return (
    cells?.some((cell) => others?.some((other) => isNear(cell.left, other.left) || isNear(cell.right, other.right))) ??
    false
  )
}

function hasVeryWideGap({ cells, size }: Measured): boolean {
  return cells.some(({ left }, index) => left - (cells[index - 1]?.right ?? left) > VERY_WIDE_GAP * size)
}

function measure(lines: readonly PrintedLine[]): Measured[] {
  let column: Measured[] = []
  return lines.map((line) => {
    const above = column.at(-1)
    if (!above || above.page !== line.page || line.top < above.top) column = []
    const left = line.cells[0]?.left ?? 0
    // All Chinese letters are equally wide, so their fonts count as monospaced. That does not make them code.
    const isMonospaced = line.isMonospaced && !HAN_OR_KANA.test(line.text)
    const measured = { ...line, isMonospaced, left, right: line.cells.at(-1)?.right ?? left, column }
    column.push(measured)
    return measured
  })
}

function usualLayout(lines: readonly Measured[]): Page {
  const letters = (some: readonly Measured[]) => some.reduce((sum, { text }) => sum + text.length, 0)
  const mostCommon = (groups: Map<number, readonly Measured[]>) =>
    [...groups].sort(([, a], [, b]) => letters(b) - letters(a))[0]?.[0] ?? 0
  const bySize = Map.groupBy(lines, ({ size }) => Math.round(size))
  const usualSizes = [...bySize].filter(([, its]) => letters(its) > USUAL_SIZE * letters(lines))
  const bodySize = Math.max(mostCommon(bySize), ...usualSizes.map(([size]) => size))
  const below = lines.filter(({ column, size }, index) => {
    return lines[index - 1]?.column === column && Math.abs(size - bodySize) < 1
  })
  const pitchOf = (line: Measured) => (line.top - (lines[lines.indexOf(line) - 1]?.top ?? 0)) / line.size
  const pitch = mostCommon(Map.groupBy(below, (line) => Math.round(pitchOf(line) * 20) / 20))
  const monospaced = lines.filter(({ isMonospaced }) => isMonospaced)
  return { bodySize, pitch: pitch || 1.2, isMonospaced: letters(monospaced) > letters(lines) / 2 }
}
