// What the keys do in the kit's text fields and in the sidebar.

import { act, type ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { RenameField } from './RenameField.tsx'
import { SearchField } from './SearchField.tsx'
import { Sidebar } from './Sidebar.tsx'

/**
 * Drives the real components in a DOM with synthetic events and checks what they report to their
 * callers. Each test renders through show, which returns the first input, then acts through press
 * and type; all of these wrap their work in act, so React has finished updating before the next
 * expectation. The root is shared and made anew for each test.
 */
let root: Root

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  root = createRoot(document.body.appendChild(document.createElement('div')))
})

afterEach(() => {
  // Unmounting comes before the body is emptied, so that effects clean up, including listeners
  // outside the root.
  act(() => root.unmount())
  document.body.replaceChildren()
})

function show(content: ReactNode): HTMLInputElement {
  act(() => root.render(content))
  return document.querySelector('input') as HTMLInputElement
}

function press(target: EventTarget, key: string, more: KeyboardEventInit = {}) {
  act(() => void target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more })))
}

function type(field: HTMLInputElement, text: string) {
  // React remembers the last value set on the input itself and ignores an input event that brings
  // no change. The prototype's setter goes past that record, so the event below counts as typing.
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, text)
  act(() => void field.dispatchEvent(new Event('input', { bubbles: true })))
}

test.each([
  ['Enter keeps the new name', 'Water ', (field: HTMLInputElement) => press(field, 'Enter'), ['Water']],
  ['leaving the field keeps it too', 'Water', (field: HTMLInputElement) => act(() => field.blur()), ['Water']],
  ['Escape drops it', 'Water', (field: HTMLInputElement) => press(field, 'Escape'), [null]],
  ['a name of spaces is dropped', '  ', (field: HTMLInputElement) => press(field, 'Enter'), [null]],
  ['the old name changes nothing', 'Lakes', (field: HTMLInputElement) => press(field, 'Enter'), [null]],
  [
    'Enter and Escape in an input method do not end it',
    'hu',
    (field: HTMLInputElement) => {
      press(field, 'Enter', { isComposing: true })
      press(field, 'Escape', { isComposing: true })
    },
    [],
  ],
])('renaming: %s', (_name, typed, end, expected) => {
  // Collects each report: a string is a new name, null a dropped edit, and an empty list means the
  // edit goes on.
  const outcomes: Array<string | null> = []
  // The field goes away once it is done, as in a list, and that blurs it.
  const field = show(<RenameField label="Name" value="Lakes" onDone={(name) => outcomes.push(name)} />)
  expect(document.activeElement).toBe(field)
  type(field, typed)
  end(field)
  // A second report caused by this blur would make the list too long. The input method case skips
  // it, because its field is still being edited and leaving would keep 'hu'.
  if (expected.length > 0) act(() => field.blur())
  expect(outcomes).toEqual(expected)
})

test('renaming: a name that is refused stays in the field with the reason, and leaving then drops it', async () => {
  const outcomes: Array<string | null> = []
  async function onDone(name: string | null) {
    outcomes.push(name)
    // A null passes through as null, which is no refusal; 'Water' yields the message.
    return name && 'The disk is full'
  }
  const validate = (name: string) => (name === 'Birds' ? 'Taken' : null)
  const field = show(<RenameField label="Name" value="Lakes" validate={validate} onDone={onDone} />)
  const reason = () => document.querySelector('[role="alert"]')?.textContent

  type(field, 'Birds ')
  press(field, 'Enter')
  // 'Birds ' is refused as 'Birds', so the name is trimmed before validate sees it, and onDone is
  // not called.
  expect([reason(), outcomes]).toEqual(['Taken', []])
  type(field, 'Water')
  press(field, 'Enter')
  // The answer is still pending here: the old reason is gone and the field is locked.
  expect([reason(), field.disabled]).toEqual([undefined, true])
  // Lets the promise from onDone settle and React render the result.
  await act(async () => {})
  expect([reason(), field.value, document.activeElement]).toEqual(['The disk is full', 'Water', field])
  await act(async () => field.blur())
  expect(outcomes).toEqual(['Water', null])
})

test('Escape empties a search before it reaches the window', () => {
  const reached = vi.fn()
  const changed = vi.fn()
  const field = (value: string) => (
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for the dialog around the field
    <div onKeyDown={reached}>
      <SearchField label="Search" clearLabel="Clear" value={value} onValueChange={changed} />
    </div>
  )
  press(show(field('lake')), 'Escape')
  // The field handles the first Escape itself; once the value is empty, the next one reaches the
  // element around it.
  expect([changed.mock.calls, reached.mock.calls.length]).toEqual([[['']], 0])
  press(show(field('')), 'Escape')
  expect([changed.mock.calls.length, reached.mock.calls.length]).toEqual([1, 1])
})

test('Control+B and Command+B fold the sidebar, other keys do not', () => {
  const changes: boolean[] = []
  show(
    <Sidebar
      open
      onOpenChange={(open) => changes.push(open)}
      width="236px"
      railWidth="72px"
      toggleLabel="Collapse"
      toggleHint="Collapse"
    />,
  )
  press(window, 'b')
  press(window, 'b', { ctrlKey: true, shiftKey: true })
  const editor = document.body.appendChild(document.createElement('div'))
  // The editor takes the key before it bubbles to the window, so the sidebar must leave it alone.
  editor.addEventListener('keydown', (makesBold) => makesBold.preventDefault())
  press(editor, 'b', { ctrlKey: true })
  expect(changes).toEqual([])
  press(window, 'b', { ctrlKey: true })
  press(window, 'B', { metaKey: true })
  // Both are false because open stays true here: the sidebar asks for a change and leaves it to
  // the caller.
  expect(changes).toEqual([false, false])
})
