// The setting whether the assistant may run commands at all. Each single one still needs the user's yes.

import { readSetting, saveSetting } from '../db/settings.ts'

const SETTING = 'agent_allow_bash'

/** Returns the setting, or false when it cannot be read. */
export async function readAllowBash(): Promise<boolean> {
  return (await readSetting(SETTING).catch(() => null)) === 'true'
}

export async function saveAllowBash(on: boolean): Promise<void> {
  await saveSetting(SETTING, String(on))
}
