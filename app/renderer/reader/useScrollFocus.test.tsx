/*
 * Checks which element holds the focus after a key press, when a scrolling text shares the page
 * with a button, a field and a dialog. Each row of the table names the attributes of the pane
 * around the text, the key, and the element that must have the focus in the end. Every case mounts
 * a new tree, so no focus or listener carries over.
 */
import { act, useRef } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useScrollFocus } from './useScrollFocus.ts'

let root: Root

function Text() {
  const scroller = useRef<HTMLDivElement>(null)
  useScrollFocus(scroller)
  // Without a tabIndex a div cannot take the focus from a script; -1 allows that and keeps it out
  // of the Tab order.
  return <div ref={scroller} id="text" tabIndex={-1} />
}

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
// Unmounting runs the cleanup of the hook, which removes its listener from the window. Otherwise
// the text of an earlier case would still answer the keys of the next.
afterEach(() => {
  act(() => root.unmount())
  document.body.replaceChildren()
})

test.each<[where: string, pane: object, key: KeyboardEventInit, holder: string]>([
  ['on a button', {}, { key: 'PageDown' }, 'text'],
  ['on a button that the key presses', {}, { key: ' ' }, 'button'],
  ['on a button, with a key for the browser', {}, { key: 'Home', altKey: true }, 'button'],
  ['in a field', {}, { key: 'PageDown' }, 'field'],
  ['in a dialog', {}, { key: 'PageDown' }, 'close'],
  ['in another pane', { 'data-keys-elsewhere': '' }, { key: 'PageDown' }, 'button'],
])('a page key goes to the text only if nothing else uses it: %s', (_where, pane, key, holder) => {
  act(() =>
    root.render(
      <>
        <button type="button" id="button" />
        <input id="field" />
        <div role="dialog">
          <button type="button" id="close" />
        </div>
        <div {...pane}>
          <Text />
        </div>
      </>,
    ),
  )
  // When the text should win, the key is pressed on the button; otherwise on the element that must
  // keep the focus.
  const pressed = document.getElementById(holder === 'text' ? 'button' : holder)
  pressed?.focus()
  // The event must bubble, since the hook listens on the window for keys pressed outside the text.
  pressed?.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true }))
  expect(document.activeElement?.id).toBe(holder)
})
