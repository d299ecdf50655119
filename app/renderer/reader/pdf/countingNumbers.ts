// Finds the numbers that count the lines and the pages. In the file they stand between the lines of the text, often in
// the middle of a sentence.

export interface PlacedText {
  text: string
  left: number
  right: number
  top: number
  /** The height of the letters. */
  size: number
}

/** The least gap between a line and its number, in multiples of the letters' height. */
const NUMBER_GAP = 0.6
/** The least distance of the page's own number from the text, in the same unit. */
const PAGE_NUMBER_PITCH = 2
/** The largest size of a line's number, as a share of the text's, that tells it from the numbers of a table. */
const SMALL_SIZE = 0.8
/** The least share of numbered lines that go on with a sentence, where the numbers are as large as the text. */
const LINES_WITHIN_SENTENCE = 0.3

const LONE_NUMBER = /^\s*\d{1,5}\s*$/
/** A long line that begins within a sentence. The rows of a table are shorter, or begin with a capital. */
const LONG_CONTINUATION = /^\s*\p{Ll}.{40}/u

/** Returns the lines of a page without the numbers that count them, and without the page's own number. */
export function withoutCountingNumbers<Piece extends PlacedText>(lines: readonly Piece[][]): Piece[][] {
  const printed = lines.map((line) => line.filter(({ text }) => text.trim())).filter((line) => line.length > 0)
  const numbers = new Set([...lineNumbers(printed), ...pageNumber(printed)])
  return lines.map((line) => line.filter((piece) => !numbers.has(piece)))
}

/** Returns the numbers at the ends of lines, if they grow as fast as the lines between them. */
function lineNumbers<Piece extends PlacedText>(lines: readonly Piece[][]): Piece[] {
  const [longest] = lines.flat().toSorted((a, b) => b.text.length - a.text.length)
  const alone = lines.flatMap((line, index) => {
    const number = [line[0], line.at(-1)].find((piece) => piece && LONE_NUMBER.test(piece.text) && isApart(piece, line))
    const count = Number(number?.text)
    return number ? [{ number, line, count, ahead: count - index }] : []
  })
  // The number of a heading is as large as the text, and may stand among them.
  const small = alone.filter(({ number }) => number.size < SMALL_SIZE * (longest?.size ?? 0))
  const areSmall = small.length > alone.length / 2
  const found = areSmall ? small : alone
  const steady = found.slice(1).filter(({ ahead }, index) => ahead === found[index]?.ahead)
  const withinSentence = found.filter(({ number, line }) => {
    const others = line.filter((piece) => piece !== number)
    return LONG_CONTINUATION.test(others.map(({ text }) => text).join(' '))
  })
  const isBesideText = areSmall || withinSentence.length > LINES_WITHIN_SENTENCE * found.length
  if (!isBesideText || steady.length <= found.length / 2) return []
  // An index such as that of "x₁" can stand among them too, but does not go on counting.
  const goesOn = (index: number) => {
    const [one, next] = [found[index], found[index + 1]]
    return one !== undefined && (one.ahead === next?.ahead || one.count + 1 === next?.count)
  }
  return found.filter((_, index) => goesOn(index - 1) || goesOn(index)).map(({ number }) => number)
}

function isApart(number: PlacedText, line: readonly PlacedText[]): boolean {
  const gap = NUMBER_GAP * number.size
  return line.every((other) => other === number || other.left - number.right > gap || number.left - other.right > gap)
}

/**
 * Returns the page's own number, which stands above or below its text and would cut a paragraph that goes on in the
 * next page.
 */
function pageNumber<Piece extends PlacedText>(lines: readonly Piece[][]): Piece[] {
  // Some files hold it between the header and the text.
  const fromTop = lines.toSorted(([a], [b]) => (a?.top ?? 0) - (b?.top ?? 0))
  return [fromTop, fromTop.toReversed()].flatMap(([line = [], neighbour = []]) => {
    const [[number, ...others], [next]] = [line, neighbour]
    const isFar = number && next && Math.abs(number.top - next.top) > PAGE_NUMBER_PITCH * next.size
    return isFar && others.length === 0 && LONE_NUMBER.test(number.text) ? [number] : []
  })
}
