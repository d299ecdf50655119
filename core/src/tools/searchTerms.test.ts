import { expect, test } from 'vitest'
import { parseTerms } from './searchTerms.ts'

test('phrases in three kinds of quotes are one term each; a lone quote belongs to its word', () => {
  expect(parseTerms(' ice " blue lake " “thin air”「湖 水」 "" "open end')).toEqual([
    'ice',
    'blue lake',
    'thin air',
    '湖 水',
    '"open',
    'end',
  ])
})
