// Tells what is printed in the margin from the text of a page: numbers that count the lines, and notes. In the file they
// stand between the lines of the text, often in the middle of a word.

export interface PlacedText {
  text: string
  left: number
  right: number
  top: number
  /** The height of the letters. */
  size: number
}

/** The text and the notes of a page. Each holds the pieces of its lines. */
export interface PageParts<Piece> {
  text: Piece[][]
  notes: Piece[][]
}

// The distances below are in multiples of the letters' height.

/** The narrowest gap between two parts of a line. Pieces that stand closer to each other belong together. */
const WORD_GAP = 0.6
/** The shortest line that tells where the text of the page is. */
const SHORTEST_FULL_LINE = 12
/** The least distance of the page's own number from the text, whose lines are closer to each other. */
const PAGE_NUMBER_PITCH = 2

const FEW_LINES = 5
/**
 * The largest size of a line's number, as a share of the text's. The numbers of a table are as large as its other
 * cells.
 */
const SMALL_SIZE = 0.8
/**
 * The least share of lines that begin within a sentence. Most do in prose, but not in a table, whose first column must
 * not be taken for a margin.
 */
const LINES_WITHIN_SENTENCE = 0.3
/** The largest size of a note beside Chinese text, whose letters do not tell prose from a table. */
const NOTE_SIZE = 0.9
/** The share of the full lines that may reach into the margin, as a headline above two columns does. */
const LINES_IN_MARGIN = 0.1
/** The share of all lines that may have a note beside them. More are a column of a table. */
const LINES_WITH_NOTE = 1 / 3

const WITHIN_SENTENCE = /^\s*\p{Ll}/u
const CHINESE_OR_JAPANESE = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u
const NUMBER = /^\s*\d{1,5}\s*$/
/** The marks of a list may stand far to its left. */
const LIST_MARK = /^\s*(?:\P{L}|[([]?[\p{L}\d]{1,4}[.)\]])\s*$/u

/** Separates a page's text from its notes, and leaves out the numbers of the lines and of the page. */
export function separateMargin<Piece extends PlacedText>(lines: readonly Piece[][]): PageParts<Piece> {
  const runs = lines.map(runsOf)
  const isInMargin = marginOf(runs)
  const inMargin = runs.map((line) => {
    const [found, text] = [line.filter(isInMargin), line.filter((run) => !isInMargin(run))]
    return goesOnInLine(found, text, line) ? [] : found.flat()
  })
  const numbers = new Set([...lineNumbers(lines, inMargin), ...pageNumber(lines)])
  const notes = inMargin.map((found, index) =>
    found.filter((piece) => !numbers.has(piece) && !isListMark(piece, lines[index] ?? [])),
  )
  const besideText = notes.filter((note, index) => note.length > 0 && note.length < (runs[index]?.flat().length ?? 0))
  const separated = new Set(besideText.length > LINES_WITH_NOTE * lines.length ? [] : notes.flat())
  return {
    text: lines.map((line) => line.filter((piece) => !numbers.has(piece) && !separated.has(piece))),
    notes: lines
      .filter((line) => line.some((piece) => separated.has(piece)))
      .map((line) => line.filter((piece) => separated.has(piece) || !piece.text.trim())),
  }
}

/** Divides a line where it has wide gaps, and where it jumps back. */
function runsOf<Piece extends PlacedText>(line: readonly Piece[]): Piece[][] {
  const runs: Piece[][] = []
  for (const piece of line) {
    const last = runs.at(-1)?.at(-1)
    if (!piece.text.trim()) continue
    if (last && Math.abs(piece.left - last.right) < WORD_GAP * piece.size) runs.at(-1)?.push(piece)
    else runs.push([piece])
  }
  return runs
}

/** Returns a function that tells whether a run stands where hardly any full line does. */
function marginOf(lines: readonly PlacedText[][][]): (run: readonly PlacedText[]) => boolean {
  const longest = lines.flatMap((runs) => runs.toSorted((a, b) => widthOf(b) - widthOf(a)).slice(0, 1))
  const withinSentence = longest.filter(([first]) => WITHIN_SENTENCE.test(first?.text ?? ''))
  const isProse = withinSentence.length >= LINES_WITHIN_SENTENCE * longest.length
  const full = longest.filter((run) => widthOf(run) > SHORTEST_FULL_LINE * (run[0]?.size ?? 0))
  // One line may always be too long, but of a few lines none.
  const mostReaching = Math.max(full.length > FEW_LINES ? 1 : 0, LINES_IN_MARGIN * full.length)
  return (run) => {
    const middle = (startOf(run) + endOf(run)) / 2
    const reaching = full.filter((line) => startOf(line) < middle && middle < endOf(line))
    const textSize = full[0]?.[0]?.size ?? 0
    const isSmallNumber = run.every(({ text, size }) => NUMBER.test(text) && size < SMALL_SIZE * textSize)
    const isSmallNote = run.every(({ text, size }) => CHINESE_OR_JAPANESE.test(text) && size < NOTE_SIZE * textSize)
    return full.length > 0 && reaching.length <= mostReaching && (isProse || isSmallNumber || isSmallNote)
  }
}

/**
 * Returns whether a run goes on with the sentence of its line: the words of a short column may stand apart between wide
 * gaps.
 */
function goesOnInLine([run]: PlacedText[][], [text]: PlacedText[][], [first]: PlacedText[][]): boolean {
  if (!run || !text || !WITHIN_SENTENCE.test(run[0]?.text ?? '')) return false
  return run !== first || startOf(text) > startOf(run)
}

/** Returns whether a piece is the mark of a list. A short word with a full stop may also be the end of a note. */
function isListMark(piece: PlacedText, line: readonly PlacedText[]): boolean {
  const isBeforeText = line.some(({ left }) => left >= piece.right)
  return LIST_MARK.test(piece.text) && (isBeforeText || !/\p{L}/u.test(piece.text))
}

const startOf = (run: readonly PlacedText[]) => run[0]?.left ?? 0
const endOf = (run: readonly PlacedText[]) => run.at(-1)?.right ?? 0
const widthOf = (run: readonly PlacedText[]) => endOf(run) - startOf(run)

/**
 * Returns the numbers that count the lines: they grow as fast as the lines between them, unlike those of a table of
 * contents. The lines of notes are not counted.
 */
function lineNumbers<Piece extends PlacedText>(lines: readonly Piece[][], inMargin: readonly Piece[][]): Piece[] {
  let counted = 0
  const found = inMargin.flatMap((margin, index) => {
    const numbers = margin.filter(({ text }) => NUMBER.test(text))
    const hasText = lines[index]?.some((piece) => piece.text.trim() && !margin.includes(piece))
    if (hasText || numbers.length > 0) counted++
    return numbers.map((piece) => ({ piece, ahead: Number(piece.text) - counted }))
  })
  const steady = found.slice(1).filter(({ ahead }, index) => ahead === found[index]?.ahead)
  return steady.length > found.length / 2 ? found.map(({ piece }) => piece) : []
}

/**
 * Returns the page's own number, which stands above or below its text and would cut a paragraph that goes on in the
 * next page.
 */
function pageNumber<Piece extends PlacedText>(lines: readonly Piece[][]): Piece[] {
  const words = lines.map((line) => line.filter(({ text }) => text.trim())).filter((line) => line.length > 0)
  return [words, words.toReversed()].flatMap(([line = [], neighbour = []]) => {
    const [[number, ...others], [next]] = [line, neighbour]
    const isApart = number && next && Math.abs(number.top - next.top) > PAGE_NUMBER_PITCH * next.size
    return isApart && others.length === 0 && NUMBER.test(number.text) ? [number] : []
  })
}
