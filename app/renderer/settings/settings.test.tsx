// How the two dialogs treat the user's keys, and how long a pairing code is valid.

import type { PairingCode } from '@quillmere/core/bridge/commands.ts'
import { act, type ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { toast } from 'sonner'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '../i18n/index.ts'
import { database, keys, locked, resetKeyRing, settingsRows, written } from '../library/testing/testKeyRing.ts'
import { currentPlatform, setPlatform } from '../platform/index.ts'
import { TooltipProvider } from '../ui/index.ts'
import { ApiKeySettingsDialog } from './ApiKeySettingsDialog.tsx'
import { OnboardingKeysDialog } from './OnboardingKeysDialog.tsx'
import { RelayPairingPanel } from './RelayPairingPanel.tsx'

/**
 * Renders the real dialogs and the pairing panel into the document and works them as a user would,
 * by typing and pressing buttons. Keys and settings come from a test key ring, where `locked`
 * makes access to a key fail and `written` records the writes. Each test starts with a fresh root,
 * an emptied key ring and empty local storage, so the order of the tests does not matter to them.
 */
let root: Root

beforeEach(async () => {
  // React expects this flag where `act` is used, and warns without it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // Failures are provoked below, and their logs would clutter the output. The calls are still
  // recorded, and one test inspects them.
  for (const method of ['warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {})
  vi.spyOn(toast, 'success')
  vi.spyOn(toast, 'error')
  // The onboarding dialog stores its flag here. A flag left by one test would keep the dialog
  // closed in the next.
  localStorage.clear()
  // The tests find buttons and messages by their English text.
  await i18n.changeLanguage('en')
  await resetKeyRing()
  root = createRoot(document.body.appendChild(document.createElement('div')))
})

afterEach(async () => {
  // Unmounting comes first, so that the effects clean up while the document and the mocks are
  // still in place.
  await act(async () => root.unmount())
  document.body.replaceChildren()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * The async `act` also lets promises that are already settled take effect before the test goes on.
 */
const show = (content: ReactNode) => act(async () => root.render(<TooltipProvider>{content}</TooltipProvider>))
const field = (id: string) => document.getElementById(id) as HTMLInputElement
/**
 * Compares the whole text, so `Copy` does not find a button with a longer name.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name) as HTMLButtonElement
const press = (name: string) => act(async () => button(name).click())

async function openSettings() {
  const onOpenChange = vi.fn()
  await show(<ApiKeySettingsDialog open onOpenChange={onOpenChange} />)
  // A field is read-only while its key is being read, so none may be left before a test types.
  await vi.waitFor(() => expect(document.querySelectorAll('input[type=password][readonly]')).toHaveLength(0))
  return onOpenChange
}

/**
 * React notes each value that is set through the input element itself and would then see no change
 * in the event. The setter of the prototype goes past that, so the event counts as typing.
 */
function type(id: string, text: string) {
  const input = field(id)
  const write = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set
  return act(async () => {
    write?.call(input, text)
    input.dispatchEvent(new Event('input', { bubbles: true }))
  })
}

test('only the keys that were changed are written, trimmed', async () => {
  await resetKeyRing({ deepseek: 'sk-a', siliconflow: 'sk-b', tavily: 'tvly-c', bocha: 'sk-d' })
  const onOpenChange = await openSettings()
  await type('deepseek-api-key', ' sk-new ')
  await type('tavily-api-key', '')
  await type('bocha-api-key', 'sk-d ')
  await press('Save')
  // `tavily` counts as written because emptying a field deletes its key, which is why it is
  // missing from the second part. `bocha` is not written: `sk-d ` without its space equals the
  // stored key. The names are sorted, so the order of writing is left open.
  expect([written.sort(), Object.fromEntries(keys)]).toEqual([
    ['deepseek', 'tavily'],
    { deepseek: 'sk-new', siliconflow: 'sk-b', bocha: 'sk-d' },
  ])
  expect([vi.mocked(toast.success).mock.calls, onOpenChange.mock.calls]).toEqual([[['API key saved']], [[false]]])
})

test('a key that could not be read shows that, and saving does not change it', async () => {
  await resetKeyRing({ deepseek: 'sk-a', tavily: 'tvly-b' })
  // Locked before the dialog opens, so that the reading fails.
  locked.add('deepseek')
  await openSettings()
  expect(field('deepseek-api-key').closest('div')?.textContent).toBe(
    "Couldn't read the stored key. Leave this empty to keep it.",
  )
  // With the lock gone a write would succeed, so the key survives only because none is attempted.
  locked.clear()
  await type('deepseek-api-key', 'x')
  // The field was touched but ends empty. For a key that was read this would mean deletion; for an
  // unreadable one it means no change.
  await type('deepseek-api-key', '')
  await press('Save')
  expect([keys.get('deepseek'), written, vi.mocked(toast.success).mock.calls]).toEqual(['sk-a', [], []])
})

test('a key that is not saved keeps the dialog open, and the next attempt writes only that one', async () => {
  const onOpenChange = await openSettings()
  await type('dashscope-api-key', 'sk-a')
  await type('bocha-api-key', 'sk-b')
  // Locked after the reading, so that only the write of this key fails.
  locked.add('bocha')
  await press('Save')
  expect([vi.mocked(toast.error).mock.calls, onOpenChange.mock.calls]).toEqual([
    [["Couldn't save. See the console for details."]],
    [],
  ])
  expect(field('bocha-api-key').getAttribute('aria-invalid')).toBe('true')
  // The typed key must not reach the log as part of an error message.
  expect(JSON.stringify(vi.mocked(console.error).mock.calls.map(String))).not.toContain('sk-b')
  locked.clear()
  await press('Save')
  // `written` covers both attempts. `dashscope` appears once, so the second attempt did not write
  // it again.
  expect([written, onOpenChange.mock.calls]).toEqual([['dashscope', 'bocha'], [[false]]])
})

test('the permission to run commands shows what is stored when it could not be changed', async () => {
  // The second argument fills the settings table, where this permission is kept apart from the
  // keys.
  await resetKeyRing({}, { agent_allow_bash: 'true' })
  await openSettings()
  const permission = document.querySelector('[role=switch]') as HTMLElement
  const isOn = () => permission.getAttribute('aria-checked')
  await vi.waitFor(() => expect(isOn()).toBe('true'))
  // Only the next statement fails: the first click cannot be saved, the second one can.
  vi.spyOn(database.connection, 'execute').mockRejectedValueOnce(new Error('disk full'))
  await act(async () => permission.click())
  // The switch is on again because the component reads the stored value after the failure. The
  // toast is awaited as well, since the switch was already on before the click.
  await vi.waitFor(() => expect([isOn(), vi.mocked(toast.error).mock.calls.length]).toEqual(['true', 1]))
  await act(async () => permission.click())
  await vi.waitFor(async () => expect(await settingsRows()).toEqual({ agent_allow_bash: 'false' }))
  expect(isOn()).toBe('false')
})

test.each([
  ['neither key', {}, true],
  ['only the search key', { siliconflow: 'sk-a' }, false],
  ['only the chat key', { deepseek: 'sk-a' }, false],
])('the first start asks for keys only when both are missing: %s', async (_name, stored, isAsked) => {
  await resetKeyRing(stored)
  const onOpenSettings = vi.fn()
  const dialog = () => document.querySelector('[role=dialog]')
  await show(<OnboardingKeysDialog onOpenSettings={onOpenSettings} />)
  // Gives the key lookups time to finish. Where no dialog is expected, there is nothing to wait
  // for that would show the end of the check.
  await act(async () => new Promise((resolve) => setTimeout(resolve, 20)))
  expect(Boolean(dialog())).toBe(isAsked)
  if (!isAsked) return
  await press('Go to Settings')
  expect(onOpenSettings).toHaveBeenCalledOnce()
  expect(localStorage.getItem('velto.onboarding.keys.seen')).toBe('1')
})

test('a pairing code can be copied until it expires, and stays when a new one cannot be fetched', async () => {
  // The faked clock starts at 1,000,000 ms, so the first code below is valid for 60,000 ms.
  vi.useFakeTimers({ now: 1_000_000 })
  // Taken in this order by the first request, the retry and the two presses of the button for a
  // new code.
  const answers: Array<PairingCode | Error> = [
    new Error('no network'),
    { code: 'AAAA', expires_at: 1_060_000 },
    new Error('no network'),
    { code: 'BBBB', expires_at: 1_000_000 },
  ]
  const desktop = currentPlatform()
  setPlatform({
    ...desktop,
    async invoke(command) {
      // Other commands, such as the question for the relay status, fail. The panel logs that and
      // goes on.
      if (command !== 'relay_request_pairing_code') throw new Error('not now')
      const answer = answers.shift()
      if (answer instanceof Error) throw answer
      return answer as never
    },
  })
  const code = () => [document.querySelector('output')?.textContent, button('Copy').disabled]

  await show(<RelayPairingPanel />)
  expect(document.body.textContent).toContain("Couldn't get a pairing code: no network · Retry")
  await press('Retry')
  expect(code()).toEqual(['AAAA', false])
  await press('Generate new code')
  expect([code(), vi.mocked(toast.error).mock.calls.length]).toEqual([['AAAA', false], 1])
  // Moves the clock to 1,060,000, exactly the end of the first code, which already counts as
  // expired.
  await act(async () => vi.advanceTimersByTime(60_000))
  expect(code()).toEqual(['AAAA', true])
  await press('Generate new code')
  // The second code ended at 1,000,000 and is therefore expired on arrival.
  expect([code(), document.body.textContent?.includes('Expired')]).toEqual([['BBBB', true], true])
  setPlatform(desktop)
})
