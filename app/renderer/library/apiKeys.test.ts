/*
 * Checks what callers get, and what is left in storage, when the key ring holds a key, lacks it or
 * refuses access, with older copies in the settings table or under another account. `beforeEach`
 * resets the key ring. A test then fills it with accounts and settings rows, adds to `locked` the
 * accounts that should refuse, and compares the result with `keys`, `settingsRows` or `written`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { browserPlatform } from '../platform/browser.ts'
import { currentPlatform, setPlatform } from '../platform/index.ts'
import { getDashscopeApiKey, getDeepseekApiKey, hasLlmApiKey, saveApiKey } from './apiKeys.ts'
import { getSemanticSearchKey, saveSemanticSearchKey } from './semanticSearchKey.ts'
import { keys, locked, resetKeyRing, settingsRows, written } from './testing/testKeyRing.ts'
import { useTranslationStore } from './useTranslationStore.ts'

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await resetKeyRing()
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

// The columns after the name are the key ring's accounts, the locked ones, the key returned, and
// both stores afterwards.
test.each([
  ['moves to the key ring', {}, [], 'old', { deepseek: 'old' }, {}],
  ['gives way to one in the key ring', { deepseek: 'new' }, [], 'new', { deepseek: 'new' }, {}],
  ['stays while the key ring is locked', {}, ['deepseek'], 'old', {}, { deepseek_api_key: 'old' }],
])('a key in the settings table %s', async (_name, stored, refused, expected, keysAfter, rowsAfter) => {
  await resetKeyRing(stored, { deepseek_api_key: 'old' })
  for (const account of refused) locked.add(account)
  expect(await getDeepseekApiKey()).toBe(expected)
  expect(Object.fromEntries(keys)).toEqual(keysAfter)
  // Has to wait: when the key ring has the key, `readApiKey` returns without awaiting the deletion
  // of the old row.
  await vi.waitFor(async () => expect(await settingsRows()).toEqual(rowsAfter))
})

test('a key that cannot be read never counts as missing', async () => {
  const accounts = ['deepseek', 'siliconflow', 'dashscope']
  await resetKeyRing(Object.fromEntries(accounts.map((account) => [account, 'a'])))
  for (const account of accounts) locked.add(account)
  const { loadApiKey } = useTranslationStore.getState()
  const readers = [getDeepseekApiKey, getDashscopeApiKey, getSemanticSearchKey, loadApiKey]
  // Each reader must reject, because an empty text would tell the caller that no key is stored.
  for (const read of [...readers, () => hasLlmApiKey('deepseek')]) await expect(read()).rejects.toThrow('refused')
})

test.each([
  ['another account', { 'siliconflow-proxy': 'old' }, {}],
  ['the settings table', {}, { siliconflow_proxy_token: 'old' }],
])('the search key is copied from %s, and does not come back once it is deleted', async (_name, stored, rows) => {
  await resetKeyRing(stored, rows)
  // The entries are evaluated in order, so the stores are looked at after the read has finished
  // copying.
  expect([await getSemanticSearchKey(), keys.get('siliconflow'), await settingsRows()]).toEqual(['old', 'old', {}])
  await saveSemanticSearchKey('')
  expect(await getSemanticSearchKey()).toBe('')
})

test('an older search key never replaces one that could not be read', async () => {
  await resetKeyRing({ siliconflow: 'new', 'siliconflow-proxy': 'old' })
  locked.add('siliconflow')
  expect(await getSemanticSearchKey()).toBe('old')
  // Copying the old key here would overwrite the newer one, which is only unreadable.
  expect(written).toEqual([])
})

test('the error about a key that was not saved does not contain the key', async () => {
  locked.add('deepseek')
  const { setApiKey } = useTranslationStore.getState()
  // The ellipsis stands where the key was in the message.
  await expect(setApiKey('sk-secret')).rejects.toThrow('The key ring refused deepseek …')
  expect(useTranslationStore.getState().apiKey).toBe('')

  vi.unstubAllGlobals()
  const desktop = currentPlatform()
  setPlatform(browserPlatform)
  await expect(saveApiKey('deepseek', 'sk-secret')).rejects.toThrow('only available in the desktop app')
  // The platform is shared module state that `afterEach` does not put back.
  setPlatform(desktop)
})
