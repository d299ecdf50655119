// The services for which the user can enter a key, in the order of the settings dialog.

import type { ServiceName } from '@quillmere/core/services.ts'
import { i18n } from '../i18n/index.ts'
import { DEEPSEEK_KEY, readApiKey, saveApiKey, saveDashscopeApiKey } from '../library/apiKeys.ts'
import { getSemanticSearchKey, saveSemanticSearchKey } from '../library/semanticSearchKey.ts'
import { useTranslationStore } from '../library/useTranslationStore.ts'

export interface KeyProvider {
  readonly id: string
  label(): string
  description(): string
  placeholder(): string
  readonly isRequired: boolean
  /** The service's page on which the user gets a key. */
  readonly console: ServiceName
  /** Resolves to an empty text when no key is stored. Rejects when the key ring cannot be read. */
  find(): Promise<string>
  /** An empty key deletes the stored one. */
  save(key: string): Promise<void>
}

export const KEY_PROVIDERS: readonly KeyProvider[] = [
  {
    id: 'deepseek-api-key',
    label: () => 'DeepSeek API Key',
    description: () => i18n.t('settings:apiSettings.deepseekDesc'),
    placeholder: () => 'sk-…',
    isRequired: true,
    console: 'deepseekConsole',
    find: () => readApiKey(...DEEPSEEK_KEY),
    save: (key) => useTranslationStore.getState().setApiKey(key),
  },
  {
    id: 'siliconflow-api-key',
    label: () => i18n.t('settings:apiSettings.siliconflowLabel'),
    description: () => i18n.t('settings:apiSettings.siliconflowDesc'),
    placeholder: () => 'sk-…',
    isRequired: true,
    console: 'siliconflowConsole',
    find: getSemanticSearchKey,
    save: saveSemanticSearchKey,
  },
  {
    id: 'dashscope-api-key',
    label: () => i18n.t('settings:apiSettings.dashscopeLabel'),
    description: () => i18n.t('settings:apiSettings.dashscopeDesc'),
    placeholder: () => i18n.t('settings:apiSettings.dashscopePlaceholder'),
    isRequired: false,
    console: 'dashscopeConsole',
    find: () => readApiKey('dashscope'),
    save: saveDashscopeApiKey,
  },
  {
    id: 'tavily-api-key',
    label: () => 'Tavily API Key',
    description: () => i18n.t('settings:apiSettings.tavilyDesc'),
    placeholder: () => 'tvly-…',
    isRequired: false,
    console: 'tavilyConsole',
    ...keptAs('tavily', 'tavily_api_key'),
  },
  {
    id: 'bocha-api-key',
    label: () => i18n.t('settings:apiSettings.bochaLabel'),
    description: () => i18n.t('settings:apiSettings.bochaDesc'),
    placeholder: () => 'sk-…',
    isRequired: false,
    console: 'bochaConsole',
    ...keptAs('bocha', 'bocha_api_key'),
  },
]

function keptAs(provider: string, legacySetting: string): Pick<KeyProvider, 'find' | 'save'> {
  return {
    find: () => readApiKey(provider, legacySetting),
    save: (key) => saveApiKey(provider, key, legacySetting),
  }
}
