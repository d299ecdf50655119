// The language of the first frame. The database answers too late for that, so the page keeps a copy of the choice.

import type { UiLanguage } from '@quillmere/core/language.ts'

const STORAGE_KEY = 'ui_language'

export function detectInitialLanguage(): UiLanguage {
  try {
    const stored = localStorage.getItem(STORAGE_KEY)
    if (stored === 'zh' || stored === 'en') return stored
    // Whoever used the program before it spoke English goes on reading Chinese.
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
    // Costs at most one frame in the other language at the next start.
  }
}

function browserUiLanguage(): UiLanguage {
  return navigator.language?.toLowerCase().startsWith('zh') ? 'zh' : 'en'
}
