/*
 * Checks that hasWord accepts whole words only: a letter on either side rules a match out, but the
 * search goes on behind it.
 */
import { expect, test } from 'vitest'
import { hasWord } from './documentWords.ts'

test.each([
  ['insufficient light', 'insufficient', true],
  ['in-\nsufficient light', 'insufficient', false],
  ['recreations, then recreation.', 'recreation', true],
  ['recreations', 'recreation', false],
  ['überall', 'all', false],
])('the text %j has the word "%s": %s', (text, word, isThere) => {
  expect(hasWord(text, word)).toBe(isThere)
})
