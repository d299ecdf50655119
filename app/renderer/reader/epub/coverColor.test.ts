/*
 * Pins four titles to exact colours, among them an empty one, Chinese characters and an emoji.
 */
import { expect, test } from 'vitest'
import { coverColorForTitle } from './coverColor.ts'

test.each([
  ['', '#1a1a2e'],
  ['Walden', '#2c3e50'],
  ['朱自清散文集', '#1b2a4a'],
  ['The Collected Letters of a Very Patient Naturalist 🐸', '#4a1942'],
])('a book without a cover always has the same colour: %j', (title, color) => {
  expect(coverColorForTitle(title)).toBe(color)
})
