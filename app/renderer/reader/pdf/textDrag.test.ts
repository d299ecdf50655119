// The test places the pieces, since elements have no boxes in its environment.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { followDrag } from './textDrag.ts'

/** Each piece with its left, right, top and bottom edge, in the order of the file. */
const PIECES: ReadonlyArray<readonly [string, number, number, number, number]> = [
  ['A headline ', 100, 200, 20, 50],
  ['of two tight lines.', 100, 400, 45, 75],
  ['The sum ', 100, 200, 300, 315],
  ['∑', 200, 210, 312, 340],
  ['is even.', 210, 400, 300, 315],
  ['T', 100, 130, 100, 138],
  ['IDAL gates ', 134, 250, 100, 115],
  ['protect harbours. ', 250, 450, 100, 115],
  ['Closing them ', 134, 300, 120, 135],
  ['costs money, ', 300, 450, 120, 135],
  ['so ', 100, 150, 140, 155],
  ['ports ', 150, 300, 140, 155],
  ['hesitate.', 300, 450, 140, 155],
  ['3', 70, 76, 143, 151],
  ['The next column ', 480, 830, 100, 115],
  ['has lines ', 480, 600, 140, 155],
  ['of its own.', 600, 830, 140, 155],
  ['a stamp', 20, 40, 125, 235],
]

beforeEach(() => {
  const spans = PIECES.map(([text]) => `<span>${text}</span>`).join('')
  document.body.innerHTML = `<div><div class="pdf-text" data-main-rotation="0">${spans}</div></div>`
  // This style makes the stamp match the selector for turned text. It reaches from 125 to 235, so
  // without the style it would count as a line at the height of 147.
  document.querySelector('span:last-child')?.setAttribute('style', '--rotate: -90deg')
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    const index = [...document.querySelectorAll('span')].indexOf(this as HTMLSpanElement)
    // Elements that are not spans have the index -1 and get the large box. The scroller thus
    // contains the height of each drag here, so the timer never scrolls.
    const [, left, right, top, bottom] = PIECES[index] ?? ['', 0, 900, 0, 1000]
    return new DOMRect(left, top, right - left, bottom - top)
  })
  // Each piece is selected whole or not at all, as if another one covered it.
  Object.assign(document, { caretPositionFromPoint: () => null })
})
afterEach(() => vi.restoreAllMocks())

// The first x is the press, the others are moves at the same height. Without a caret from the
// document, the half of the piece decides: in "ports ", from 150 to 300, 160 gives its start and
// 290 its end. At 620 the pointer is inside "of its own.", but the drag stays on its line, because
// "The next column " comes between in the file and lies higher.
test.each([
  ['along a line of several pieces', 147, [101, 449], 'so ports hesitate.'],
  ['past the end of its line', 147, [101, 300, 460, 620], 'so ports hesitate.'],
  ['past the end of a short line that touches the next', 47, [101, 199, 399], 'A headline '],
  ['past a sign that hangs out of its line', 307, [101, 150, 399], 'The sum ∑is even.'],
  ['past the end and back again', 147, [101, 620, 290], 'so ports '],
  ['from a stamp on its side into the text', 147, [25, 160], 'ports hesitate.3The next column has lines of its own.'],
  ['from one column back into the one before', 147, [620, 290], 'hesitate.3The next column has lines '],
  ['to the left past the number in the margin', 147, [449, 72, 60], 'so ports hesitate.'],
  [
    'from an initial along the second line beside it',
    127,
    [101, 440],
    'TIDAL gates protect harbours. Closing them costs money, ',
  ],
])('a drag %s selects its text', (_, clientY, xs, text) => {
  expect(dragged(clientY, xs)).toBe(text)
})

test('a drag along the lower edge of a line selects single letters, although the next line covers that edge', () => {
  const textAt = (x: number, y: number) => {
    // The last match wins, as a later piece is painted over an earlier one. At 47 that is the
    // second line, so the caret is found only at 35, the middle of the first.
    const index = PIECES.findLastIndex(([, left, right, top, bottom]) => x > left && x < right && y > top && y < bottom)
    return document.querySelectorAll('span')[index]?.firstChild
  }
  // Each letter is 10 pixels wide.
  const caretPositionFromPoint = (x: number, y: number) => ({
    offsetNode: textAt(x, y),
    offset: Math.round(x / 10) - 10,
  })
  Object.assign(document, { caretPositionFromPoint })
  // The offsets are 12 - 10 = 2 and 16 - 10 = 6, which enclose these four letters.
  expect(dragged(47, [120, 161])).toBe('head')
})

function dragged(clientY: number, [start, ...moves]: readonly number[]): string | undefined {
  const mouse = (type: string, clientX = 0) => new MouseEvent(type, { clientX, clientY })
  followDrag(document.querySelector('div') as HTMLElement, mouse('mousedown', start))
  for (const x of moves) window.dispatchEvent(mouse('mousemove', x))
  // Ends the timer and the listener on the window, which would otherwise go on into the next test.
  window.dispatchEvent(mouse('mouseup'))
  return getSelection()?.toString()
}
