/*
 * Drives the rename field as a user would: mounts it in a DOM container, types, presses a key,
 * then checks what reached the store and how often the field reported its end. The store's rename
 * action is replaced by a mock before each test. showField has to run first, since it creates the
 * root that the cleanup unmounts; type and press then work on the input it returns.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { toast } from 'sonner'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { FolderNameInput } from './FolderNameInput.tsx'

/**
 * Fails for a single name, so a test picks the failing path by what it types.
 */
const renameFolder = vi.fn(async (_id: string, name: string) => {
  if (name === 'Refused') throw new Error('database is locked')
})

let root: Root

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  renameFolder.mockClear()
  useInboxStore.setState({ renameFolder })
})

afterEach(() => {
  act(() => root.unmount())
  document.body.replaceChildren()
})

// After the title come the typed text, the key, the composing flag, the names the store should
// receive, and whether onDone is called. The folder is named "Lakes", so typing "Lakes" stores
// nothing yet still ends the renaming.
test.each([
  ['a new name is stored', 'Water', 'Enter', false, ['Water'], true],
  ['the old name changes nothing', 'Lakes', 'Enter', false, [], true],
  ['a name of spaces changes nothing', '  ', 'Enter', false, [], true],
  ['Escape changes nothing', 'Water', 'Escape', false, [], true],
  ['Enter in an input method does not end the renaming', 'hu', 'Enter', true, [], false],
])('renaming a folder: %s', async (_name, typed, key, isComposing, stored, ends) => {
  const { field, ended } = await showField()
  await type(field, typed)
  await press(field, key, isComposing)
  expect(renameFolder.mock.calls.map(([, name]) => name)).toEqual(stored)
  expect(ended).toHaveBeenCalledTimes(ends ? 1 : 0)
})

test('a notice tells why a folder could not be renamed', async () => {
  const notice = vi.spyOn(toast, 'error')
  const { field } = await showField()
  await type(field, 'Refused')
  await press(field, 'Enter')
  expect(notice).toHaveBeenCalledWith("Couldn't rename folder: database is locked")
})

async function showField() {
  const ended = vi.fn()
  root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () =>
    root.render(<FolderNameInput folder={{ id: 'f', name: 'Lakes', sortOrder: 0, createdAt: 1 }} onDone={ended} />),
  )
  return { field: document.querySelector('input') as HTMLInputElement, ended }
}

function type(field: HTMLInputElement, text: string) {
  return act(async () => {
    // Bypasses React's own setter, after which React would ignore the event.
    Reflect.set(HTMLInputElement.prototype, 'value', text, field)
    // React listens at the root container, so the event has to bubble to reach it.
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
}

function press(field: HTMLInputElement, key: string, isComposing = false) {
  return act(async () => {
    field.dispatchEvent(new KeyboardEvent('keydown', { key, isComposing, bubbles: true }))
  })
}
