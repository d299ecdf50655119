/*
 * Drives the picker through its search field, as a user at the keyboard would, and checks which
 * callbacks run. Every case mounts a picker with the same topics in a fresh root, types a text,
 * sends its keys in order and compares the recorded calls with the expected ones.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '../i18n/index.ts'
import { TopicPicker } from './TopicPicker.tsx'

let root: Root

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  Element.prototype.scrollIntoView = () => {}
  await i18n.changeLanguage('en')
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  act(() => root.unmount())
  document.body.replaceChildren()
})

/**
 * The titles overlap on purpose: "stor" finds one topic, "ener" finds two without being a title,
 * and "energy" finds two and is the title of one.
 */
const topics = ['Energy', 'Energy storage', 'Lakes'].map((title) => ({ rel: title, title, status: '未解答' as const }))

// The arrow keys stop at the ends. For "ener" the choices are Energy, Energy storage and the new
// topic, with index 2 marked at first, so Down, Up, Up goes 2, 2, 1, 0.
test.each([
  ['Enter takes the only topic found', 'stor', ['Enter'], ['pick Energy storage']],
  ['Enter chooses nothing when several topics are found and one has the typed title', 'energy', ['Enter'], []],
  ['Enter creates a topic when no topic has the typed title', 'ener', ['Enter'], ['create ener']],
  ['Enter creates a topic when none is found', ' Solar ', ['Enter'], ['create Solar']],
  [
    'Enter takes the topic that the arrow keys have reached',
    'ener',
    ['ArrowDown', 'ArrowUp', 'ArrowUp', 'Enter'],
    ['pick Energy'],
  ],
  ['Enter does nothing while nothing is typed', '', ['Enter'], []],
  [
    'the arrow keys and Enter belong to the input method while it composes text',
    'ener',
    ['composing ArrowDown', 'composing Enter', 'Enter'],
    ['create ener'],
  ],
  [
    'the last choice takes the source out of its topic',
    '',
    ['ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter'],
    ['detach'],
  ],
])('%s', (_name, typed, keys, expected) => {
  const chosen: string[] = []
  act(() =>
    root.render(
      <TopicPicker
        topics={topics}
        onPick={(rel) => chosen.push(`pick ${rel}`)}
        onCreate={(title) => chosen.push(`create ${title}`)}
        onDetach={() => chosen.push('detach')}
      />,
    ),
  )
  const field = document.querySelector('input') as HTMLInputElement
  act(() => {
    // React overrides `value` on the element to track it. The prototype's setter bypasses that, so
    // the input event counts as a change.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, typed)
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
  for (const pressed of keys) {
    const key = pressed.replace('composing ', '')
    const options = { key, isComposing: key !== pressed, bubbles: true, cancelable: true }
    // Each key gets its own `act`, so that the next one meets the state rendered after it.
    act(() => void field.dispatchEvent(new KeyboardEvent('keydown', options)))
  }
  expect(chosen).toEqual(expected)
})
