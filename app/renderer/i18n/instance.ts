// The only translation instance. It is ready as soon as this module is loaded, so no screen waits for its texts.

import type { UiLanguage } from '@quillmere/core/language.ts'
import { createInstance } from 'i18next'
import { initReactI18next, useTranslation } from 'react-i18next'
import { invoke, isDesktop } from '../platform/index.ts'
import { NAMESPACES, translationResources } from './resources.ts'
import { detectInitialLanguage } from './startLanguage.ts'

export const i18n = createInstance()

i18n.on('languageChanged', applyDocumentLanguage)
i18n.on('languageChanged', syncUiLanguageToMain)

i18n.use(initReactI18next).init({
  resources: translationResources,
  ns: NAMESPACES,
  defaultNS: 'common',
  lng: detectInitialLanguage(),
  fallbackLng: 'zh',
  supportedLngs: ['zh', 'en'],
  // Screens show the result as plain text.
  interpolation: { escapeValue: false },
})

export function currentUiLanguage(): UiLanguage {
  return toUiLanguage(i18n.language)
}

/** Renders the component again when the language changes. Used as a screen's `key`, it mounts the screen again. */
export function useUiLanguage(): UiLanguage {
  return toUiLanguage(useTranslation().i18n.language)
}

function toUiLanguage(lang: string): UiLanguage {
  return lang === 'en' ? 'en' : 'zh'
}

function applyDocumentLanguage(lang: string): void {
  document.documentElement.lang = toUiLanguage(lang) === 'en' ? 'en' : 'zh-CN'
}

/** Tells the main process and the relay the language, since they have texts of their own. */
function syncUiLanguageToMain(lang: string): void {
  if (!isDesktop()) return
  const args = { lang: toUiLanguage(lang) }
  Promise.all([invoke('set_ui_language', args), invoke('relay_set_lang', args)]).catch((error) =>
    console.warn('[i18n] failed to sync ui_language to main process:', error),
  )
}
