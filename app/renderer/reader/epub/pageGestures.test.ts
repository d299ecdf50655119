/*
 * Checks what a tap on a page does, and when a selection is reported. The gestures run on a
 * document without layout, so its width and the sizes of its pictures are set by hand, and their
 * callbacks write to `log`, which the tests compare. The arbiter is tested directly, with fake
 * timers that stand still until a test moves them on.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { attachPageGestures } from './pageGestures.ts'
import { createSelectionArbiter } from './selectionArbiter.ts'

let page: Document
let log: string[]
let isSelecting: boolean

beforeEach(() => {
  vi.useFakeTimers()
  log = []
  isSelecting = false
  page = document.implementation.createHTMLDocument()
  // With a width of 100, the `clientX` of a tap reads as a percentage.
  Object.defineProperty(page.documentElement, 'clientWidth', { value: 100 })
  page.body.innerHTML = `<p id="text">Text</p><a id="note" href="#note">1</a><a id="web" href="https://example.org">Web</a>
    <a id="wrapped" href="next.xhtml"><p>A whole paragraph</p></a><a id="picture" href="next.xhtml"><img></a>
    <a id="mark" href="#note"><img></a>`
  // The link itself is as high as its line, in a title more than the mark.
  for (const [id, width] of [
    ['picture', 300],
    ['mark', 12],
  ] as const)
    Object.assign(page.querySelector(`#${id} img`) as Element, {
      getBoundingClientRect: () => new DOMRect(0, 0, width, 18),
    })
  attachPageGestures(page, {
    isSelecting: () => isSelecting,
    onTap: () => log.push('tap'),
    onTurn: (step) => log.push(`turn ${step}`),
    onLink: (href) => log.push(href),
    onPointerMove: () => {},
  })
  // Vitest runs a function returned from beforeEach after the test.
  return () => vi.useRealTimers()
})

/** Returns whether the browser's default action was prevented. */
function tap(id: string, clientX = 50): boolean {
  const target = page.getElementById(id)
  // The press comes first because the selection is already gone at the click; the gestures have to
  // notice it here.
  target?.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  isSelecting = false // a press takes the selection away
  // dispatchEvent returns false when a listener prevented the default.
  return !target?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, clientX }))
}

test.each([
  ['at the left edge', 'text', 14, ['tap', 'turn -1']],
  ['beside the left edge', 'text', 16, ['tap']],
  ['beside the right edge', 'text', 84, ['tap']],
  ['at the right edge', 'text', 86, ['tap', 'turn 1']],
  ['on a link', 'note', 86, ['#note']],
  ['on a link out of the book', 'web', 86, ['https://example.org']],
  ['on a paragraph inside a link', 'wrapped', 86, ['tap', 'turn 1']],
  ['on a picture inside a link', 'picture', 50, ['tap']],
  ['on a small picture that marks a note', 'mark', 50, ['#note']],
])('a tap %s does what the user expects', (_where, id, clientX, outcome) => {
  // Each tap inside a link is prevented, even one that only turns the page, or the browser would
  // follow the link itself.
  expect(tap(id, clientX)).toBe(id !== 'text')
  expect(log).toEqual(outcome)
})

test('a tap that takes a selection away turns no page', () => {
  isSelecting = true
  tap('text', 90)
  expect(log).toEqual([])
})

test('a selection is reported once when it is finished, by mouse or by keyboard, unless it was taken away', async () => {
  let selected: string | null = 'a'
  const arbiter = createSelectionArbiter({
    capture: () => selected,
    onFinished: (text) => log.push(text),
    onCleared: () => log.push('cleared'),
  })
  // This release is overtaken 100 ms later by a longer selection, and only "a word" may be
  // reported.
  arbiter.mouseUp()
  await vi.advanceTimersByTimeAsync(100)
  selected = 'a word'
  arbiter.selectionChange()
  arbiter.mouseUp()
  expect([arbiter.isPending, log]).toEqual([true, []])
  await vi.advanceTimersByTimeAsync(1000)
  expect([arbiter.isPending, log]).toEqual([false, ['a word']])

  arbiter.selectionChange()
  arbiter.mouseUp()
  await vi.advanceTimersByTimeAsync(210)
  // splice(1) takes out all but the first entry, so the log is back to one "a word" for the next
  // step. The same text counts again when it is selected again.
  expect([arbiter.isPending, log.splice(1)]).toEqual([false, ['a word']])
  arbiter.mouseUp()
  arbiter.cleared()
  await vi.advanceTimersByTimeAsync(1000)
  expect(log.splice(1)).toEqual(['cleared'])

  // The loop assigns the outer `selected`, which `capture` reads.
  for (selected of ['a word m', 'a word mo']) arbiter.selectionChange()
  await vi.advanceTimersByTimeAsync(300)
  selected = 'a word more' // while the report is on its way
  arbiter.selectionChange()
  // The late change does not start the wait anew: the report comes at 300 + 49 + 1 = 350 ms, with
  // the text as it is by then.
  await vi.advanceTimersByTimeAsync(49)
  expect(log).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(1)
  arbiter.selectionChange()
  arbiter.cleared()
  selected = null
  // With nothing selected, a release reports nothing and does not clear a second time.
  arbiter.mouseUp()
  await vi.advanceTimersByTimeAsync(1000)
  expect(log).toEqual(['a word', 'a word more', 'cleared'])
})
