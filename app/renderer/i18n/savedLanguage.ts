// Reads and writes the chosen language in the database, which is kept when the page's own storage is lost.

import type { UiLanguage } from '@quillmere/core/language.ts'
import { UI_LANGUAGE_KEY } from '@quillmere/core/language.ts'
import { select } from '../db/query.ts'
import { readSetting, saveSetting } from '../db/settings.ts'

export async function getUiLanguage(): Promise<UiLanguage | null> {
  const stored = await readSetting(UI_LANGUAGE_KEY)
  return stored === 'zh' || stored === 'en' ? stored : null
}

export async function saveUiLanguage(lang: UiLanguage): Promise<void> {
  await saveSetting(UI_LANGUAGE_KEY, lang)
}

export async function hasExistingLibrary(): Promise<boolean> {
  const [row] = await select<{ count: number }>(
    'SELECT (SELECT COUNT(*) FROM books) + (SELECT COUNT(*) FROM topics) AS count',
  )
  return (row?.count ?? 0) > 0
}
