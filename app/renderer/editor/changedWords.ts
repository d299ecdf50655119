// Finds the words that another writer has changed in a text. An editor replaces only these, so what stands between them
// stays, and the caret with it.

import { DIFF_MAX_CELLS, type DiffRun, diffRuns } from '../wiki/review/sequenceDiff.ts'
import { WORD_LETTERS, wordTokens } from '../wiki/review/wordTokens.ts'

/** "don't" is one word to the user, although its two halves are compared by themselves. */
const WHOLE_WORD = new RegExp(`^[${WORD_LETTERS}]+(?:['’][${WORD_LETTERS}]+)*`)

/** Words with the same key are equal. `size` is the number of places that the word takes up in its text. */
export interface Word {
  key: string
  size: number
}

export function wordsOfText(text: string): Word[] {
  return wordTokens(text).map((word) => ({ key: word, size: word.length }))
}

/** Returns how many letters a word has left where these texts meet: none if they meet between two words. */
export function restOfWord(before = '', behind = ''): number {
  const [word = ''] = WHOLE_WORD.exec(before.slice(-1) + behind) ?? []
  return before && word ? word.length - 1 : 0
}

/** Returns the runs in which the texts differ, as places in both. Texts too long to compare differ as a whole. */
export function changedWords(old: readonly Word[], now: readonly Word[]): DiffRun[] {
  const [places, newPlaces] = [placesOf(old), placesOf(now)]
  const whole = { from: 0, to: old.length, bFrom: 0, bTo: now.length }
  const isTooLong = old.length * now.length > DIFF_MAX_CELLS
  const runs = isTooLong ? [whole] : diffRuns(old.map(keyOf), now.map(keyOf))
  return runs.map(({ from, to, bFrom, bTo }) => ({
    from: places[from] ?? 0,
    to: places[to] ?? 0,
    bFrom: newPlaces[bFrom] ?? 0,
    bTo: newPlaces[bTo] ?? 0,
  }))
}

/** Returns the place before each word, and the end of the text. */
function placesOf(words: readonly Word[]): number[] {
  const places = [0]
  for (const { size } of words) places.push((places.at(-1) ?? 0) + size)
  return places
}

function keyOf({ key }: Word): string {
  return key
}
