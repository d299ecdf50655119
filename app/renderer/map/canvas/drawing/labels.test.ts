/*
 * Checks how titles are wrapped and shortened, on plain strings and without a DOM, since widths
 * are estimated.
 */
import { expect, test } from 'vitest'
import { ellipsizeToWidth, wrapMapLabel } from './labels.ts'

// At the default font size of 11, a width of 88 holds 13 Latin characters of about 6.4 each, or 8
// Chinese ones of 11.
test.each([
  ['words stay whole', 'Attention Is All You Need', ['Attention Is', 'All You Need']],
  ['Chinese breaks anywhere', '一二三四五六七八九十'.repeat(2), ['一二三四五六七八', '九十一二三四五六…']],
  ['a word longer than a line is broken', 'abcdefghijklmnopqrstuv', ['abcdefghijklm', 'nopqrstuv']],
  ['Chinese stays with the Latin word that it is joined to', '关于 深度学习GPU', ['关于', '深度学习GPU']],
  ['emoji are not split', '🌊'.repeat(200), ['🌊'.repeat(8), `${'🌊'.repeat(8)}…`]],
  ['a blank title has no lines', ' 　 ', []],
])('a title is broken into the lines of its label: %s', (_name, title, lines) => {
  expect(wrapMapLabel(title, 88)).toEqual(lines)
})

// Letters count 7 here, so three fit into 24.
test('a shortened title ends in an ellipsis; a title that is too long by one character is kept whole', () => {
  expect(['abcdef', 'abcd', ''].map((text) => ellipsizeToWidth(text, 24))).toEqual(['abc…', 'abcd', ''])
})
