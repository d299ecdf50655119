/*
 * Checks how a query is split into terms, and which terms suffice for a search.
 */
import { expect, test } from 'vitest'
import { parseTerms, saysEnough } from './searchTerms.ts'

test('a phrase in any of three kinds of quotes is one term; a single quote belongs to its word', () => {
  expect(parseTerms(' ice " blue lake " “thin air”「湖 水」 "" "open end')).toEqual([
    'ice',
    'blue lake',
    'thin air',
    '湖 水',
    '"open',
    'end',
  ])
})

test('one Chinese character is a word to search for, one letter is not', () => {
  // The terms are measured joined, so "d" and "e" together reach the minimum of two characters.
  expect([['磷'], ['氧', '磷'], ['pH'], ['d', 'e'], ['d'], ['é'], []].map(saysEnough)).toEqual([
    true,
    true,
    true,
    true,
    false,
    false,
    false,
  ])
})
