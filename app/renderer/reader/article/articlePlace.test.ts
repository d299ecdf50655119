/*
 * Checks the search for the topmost paragraph against a fixed list of extents, then that saving
 * and reopening a place is stable, and last the percentage.
 */
import { expect, test } from 'vitest'
import { type Extent, percentRead, topmostParagraph } from './articlePlace.ts'

// The places of the paragraphs: a quotation holds two of them, and a picture of 600 px follows.
const EXTENTS: Extent[] = [
  { top: 0, bottom: 100 },
  { top: 116, bottom: 316 },
  { top: 116, bottom: 200 },
  { top: 216, bottom: 316 },
  { top: 932, bottom: 1000 },
  { top: 1016, bottom: 1100 },
]
const topmostAt = (edge: number) =>
  topmostParagraph(EXTENTS.length, (paragraph) => EXTENTS[paragraph] ?? { top: 0, bottom: 0 }, edge)

// At edge 105 paragraph 0 has ended and the next begins at 116, within the 48 px allowed, so 1 is
// found. At 500 the next begins only at 932, so 3 stays.
test.each([
  ['at the beginning', 0, 0],
  ['inside a paragraph', 60, 0],
  ['in the space before the next one', 105, 1],
  ['inside a quotation', 150, 2],
  ['at a picture, the paragraph before it, so that the picture shows again', 500, 3],
  ['at the last line of a picture', 920, 4],
  ['at the end', 1090, 5],
])('the topmost paragraph is found %s', (_where, edge, paragraph) => {
  expect(topmostAt(edge)).toBe(paragraph)
})

// Tops are compared, not numbers: edge 105 saves paragraph 1, but opening at its top of 116 finds
// 2, which begins at the same height.
test('a text that is opened again and again does not creep from its place', () => {
  for (let edge = 0; edge < 1100; edge += 7) {
    const saved = topmostAt(edge)
    // The browser may scroll to a place half a pixel off.
    for (const rounded of [-0.5, 0, 0.5]) {
      const opened = topmostAt((EXTENTS[saved]?.top ?? 0) + rounded)
      expect(EXTENTS[opened]?.top).toBe(EXTENTS[saved]?.top)
    }
  }
})

test('a text counts as read when its end is in view', () => {
  expect([percentRead(0, 20, false), percentRead(13, 20, false), percentRead(13, 20, true)]).toEqual([0, 65, 100])
})
