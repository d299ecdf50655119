/*
 * Checks the left edges that lineStarts gives for one page with a large initial.
 */
import { expect, test } from 'vitest'
import { lineStarts } from './initials.ts'
import type { PlacedText } from './pageNumber.ts'

const piece = (text: string, left: number, right: number, top: number, size = 15): PlacedText => ({
  text,
  left,
  right,
  top,
  size,
})

test('the lines beside a large initial begin with it, and those below it or in the next column do not', () => {
  const lines = [
    [piece('T', 73, 100, 307, 43), piece('IDAL gates protect harbours. Closing them', 104, 450, 309)],
    [piece('interrupts navigation, and therefore', 104, 450, 327)],
    [piece('operators hesitate.', 73, 450, 345)],
    [piece('An indented paragraph', 104, 450, 363)],
    [piece('The next column', 466, 840, 309)],
  ]
  // The initial reaches from 307 to 350, so the line at 327 begins at 73. The one at 363 is below
  // it, and 466 is beyond 100 + 15.
  expect(lineStarts(lines)).toEqual([73, 73, 73, 104, 466])
})
