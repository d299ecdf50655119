// Joins the printed lines of a PDF into paragraphs. The file holds only pieces of text and their places, so a
// paragraph's end is recognised as the eye does it: by a short last line, indents, gaps and sizes.

import { withoutRadicals } from '@quillmere/core/cjk.ts'

/** One line as it is printed. The places are in pixels from the top left of its page. */
export interface PrintedLine {
  page: number
  /** The parts of the line, divided by gaps wider than a usual blank. */
  cells: ReadonlyArray<{ left: number; right: number }>
  top: number
  /** The height of its letters. */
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

/** In multiples of the letters' height. */
const NARROWEST_COLUMN = 12
const BULLET = /^[•◦▪▫‣∙·●○■□➢✓*]/u
const NUMBER = /^(?:[-–—]|[([]?(?:\d{1,3}|[a-z]|[ivx]{1,4})[.)\]]|[（(]?[一二三四五六七八九十\d]{1,3}[）)、])\s*\S/iu
const SENTENCE_END = /[.!?:;。！？：；]\p{P}?\s*$/u
const CAPITAL = /^\P{L}*\p{Lu}/u
const HYPHEN_AT_END = /\p{L}[-‐‑\u00AD]$/u
const CHINESE_OR_JAPANESE = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303F\uFF00-\uFF60‘’“”…—]/u
const HAN_OR_KANA = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u

/** Takes all lines of the pages in reading order: the lines around a line tell whether it is a full one. */
export function printedParagraphs(lines: readonly PrintedLine[]): string[] {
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
    if (above) paragraphs[paragraphs.length - 1] = joinLines(above, text)
    else paragraphs.push(text)
  }
  return paragraphs
}

/** A hyphen at the end of a line stays, since the word may have one of its own. */
export function joinLines(above: string, below: string): string {
  const isChinese =
    CHINESE_OR_JAPANESE.test(above.slice(-1)) &&
    CHINESE_OR_JAPANESE.test(below.slice(0, 1)) &&
    HAN_OR_KANA.test(above.slice(-2) + below.slice(0, 2))
  return above + (isChinese || HYPHEN_AT_END.test(above) ? '' : ' ') + below
}

function isContinued(paragraph: readonly Measured[], line: Measured, next: Measured | undefined, page: Page): boolean {
  const first = paragraph[0] as Measured
  const above = paragraph.at(-1) as Measured
  const size = Math.max(above.size, line.size)
  if (Math.min(above.size, line.size) < 0.9 * size || BULLET.test(line.text)) return false
  if (above.isMonospaced && line.isMonospaced && !page.isMonospaced) return false
  if (isTableRow(above, line)) return false

  const isBelow = above.column === line.column
  const pitch = (line.top - above.top) / size
  if (isBelow && size > 1.15 * page.bodySize) {
    // A heading of several lines, rather than a title and its author.
    const isLong = above.right - above.left > 0.6 * (line.right - line.left)
    return isLong && pitch < 1.6 && !NUMBER.test(line.text)
  }
  if (isBelow && pitch > 1.17 * page.pitch) return false

  const isEnded = hasRoomFor(above, line)
  if (isEnded) return false
  const isListItem = BULLET.test(first.text) || NUMBER.test(first.text)
  if (isListItem && NUMBER.test(line.text) && Math.abs(first.left - line.left) < size / 2) return false
  const below = next?.column === line.column ? next : undefined
  if (!isBelow) return !below || !(isIndented(line, below) || isHeader(line, below))
  if (isIndented(line, above)) {
    // The line continues a list item, or an entry whose lines after the first are indented.
    const hangs = below !== undefined && Math.abs(below.left - line.left) < size / 4
    return above === first && (isListItem || (hangs && !SENTENCE_END.test(above.text)))
  }
  return above === first || !isIndented(above, line)
}

function isIndented(line: Measured, other: Measured): boolean {
  return line.left - other.left > 0.6 * line.size
}

/** The header of a page stands apart from its text. */
function isHeader(line: Measured, below: Measured): boolean {
  return below.top - line.top > 2.5 * line.size
}

/** Whether the first word of `below` would have fitted after `above`, which is then the end of its paragraph. */
function hasRoomFor(above: Measured, below: Measured): boolean {
  const isWide = above.right - above.left > NARROWEST_COLUMN * above.size
  const withSameEnd = above.column.filter(({ right, size }) => Math.abs(right - above.right) < 0.15 * size)
  // Lines that end at the same place are justified text.
  if (isWide && withSameEnd.length > 2) return false

  const [header, second] = above.column
  const hasHeader = header && second && isHeader(header, second)
  const besides = above.column.slice(hasHeader ? 1 : 0).filter(({ left, size }) => {
    const isBeside = Math.min(Math.abs(left - above.left), Math.abs(left - below.left)) < size / 2
    return isBeside && Math.abs(size - above.size) < size / 20
  })
  const edge = Math.max(above.right, ...besides.map(({ right }) => right))
  if (edge - above.left < NARROWEST_COLUMN * above.size) return true

  const hasRoom = (line: Measured, next: Measured) => edge - line.right > widthToBreak(next) + 0.3 * line.size
  // A poem has a capital at the head of each line. Its lines are about as long as each other. German prose may have
  // such capitals by chance, but breaks no sentence before the line is full.
  const long = besides.filter((line) => line.right - line.left > (edge - above.left) / 2 && !hasVeryWideGap(line))
  const isVerse =
    long.length > 3 &&
    long.filter(({ text }) => CAPITAL.test(text)).length > 0.8 * long.length &&
    long.some((line) => {
      const next = line.column[line.column.indexOf(line) + 1]
      return next && !NUMBER.test(next.text) && !SENTENCE_END.test(line.text) && hasRoom(line, next)
    })
  return isVerse || hasRoom(above, below)
}

/** For Chinese the width of two characters, since a line may break nearly everywhere. */
function widthToBreak({ text, firstWordWidth, size }: Measured): number {
  return HAN_OR_KANA.test(text.slice(0, 2)) ? 2 * size : firstWordWidth
}

/**
 * Table cells below each other begin or end at the same place. In justified text, wide gaps do so by chance, and the
 * last words always: their end counts only after a very wide gap.
 */
function isTableRow(above: Measured, line: Measured): boolean {
  if (hasVeryWideGap(above) && hasVeryWideGap(line)) return true
  const [cells, others] = [line, above].map(({ cells, size }) =>
    cells.slice(1).map(({ left, right }, index) => {
      const isApart = left - (cells[index]?.right ?? 0) > 2 * size
      return { left, right: index < cells.length - 2 || isApart ? right : Number.NaN }
    }),
  )
  const isNear = (a: number, b: number) => Math.abs(a - b) < line.size / 5
  return (
    cells?.some((cell) => others?.some((other) => isNear(cell.left, other.left) || isNear(cell.right, other.right))) ??
    false
  )
}

function hasVeryWideGap({ cells, size }: Measured): boolean {
  return cells.some(({ left }, index) => left - (cells[index - 1]?.right ?? left) > 2 * size)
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
  const bodySize = mostCommon(Map.groupBy(lines, ({ size }) => Math.round(size)))
  const below = lines.filter(({ column, size }, index) => {
    return lines[index - 1]?.column === column && Math.abs(size - bodySize) < 1
  })
  const pitchOf = (line: Measured) => (line.top - (lines[lines.indexOf(line) - 1]?.top ?? 0)) / line.size
  const pitch = mostCommon(Map.groupBy(below, (line) => Math.round(pitchOf(line) * 20) / 20))
  const monospaced = lines.filter(({ isMonospaced }) => isMonospaced)
  return { bodySize, pitch: pitch || 1.2, isMonospaced: letters(monospaced) > letters(lines) / 2 }
}
