// The two API keys in the reading settings, as they are being typed.

import { useEffect, useState } from 'react'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { getSemanticSearchKey, saveSemanticSearchKey } from '../../library/semanticSearchKey.ts'
import { useTranslationStore } from '../../library/useTranslationStore.ts'

export function useKeyDrafts() {
  const { apiKey, loadApiKey, setApiKey } = useTranslationStore()
  const [apiKeyDraft, setApiKeyDraft] = useState(apiKey)
  const [proxyTokenDraft, setProxyTokenDraft] = useState('')

  useEffect(() => {
    loadApiKey().catch((error) => console.warn('[keychain] Failed to read API key:', error))
    void getSemanticSearchKey().then((key) => key && setProxyTokenDraft(key))
  }, [loadApiKey])
  useEffect(() => setApiKeyDraft(apiKey), [apiKey])

  return {
    ...{ apiKeyDraft, setApiKeyDraft, proxyTokenDraft, setProxyTokenDraft },
    saveApiKey: () => orSayWhy(setApiKey(apiKeyDraft), 'DeepSeek'),
    handleSaveProxyToken: () => orSayWhy(saveSemanticSearchKey(proxyTokenDraft), 'SiliconFlow'),
  }
}

async function orSayWhy(saving: Promise<void>, provider: string): Promise<void> {
  try {
    await saving
  } catch (error) {
    console.error(`[reader] failed to save ${provider} API key:`, error)
    toast.error(i18n.t('reader:settings.saveKeyFailed'))
    throw error
  }
}
