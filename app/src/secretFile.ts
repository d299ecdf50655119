// Stores secrets that the application creates, each in a file that only this user can read. Other programs rely on a
// secret once it exists, so a file that cannot be read is an error, never a reason to write a new one.

import { chmod, mkdir, readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { replaceFile } from '@quillmere/core/files/replaceFile.ts'

const ONLY_THIS_USER = 0o600

/** Returns null when there is no such file. */
export async function readSecret(path: string): Promise<string | null> {
  let secret: string
  try {
    secret = await readFile(path, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
  // A copied file may be readable by others. Some disks have no permissions; the secret is still usable there.
  await chmod(path, ONLY_THIS_USER).catch(() => {})
  return secret
}

export async function writeSecret(path: string, secret: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await replaceFile(path, secret, { mode: ONLY_THIS_USER })
}
