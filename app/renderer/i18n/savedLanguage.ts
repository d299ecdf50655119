// The choice of language in the database, where it outlives the page's own storage.

import type { UiLanguage } from '@quillmere/core/language.ts'
import { getDb } from '../db/index.ts'
import { isDesktop } from '../platform/index.ts'

export async function getUiLanguage(): Promise<UiLanguage | null> {
  if (!isDesktop()) return null
  const db = await getDb()
  const [row] = await db.select<{ value: string }>("SELECT value FROM settings WHERE key = 'ui_language'")
  return row?.value === 'zh' || row?.value === 'en' ? row.value : null
}

export async function saveUiLanguage(lang: UiLanguage): Promise<void> {
  if (!isDesktop()) return
  const db = await getDb()
  await db.execute(
    "INSERT INTO settings (key, value) VALUES ('ui_language', ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value",
    [lang],
  )
}

export async function hasExistingLibrary(): Promise<boolean> {
  if (!isDesktop()) return false
  const db = await getDb()
  const [row] = await db.select<{ count: number }>(
    'SELECT (SELECT COUNT(*) FROM books) + (SELECT COUNT(*) FROM topics) AS count',
  )
  return (row?.count ?? 0) > 0
}
