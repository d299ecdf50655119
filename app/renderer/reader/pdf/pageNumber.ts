// Finds the number that counts the page. In the file it may stand between the lines of the text, even in the middle of a
// sentence.

export interface PlacedText {
  text: string
  left: number
  right: number
  top: number
  /** The height of the letters. */
  size: number
}

/** The least distance of the page's number from the text, in multiples of the letters' height. */
const PAGE_NUMBER_PITCH = 2

const LONE_NUMBER = /^\s*\d{1,5}\s*$/

/**
 * Returns the lines of a page without its number, which stands above or below the text and would cut a paragraph that
 * goes on in the next page. Numbers beside the lines stay: they may be the years of a table.
 */
export function withoutPageNumber<Piece extends PlacedText>(lines: readonly Piece[][]): Piece[][] {
  const printed = lines.map((line) => line.filter(({ text }) => text.trim())).filter((line) => line.length > 0)
  // Some files hold the number between the header and the text.
  const fromTop = printed.toSorted(([a], [b]) => (a?.top ?? 0) - (b?.top ?? 0))
  const numbers = [fromTop, fromTop.toReversed()].flatMap(([line = [], neighbour = []]) => {
    const [[number, ...others], [next]] = [line, neighbour]
    const isFar = number && next && Math.abs(number.top - next.top) > PAGE_NUMBER_PITCH * next.size
    return isFar && others.length === 0 && LONE_NUMBER.test(number.text) ? [number] : []
  })
  return lines.map((line) => line.filter((piece) => !numbers.includes(piece)))
}
