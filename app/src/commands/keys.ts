// API keys, and the language in which the main process answers.

import {
  getApiKey,
  KEYRING_UNAVAILABLE,
  KeyringUnavailableError,
  setApiKey,
} from '@quillmere/core/keychain/keychain.ts'
import { optional, text } from '../arguments.ts'
import { setUiLanguage, toUiLanguage, tr } from '../language.ts'
import { registerCommand } from './registry.ts'

registerCommand('get_api_key', { provider: text }, ({ provider }) => getApiKey(provider).catch(failInUiLanguage))

registerCommand('set_api_key', { provider: text, key: optional(text) }, ({ provider, key = '' }) =>
  setApiKey(provider, key).catch(failInUiLanguage),
)

registerCommand('set_ui_language', { lang: toUiLanguage }, ({ lang }) => setUiLanguage(lang))

/**
 * Both key commands send their rejections here. Only the keyring failure is translated, and its
 * language is picked when the error arrives, not when the command is registered; the original
 * stays attached as the cause. Every other error is thrown on unchanged.
 */
export function failInUiLanguage(error: unknown): never {
  if (!(error instanceof KeyringUnavailableError)) throw error
  throw new Error(tr(KEYRING_UNAVAILABLE.zh, KEYRING_UNAVAILABLE.en), { cause: error })
}
