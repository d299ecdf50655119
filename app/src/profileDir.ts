// The profile folder of the browser that draws our windows. The application stores nothing of its own there.

import { join } from 'node:path'
import { userConfigDir } from '@quillmere/core/paths.ts'

/** A development build has a folder of its own. */
export function profileDir(): string {
  return join(userConfigDir(), process.argv.includes('--dev') ? 'Quillmere-dev' : 'Quillmere')
}
