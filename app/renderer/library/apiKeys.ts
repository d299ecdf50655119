// The user's API keys, read and saved through the main process. Earlier releases kept some of them in the settings
// table: a key that is found only there moves to the key ring.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { execute } from '../db/query.ts'
import { readSetting } from '../db/settings.ts'
import { i18n } from '../i18n/index.ts'
import { invoke, isDesktop } from '../platform/index.ts'

/** The key ring's account and the settings row of earlier releases. */
export const DEEPSEEK_KEY = ['deepseek', 'deepseek_api_key'] as const

export class NoApiKeyError extends Error {
  override name = 'NoApiKeyError'
  /** Takes the provider's name as the user knows it. */
  constructor(provider: string) {
    super(i18n.t('app:ai.noApiKey', { provider }))
  }
}

/** Returns the stored key, or an empty text when there is none. Fails when the key ring cannot be read. */
export async function readApiKey(provider: string, legacySetting?: string): Promise<string> {
  if (!isDesktop()) return ''
  let key: string
  try {
    key = await invoke('get_api_key', { provider })
  } catch (error) {
    console.warn(`[apiKey] Keychain read failed (${provider}):`, error)
    const legacyKey = await readLegacyKey(legacySetting)
    if (legacyKey) return legacyKey
    throw error
  }
  if (key) {
    forgetLegacyKey(legacySetting).catch(() => {}) // the next read tries again
    return key
  }
  const legacyKey = await readLegacyKey(legacySetting)
  // A key that cannot be moved is found here again next time.
  if (legacyKey) await saveApiKey(provider, legacyKey, legacySetting).catch(() => {})
  return legacyKey
}

/** An empty key deletes the stored one. Fails unless the key ring has taken it. */
export async function saveApiKey(provider: string, key: string, legacySetting?: string): Promise<void> {
  try {
    await invoke('set_api_key', { provider, key })
  } catch (error) {
    throw withoutKey(error, key)
  }
  try {
    await forgetLegacyKey(legacySetting)
  } catch (error) {
    // The settings row does no harm beside a key in the key ring, but it would bring a deleted key back.
    if (!key) throw error
  }
}

export const getDeepseekApiKey = (): Promise<string> => readApiKey(...DEEPSEEK_KEY)
export const saveDeepseekApiKey = (key: string): Promise<void> => saveApiKey(DEEPSEEK_KEY[0], key, DEEPSEEK_KEY[1])

export const getDashscopeApiKey = (): Promise<string> => readApiKey('dashscope')
export const saveDashscopeApiKey = (key: string): Promise<void> => saveApiKey('dashscope', key)

/** Returns whether the chat model of that provider can be used. Fails when the key ring cannot be read. */
export async function hasLlmApiKey(provider: string): Promise<boolean> {
  return provider === 'deepseek' && (await getDeepseekApiKey()) !== ''
}

async function readLegacyKey(setting: string | undefined): Promise<string> {
  return (setting && (await readSetting(setting).catch(() => null))) ?? ''
}

async function forgetLegacyKey(setting: string | undefined): Promise<void> {
  if (setting) await execute('DELETE FROM settings WHERE key = ?', [setting])
}

/** Messages are shown and logged; a key never is. */
function withoutKey(error: unknown, key: string): Error {
  const message = messageOf(error)
  return new Error(key ? message.replaceAll(key, '…') : message)
}
