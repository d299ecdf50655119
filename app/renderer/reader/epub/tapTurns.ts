// Turns pages by taps. The first click of a double click looks like a tap: on a word, the turn waits for the second
// press as long as hardly anyone notices. A later second press brings the page back with its word selected.

import { isText } from './pageText.ts'

/**
 * The wait for the second press. Most double clicks press again sooner, and a longer wait would be felt at every turn.
 */
const SECOND_PRESS_MS = 150
/** The longest time between two taps of a user who is leafing through the book. */
const LEAFING_MS = 500

export class TapTurns {
  readonly #turn: (step: 1 | -1) => void
  readonly #select: (cfiRange: string) => void
  #waiting: ReturnType<typeof setTimeout> | undefined
  /** The last tap, if it has turned the page and the button was not pressed since. */
  #turned: { word: string | null } | null = null
  #leafingEnds = Number.NEGATIVE_INFINITY

  constructor(turn: (step: 1 | -1) => void, select: (cfiRange: string) => void) {
    this.#turn = turn
    this.#select = select
  }

  /** Turns the page after a tap. `word` is the CFI range of the word under the pointer. */
  tap(step: 1 | -1, word: string | null): void {
    const turn = (word: string | null) => {
      this.#turned = { word }
      this.#turn(step)
    }
    // After quick taps beside the text, the word is only what the next page happens to show there.
    if (word && performance.now() > this.#leafingEnds) {
      this.#waiting = setTimeout(() => turn(word), SECOND_PRESS_MS)
    } else {
      this.#leafingEnds = performance.now() + LEAFING_MS
      turn(null)
    }
  }

  /** Returns whether the browser must select nothing: the text under the pointer is not the one that was clicked. */
  press(isDouble: boolean): boolean {
    const turned = this.#turned
    this.#turned = null
    if (!isDouble) return false
    clearTimeout(this.#waiting)
    if (turned?.word) this.#select(turned.word)
    return turned !== null
  }
}

/** Returns the word under the pointer, or null between words and beside the text. */
export function wordAt({ view, clientX, clientY }: MouseEvent): Range | null {
  const caret = view?.document.caretPositionFromPoint(clientX, clientY)
  const text = caret?.offsetNode
  if (!text || !isText(text)) return null
  const range = text.ownerDocument.createRange()
  // The caret stands beside the letter, before or after it.
  const letters = [caret.offset, caret.offset - 1]
    .filter((offset) => offset >= 0 && offset < text.length)
    .map((offset) => {
      range.setStart(text, offset)
      range.setEnd(text, offset + 1)
      const { left, top, width, height } = range.getBoundingClientRect()
      const distance = Math.hypot(clientX - left - width / 2, clientY - top - height / 2)
      return { offset, distance, size: Math.max(width, height) }
    })
    .toSorted((a, b) => a.distance - b.distance)
  const letter = letters[0]
  // The space between two lines belongs to their words.
  if (!letter || letter.distance > letter.size) return null
  const word = new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text.data).containing(letter.offset)
  if (!word?.isWordLike) return null
  range.setStart(text, word.index)
  range.setEnd(text, word.index + word.segment.length)
  return range
}
