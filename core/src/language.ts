// The two languages in which every text of the program exists.

export type UiLanguage = 'zh' | 'en'

export interface BothLanguages {
  zh: string
  en: string
}

/** The setting that holds the user's choice. */
export const UI_LANGUAGE_KEY = 'ui_language'

export function normalizeUiLanguage(raw: unknown): UiLanguage {
  return raw === 'en' ? 'en' : 'zh'
}
