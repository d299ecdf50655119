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
    const modifiers = Object.fromEntries(parts.slice(0, -1).map((name) => [`${name}Key`, true]))
    const event = Object.assign(new Event('keydown', { cancelable: true }), { key: parts.at(-1) }, modifiers)
    return !window.dispatchEvent(event)
  })
}

test("the browser's own keys are cancelled, and those that edit text on macOS are left alone", () => {
  const chords = ['alt+ArrowLeft', 'ctrl+e', 'ctrl+k', 'ctrl+h', 'ctrl+Tab', 'ctrl+z']
  expect(cancelledKeys('Linux x86_64', chords)).toEqual(chords.slice(0, -1))
  expect(cancelledKeys('MacIntel', [...chords, 'alt+shift+ArrowRight', 'meta+h', 'meta+n', 'meta+z'])).toEqual([
    'ctrl+Tab',
    'meta+n',
  ])
})
