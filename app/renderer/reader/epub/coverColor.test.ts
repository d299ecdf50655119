import { expect, test } from 'vitest'
import { coverColorForTitle } from './coverColor.ts'

test.each([
  ['', '#1a1a2e'],
  ['Walden', '#2c3e50'],
  ['朱自清散文集', '#1b2a4a'],
  ['The Collected Letters of a Very Patient Naturalist 🐸', '#4a1942'],
])('a book without a cover keeps its colour: %j', (title, color) => {
  expect(coverColorForTitle(title)).toBe(color)
})
