// The rename that is under way, noted in the database: if the application is killed, its next start finishes it.

import { readSetting, saveSetting } from '../../db/settings.ts'

const SETTING = 'wiki_begun_rename'

export interface BegunRename {
  root: string
  rel: string
  newRel: string
}

export async function readBegunRename(): Promise<BegunRename | null> {
  return JSON.parse((await readSetting(SETTING)) ?? 'null')
}

/**
 * Notes the rename that has begun, or null once it has ended, well or not. Never fails: a rename can do without its
 * note.
 */
export async function noteBegunRename(rename: BegunRename | null): Promise<void> {
  await saveSetting(SETTING, JSON.stringify(rename)).catch(() => {})
}
