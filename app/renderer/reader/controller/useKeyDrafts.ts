// The two API keys in the reading settings, as they are being typed.

import { useEffect, useState } from 'react'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { getSemanticSearchKey, saveSemanticSearchKey } from '../../library/semanticSearchKey.ts'
import { useTranslationStore } from '../../library/useTranslationStore.ts'

/** The time for which the settings stay open to say that a key was saved. */
export const SAVED_KEY_SHOW_MS = 1000

/**
 * Holds the drafts of the keys. A failure to store one is logged under `logName`, and the user is told `failureText`.
 */
export function useKeyDrafts(logName = 'reader', failureText: string = i18n.t('reader:settings.saveKeyFailed')) {
  const { apiKey, loadApiKey, setApiKey } = useTranslationStore()
  const [apiKeyDraft, setApiKeyDraft] = useState(apiKey)
  const [proxyTokenDraft, setProxyTokenDraft] = useState('')
  const [areKeysUnreadable, setAreKeysUnreadable] = useState(false)

  useEffect(() => {
    const searchKey = getSemanticSearchKey().then((key) => key && setProxyTokenDraft(key))
    Promise.all([loadApiKey(), searchKey]).catch((error) => {
      console.warn('[keychain] Failed to read API keys:', error)
      setAreKeysUnreadable(true)
    })
  }, [loadApiKey])
  useEffect(() => setApiKeyDraft(apiKey), [apiKey])

  async function orSayWhy(saving: Promise<void>, provider: string): Promise<void> {
    try {
      await saving
    } catch (error) {
      console.error(`[${logName}] failed to save ${provider} API key:`, error)
      toast.error(failureText)
      throw error
    }
  }

  return {
    apiKeyDraft,
    setApiKeyDraft,
    proxyTokenDraft,
    setProxyTokenDraft,
    areKeysUnreadable,
    saveApiKey: () => orSayWhy(setApiKey(apiKeyDraft), 'DeepSeek'),
    handleSaveProxyToken: () => orSayWhy(saveSemanticSearchKey(proxyTokenDraft), 'SiliconFlow'),
  }
}
