// The user's choice of language: read from the database at the start, changed by the language switch.

import type { UiLanguage } from '@quillmere/core/language.ts'
import { currentUiLanguage, i18n } from './instance.ts'
import { getUiLanguage, hasExistingLibrary, saveUiLanguage } from './savedLanguage.ts'
import { storeUiLanguageLocally } from './startLanguage.ts'

/** Counts the user's switches, so that a slow start-up load does not undo one. */
let switches = 0

export async function changeUiLanguage(lang: UiLanguage): Promise<void> {
  switches++
  await i18n.changeLanguage(lang)
  storeUiLanguageLocally(lang)
  try {
    await saveUiLanguage(lang)
  } catch (error) {
    console.error('[i18n] failed to persist ui_language:', error)
  }
}

/** Called once, when the shell has first rendered. */
export async function initUiLanguageFromDb(): Promise<void> {
  const switchesBefore = switches
  try {
    const saved = await getUiLanguage()
    const lang = saved ?? ((await hasExistingLibrary()) ? 'zh' : currentUiLanguage())
    if (switches > switchesBefore) return
    if (!saved) await saveUiLanguage(lang)
    if (switches > switchesBefore) return
    storeUiLanguageLocally(lang)
    if (lang !== currentUiLanguage()) await i18n.changeLanguage(lang)
  } catch (error) {
    console.error('[i18n] failed to load ui_language:', error)
  }
}
