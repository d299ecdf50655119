/*
 * Checks the position that a drop gives a topic in a list of three pins, for pins that move and
 * for topics that are new to it.
 */
import { expect, test } from 'vitest'
import { dropPosition, type PinTarget } from './usePinDrag.ts'

// Positions count the list without the dragged pin: when a is dropped below c, the others are b
// and c, so c is at 1 and the result is 2.
test.each<[string, string, PinTarget | null, number | undefined]>([
  ['a pin moves down, below another', 'a', { rel: 'c', after: true }, 2],
  ['a pin moves down, above another', 'a', { rel: 'c', after: false }, 1],
  ['a pin moves up, above another', 'c', { rel: 'a', after: false }, 0],
  ['a pin moves up, below another', 'c', { rel: 'a', after: true }, 1],
  ['a new one goes between two', 'new', { rel: 'a', after: true }, 1],
  ['a new one that is dropped beside no pin goes to the end', 'new', null, undefined],
  ['a pinned one that is dropped beside no pin stays', 'b', null, 1],
  ['a pinned one that is dropped on its own row stays', 'b', { rel: 'b', after: true }, 1],
])('a topic dropped in the pinned list: %s', (_name, dragged, target, expected) => {
  expect(dropPosition(['a', 'b', 'c'], dragged, target)).toBe(expected)
})
