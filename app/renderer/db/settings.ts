// Reads and writes the settings in the database, each a text under its key.

import { execute, select } from './query.ts'

export async function readSetting(key: string): Promise<string | null> {
  const [row] = await select<{ value: string }>('SELECT value FROM settings WHERE key = ?', [key])
  return row?.value ?? null
}

export async function saveSetting(key: string, value: string): Promise<void> {
  await execute(
    'INSERT INTO settings (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
    [key, value],
  )
}
