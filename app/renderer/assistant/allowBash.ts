// Whether the assistant may run commands at all. Each single one still needs the user's yes.

import { execute, select } from '../db/query.ts'

/** False also when it cannot be read. */
export async function readAllowBash(): Promise<boolean> {
  try {
    const [row] = await select<{ value: string }>("SELECT value FROM settings WHERE key = 'agent_allow_bash'")
    return row?.value === 'true'
  } catch {
    return false
  }
}

export async function saveAllowBash(on: boolean): Promise<void> {
  await execute(
    "INSERT INTO settings (key, value) VALUES ('agent_allow_bash', ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value",
    [String(on)],
  )
}
