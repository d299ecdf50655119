// For tests: a desktop shell whose key ring is a map beside a real database.

import { vi } from 'vitest'
import { openTestDatabase } from '../../db/testing/testDatabase.ts'
import { browserPlatform } from '../../platform/browser.ts'
import { setPlatform } from '../../platform/index.ts'

export const database = await openTestDatabase()

/** The stored keys, by account. */
export const keys = new Map<string, string>()
/** Accounts whose next uses fail. */
export const locked = new Set<string>()
/** Every account that was written, in order. */
export const written: string[] = []

/** Starts over with these keys and these rows of the settings table. */
export async function resetKeyRing(stored: Record<string, string> = {}, rows: Record<string, string> = {}) {
  vi.stubGlobal('velto', {})
  keys.clear()
  locked.clear()
  written.length = 0
  for (const [account, key] of Object.entries(stored)) keys.set(account, key)
  await database.connection.execute('DELETE FROM settings')
  await database.insert(
    'settings',
    Object.entries(rows).map(([key, value]) => ({ key, value })),
  )
}

export async function settingsRows(): Promise<Record<string, unknown>> {
  return Object.fromEntries((await database.rows('settings')).map(({ key, value }) => [key, value]))
}

setPlatform({
  ...browserPlatform,
  openDatabase: async () => database.connection,
  async invoke(command, args) {
    const { provider, key } = (args ?? {}) as { provider: string; key?: string }
    if (command !== 'get_api_key' && command !== 'set_api_key') throw new Error(`no ${command}`)
    if (locked.has(provider)) throw new Error(`The key ring refused ${provider} ${key ?? ''}`)
    if (command === 'get_api_key') return (keys.get(provider) ?? '') as never
    written.push(provider)
    if (key) keys.set(provider, key)
    else keys.delete(provider)
    return null as never
  },
})
