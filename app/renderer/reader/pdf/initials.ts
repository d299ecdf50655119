// Tells where the lines of a page begin. Those beside a large initial stand to the right of it, which looks like the
// indent of a paragraph.

import type { PlacedText } from './pageNumber.ts'

/** The least height of an initial, in lines. */
const INITIAL_SIZE = 1.8
/** The most distance from an initial to the text beside it, in multiples of the letters' height. */
const INITIAL_GAP = 1

/** Returns the left edge of each line. Lines beside an initial begin with it. */
export function lineStarts(lines: ReadonlyArray<readonly PlacedText[]>): number[] {
  let initial: PlacedText | undefined
  return lines.map((line) => {
    const [first, second] = line.filter(({ text }) => text.trim())
    if (!first) return 0
    if (second && /^\s*\p{L}\s*$/u.test(first.text) && first.size > INITIAL_SIZE * second.size) initial = first
    const isBeside =
      initial &&
      first.top < initial.top + initial.size &&
      first.left >= initial.right &&
      first.left < initial.right + INITIAL_GAP * first.size
    return isBeside && initial ? initial.left : first.left
  })
}
