/*
 * Sends keyboard events to a mounted useReaderKeys and notes which callbacks ran. Each outcome
 * ends in taken or left, depending on whether the event was cancelled, so a row checks the action
 * and also that an unused key stays free for the browser. The rows for Escape follow its order:
 * bubble, contents, focus mode.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type ReaderKeys, useReaderKeys } from './useReaderKeys.ts'

let root: Root
let did: string[]
/**
 * The callback looks up did when it runs, so it writes to the fresh array that press has just set.
 */
const record = (what: string) => () => void did.push(what)

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  did = []
  root = createRoot(document.body.appendChild(document.createElement('div')))
})

afterEach(() => {
  // Unmounting takes the listeners off window; left there, this reader would also answer the keys
  // of the next test.
  act(() => root.unmount())
  // Removes the button or dialog that a test put beside the container.
  document.body.replaceChildren()
})

function Reader(changes: Partial<ReaderKeys>) {
  useReaderKeys({
    active: true,
    isPaged: true,
    goNext: record('next'),
    goPrev: record('previous'),
    tocOpen: false,
    setTocOpen: record('close contents'),
    bubble: { visible: false, showActionBar: false },
    closeBubble: record('close bubble'),
    ...changes,
  })
  return null
}

/** Returns what the reader did, followed by whether it has used the key. */
function press(target: EventTarget, key: string, more: KeyboardEventInit = {}): string {
  did = []
  // Bubbling carries the event from its target up to window, where the hook listens. Without
  // cancelable, preventDefault would have no effect and each key would read as left.
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more })
  act(() => void target.dispatchEvent(event))
  return [...did, event.defaultPrevented ? 'taken' : 'left'].join(', ')
}

const open = { tocOpen: true }
const focus = { onExitFocus: record('leave focus mode') }
/**
 * The action bar alone counts as an open bubble, even with visible false.
 */
const bubble = { bubble: { visible: false, showActionBar: true } }

test.each<[what: string, changes: Partial<ReaderKeys>, key: string, outcome: string, more?: KeyboardEventInit]>([
  ['turns a page', {}, 'ArrowRight', 'next, taken'],
  ['turns back', {}, 'PageUp', 'previous, taken'],
  ['turns a page', {}, ' ', 'next, taken'],
  ['turns back', {}, ' ', 'previous, taken', { shiftKey: true }],
  ['extends the selection', {}, 'ArrowRight', 'left', { shiftKey: true }],
  ['belongs to the system', {}, 'ArrowLeft', 'left', { altKey: true }],
  ['scrolls where the text is not paged', { isPaged: false }, ' ', 'left'],
  ['moves in the open contents', open, 'ArrowDown', 'left'],
  ['belongs to another pane', { active: false, ...focus }, 'ArrowRight', 'left'],
  ['belongs to another pane', { active: false, ...focus }, 'Escape', 'left'],
  ['closes the bubble first', { ...bubble, ...open, ...focus }, 'Escape', 'close bubble, taken'],
  ['closes the contents next', { ...open, ...focus }, 'Escape', 'close contents, taken'],
  ['then leaves focus mode', focus, 'Escape', 'leave focus mode, taken'],
  ['has nothing to close', {}, 'Escape', 'left'],
])('the key %s', (_what, changes, key, outcome, more) => {
  act(() => root.render(<Reader {...changes} />))
  expect(press(document.body, key, more)).toBe(outcome)
})

test('a button that was pressed last keeps only the space bar', () => {
  const button = document.body.appendChild(document.createElement('button'))
  act(() => root.render(<Reader />))
  // Space would press the button itself, so it is left alone, while page and arrow keys do nothing
  // on a button and still turn pages.
  expect(['PageDown', 'ArrowLeft', ' '].map((key) => press(button, key))).toEqual([
    'next, taken',
    'previous, taken',
    'left',
  ])
})

test('a dialog over the reader has its keys to itself', () => {
  document.body.insertAdjacentHTML('beforeend', '<div role="dialog"><p></p></div>')
  const text = document.querySelector('p') as Element
  act(() => root.render(<Reader {...focus} />))
  // Focus mode is on, so Escape would have something to leave if the dialog did not come first.
  expect([press(text, 'Escape'), press(text, 'PageDown')]).toEqual(['left', 'left'])
})
