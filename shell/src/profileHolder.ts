// A profile serves one browser at a time. When the application was killed, its browser may still be ending while the
// next start begins: the new browser then hands its window over to the old one, and both end.

import { existsSync, readlinkSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

const PATIENCE_MS = 20_000
const POLL_MS = 50

/** Names the browser that uses the profile now. Null when there is none. */
export function profileHolder(profileDir: string): string | null {
  if (process.platform === 'win32') return existsSync(join(profileDir, 'lockfile')) ? 'lockfile' : null
  try {
    const holder = readlinkSync(join(profileDir, 'SingletonLock')) // the machine's name and the process, as in "desk-4711"
    process.kill(Number(holder.slice(holder.lastIndexOf('-') + 1)), 0)
    return holder
  } catch {
    return null // no browser has run, or it has ended
  }
}

/** Resolves with false if this browser keeps the profile for too long. */
export async function profileReleased(profileDir: string, holder: string): Promise<boolean> {
  const giveUpAt = Date.now() + PATIENCE_MS
  while (profileHolder(profileDir) === holder) {
    if (Date.now() > giveUpAt) return false
    await sleep(POLL_MS)
  }
  return true
}
