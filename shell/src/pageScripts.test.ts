/*
 * Runs `guardPage` without a browser: a bare `EventTarget` serves as the window, and a stub names
 * the platform. Each call of `cancelledKeys` makes a new window, so guards from an earlier call do
 * not see its events.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { guardPage } from './pageScripts.ts'

afterEach(() => void vi.unstubAllGlobals())

function cancelledKeys(platform: string, chords: string[]): string[] {
  const window = new EventTarget()
  vi.stubGlobal('window', window)
  vi.stubGlobal('navigator', { platform })
  guardPage(false)
  return chords.filter((chord) => {
    const parts = chord.split('+')
    // The parts before the last become flags: `meta+alt+i` sets `metaKey` and `altKey`, with the
    // key `i` and the code `KeyI`.
    const modifiers = Object.fromEntries(parts.slice(0, -1).map((name) => [`${name}Key`, true]))
    const key = parts.at(-1) ?? ''
    const pressed = { key, code: `Key${key.toUpperCase()}` }
    const event = Object.assign(new Event('keydown', { cancelable: true }), pressed, modifiers)
    return !window.dispatchEvent(event)
  })
}

test("the browser's own keys are cancelled, and those that edit text on macOS are left alone", () => {
  const chords = ['alt+ArrowLeft', 'ctrl+e', 'ctrl+k', 'ctrl+h', 'ctrl+Tab', 'ctrl+y', 'ctrl+z']
  // The last two, `ctrl+y` and `ctrl+z`, must still reach the page.
  expect(cancelledKeys('Linux x86_64', chords)).toEqual(chords.slice(0, -2))
  const browserKeys = ['ctrl+Tab', 'meta+n', 'meta+,', 'meta+y', 'meta+alt+i']
  const editingKeys = ['alt+shift+ArrowRight', 'meta+h', 'meta+z']
  // `ctrl+Tab` is already among `chords`, so `slice(1)` keeps it from being pressed twice.
  expect(cancelledKeys('MacIntel', [...chords, ...browserKeys.slice(1), ...editingKeys])).toEqual(browserKeys)
})
