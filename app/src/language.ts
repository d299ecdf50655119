// The language in which the main process speaks to the user: Chinese until the interface says otherwise.

import type { UiLanguage } from '@quillmere/core/language.ts'

let current: UiLanguage = 'zh'

/** Returns English for "en" and Chinese for any other value. */
export function toUiLanguage(value: unknown): UiLanguage {
  return value === 'en' ? 'en' : 'zh'
}

export function setUiLanguage(language: UiLanguage): void {
  current = toUiLanguage(language)
}

export function isUiEn(): boolean {
  return current === 'en'
}

/** Returns the text in the user's language. Call this when a message is made, not earlier: the language may change. */
export function tr(zh: string, en: string): string {
  return isUiEn() ? en : zh
}
