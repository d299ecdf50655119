import { expect, test } from 'vitest'
import { parseTerms } from './searchTerms.ts'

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
