import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { toast } from 'sonner'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { Sheet } from '../../ui/index.ts'
import { ReaderSettingsPanel } from './ReaderSettingsPanel.tsx'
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

test.each([
  ['translation', 0, 'API key saved'],
  ['semantic search', 1, 'SiliconFlow API key saved'],
])('the %s key counts as saved only once it is stored', async (_name, place, saved) => {
  let attempt = Promise.withResolvers<void>()
  const save = () => attempt.promise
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
            onApiKeyDraft={() => {}}
            onProxyTokenDraft={() => {}}
            onSaveApiKey={save}
            onSaveProxyToken={save}
          />
        </ReaderSettingsSheet>
      </Sheet>,
    ),
  )
  const submit = () => act(async () => document.querySelectorAll('form')[place]?.requestSubmit())

  await submit()
  expect(notices).toEqual([])
  await act(async () => attempt.reject(new Error('locked')))
  expect(notices).toEqual(["Couldn't save. See the console for details."])

  attempt = Promise.withResolvers()
  await submit()
  await act(async () => attempt.resolve())
  expect(notices.slice(1)).toEqual([saved])
})
