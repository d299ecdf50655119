// The folder in which the browser behind our windows keeps what it remembers. Nothing of the application's own lies there.

import { join } from 'node:path'
import { userConfigDir } from '@quillmere/core/paths.ts'

/** A development build has a folder of its own. */
export function profileDir(): string {
  return join(userConfigDir(), process.argv.includes('--dev') ? 'Quillmere-dev' : 'Quillmere')
}
