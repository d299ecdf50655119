/*
 * Checks that headings, list markers, fences and block ids drop out, links become labels, and only
 * text over 40 code points gains an ellipsis.
 */
import { expect, test } from 'vitest'
import { firstSentence } from './firstSentence.ts'

test.each([
  ['# Title\n\n- [x] Done it. More', 'Done it.'],
  ['version 3.14 is out', 'version 3.14 is out'],
  ['1.\n2. Buy bread', 'Buy bread'],
  ['---\n```js\n> **湖水** ^abc123\r\n2) 变绿了！后来', '湖水 变绿了！'],
  ['See ![[Lakes|them]], [[Rivers#^abc123]] and [[Book:b1]]', 'See them, Rivers and b1'],
  ['🌊'.repeat(41), `${'🌊'.repeat(40)}…`],
])('the first sentence of %j is %j', (body, sentence) => {
  expect(firstSentence(body)).toBe(sentence)
})
