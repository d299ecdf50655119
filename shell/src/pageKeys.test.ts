// @vitest-environment jsdom

import { expect, test } from 'vitest'
import { guardPage } from './pageScripts.ts'

test("the browser's own keys are cancelled also where a field keeps its keys from the rest of the page", () => {
  guardPage(false)
  const field = document.body.appendChild(document.createElement('input'))
  // A listener that waits for the event to bubble up to the window would never see it, so the
  // guard has to act before the field does.
  field.addEventListener('keydown', (event) => event.stopPropagation())
  // `dispatchEvent` returns false once a listener has prevented the default, which works only for
  // a cancelable event.
  const isCancelled = (key: string, ctrlKey = false) =>
    !field.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey, bubbles: true, cancelable: true }))
  expect([isCancelled('F5'), isCancelled('s', true), isCancelled('s')]).toEqual([true, true, false])
})
