/*
 * Checks what the user is told, and what is saved, when either key form of the settings panel is
 * submitted. Before each test the toast functions are replaced by ones that push their text into
 * `notices`, and a fresh React root is put into the document. A test renders through `show`, sends
 * a form by its place with `submit`, then compares notices, alerts and calls of the save
 * functions.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { toast } from 'sonner'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { Sheet } from '../../ui/index.ts'
import { ReaderSettingsPanel, type ReaderSettingsPanelProps } from './ReaderSettingsPanel.tsx'
import { ReaderSettingsSheet } from './ReaderSettingsSheet.tsx'

let root: Root
let notices: string[]

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  notices = []
  vi.spyOn(toast, 'success').mockImplementation((text) => notices.push(String(text)))
  vi.spyOn(toast, 'error').mockImplementation((text) => notices.push(String(text)))
  await i18n.changeLanguage('en')
  root = createRoot(document.body.appendChild(document.createElement('div')))
})

afterEach(() => {
  act(() => root.unmount())
  document.body.replaceChildren()
  vi.restoreAllMocks()
})

/**
 * `props` is spread last, so a test names just what differs from two filled drafts and readable
 * keys.
 */
function show(props: Partial<ReaderSettingsPanelProps>): void {
  act(() =>
    root.render(
      <Sheet open>
        <ReaderSettingsSheet>
          <ReaderSettingsPanel
            fontFamily=""
            fontSize={16}
            onFontFamily={() => {}}
            onFontSize={() => {}}
            apiKeyDraft="sk-1"
            proxyTokenDraft="sk-2"
            areKeysUnreadable={false}
            onApiKeyDraft={() => {}}
            onProxyTokenDraft={() => {}}
            onSaveApiKey={async () => {}}
            onSaveProxyToken={async () => {}}
            {...props}
          />
        </ReaderSettingsSheet>
      </Sheet>,
    ),
  )
}
/**
 * `requestSubmit()` fires the submit event even while the form's button is disabled, so the guard
 * inside the form is tested too.
 */
const submit = (place: number) => act(async () => document.querySelectorAll('form')[place]?.requestSubmit())

test.each([
  ['translation', 0, 'API key saved'],
  ['semantic search', 1, 'SiliconFlow API key saved'],
])('the %s key counts as saved only once it is stored', async (_name, place, saved) => {
  let attempt = Promise.withResolvers<void>()
  // Reads `attempt` when called, so the second submit waits on the promise assigned after the
  // first one was rejected.
  const save = () => attempt.promise
  show({ onSaveApiKey: save, onSaveProxyToken: save })

  await submit(place)
  expect(notices).toEqual([])
  await act(async () => attempt.reject(new Error('locked')))
  expect(notices).toEqual(["Couldn't save. See the console for details."])

  attempt = Promise.withResolvers()
  await submit(place)
  await act(async () => attempt.resolve())
  expect(notices.slice(1)).toEqual([saved])
})

test('a key that could not be read is not deleted by saving its empty field', async () => {
  const save = vi.fn(async () => {})
  show({ apiKeyDraft: '', areKeysUnreadable: true, onSaveApiKey: save, onSaveProxyToken: save })
  await submit(0)
  expect([save.mock.calls.length, document.querySelectorAll('[role="alert"]').length]).toEqual([0, 1])
  // The second draft is still "sk-2" from `show`, so this form may save although the keys are
  // unreadable.
  await submit(1)
  expect(save).toHaveBeenCalledOnce()
})
