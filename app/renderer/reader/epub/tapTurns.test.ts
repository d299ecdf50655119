/*
 * Runs `TapTurns` on fake timers and records turns and selected words in one list, so their order
 * counts too.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { TapTurns } from './tapTurns.ts'

let did: unknown[]
let turns: TapTurns

beforeEach(() => {
  vi.useFakeTimers()
  did = []
  turns = new TapTurns(
    (step) => did.push(step),
    (word) => did.push(word),
  )
  return () => vi.useRealTimers()
})

/** The browser counts the presses of quick clicks up to three, and then begins again. */
function tap(press: 1 | 2 | 3, word: string | null): void {
  turns.press(press > 1)
  turns.tap(1, word)
  // Outlasts the 150 ms wait, so a turn held back for a word happens before the next press.
  vi.advanceTimersByTime(250)
}

test('quick taps beside the text turn a page each, whatever words the next pages show there', () => {
  tap(1, null)
  // Follows a tap without a word, so it turns at once and forgets 'lake'.
  tap(2, 'lake')
  tap(3, 'pond')
  tap(1, 'river')
  tap(2, 'reeds')
  expect(did).toEqual([1, 1, 1, 1, 1])
})

test('a slow double click on a word brings its page back and selects it', () => {
  tap(1, 'lake')
  turns.press(true)
  expect(did).toEqual([1, 'lake'])
})
