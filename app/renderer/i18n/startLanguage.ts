// Finds the language of the first frame. The database would reply too late, so the page's storage has a copy.

import type { UiLanguage } from '@quillmere/core/language.ts'

const STORAGE_KEY = 'ui_language'

export function detectInitialLanguage(): UiLanguage {
  try {
    const stored = localStorage.getItem(STORAGE_KEY)
    if (stored === 'zh' || stored === 'en') return stored
    // People who used the program before it had English texts keep the Chinese ones.
    if (localStorage.length > 0) return 'zh'
  } catch {
    // Storage that cannot be read counts as empty.
  }
  return browserUiLanguage()
}

export function storeUiLanguageLocally(lang: UiLanguage): void {
  try {
    localStorage.setItem(STORAGE_KEY, lang)
  } catch {
    // A lost copy costs at most one frame in the other language at the next start.
  }
}

function browserUiLanguage(): UiLanguage {
  return navigator.language?.toLowerCase().startsWith('zh') ? 'zh' : 'en'
}
