// Builds the interface when a file that it is made of is newer than the last build.

import { spawnSync } from 'node:child_process'
import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'

const ROOT = join(import.meta.dirname, '..')
const SOURCE_DIRS = ['app/renderer', 'core/src']
const SOURCE_FILES = ['app/vite.config.ts', 'app/moduleScripts.ts', 'shell/src/pageScripts.ts', 'package-lock.json']

export function buildInterface(): void {
  const built = modified('app/dist/index.html')
  if (built > 0 && sources().every((file) => modified(file) <= built)) return
  console.error('Building the interface …')
  const vite = join(ROOT, 'node_modules/vite/bin/vite.js')
  const { status } = spawnSync(process.execPath, [vite, 'build', '--logLevel', 'warn'], {
    cwd: join(ROOT, 'app'),
    stdio: ['ignore', 2, 2],
  })
  if (status !== 0) throw new Error('The interface could not be built')
}

/** Every start asks for them, so they are listed without patterns: those take ten times as long. */
function sources(): string[] {
  const below = (dir: string) => readdirSync(join(ROOT, dir), { recursive: true }).map((file) => `${dir}/${file}`)
  return [...SOURCE_FILES, ...SOURCE_DIRS.flatMap(below)]
}

function modified(file: string): number {
  return statSync(`${ROOT}/${file}`, { throwIfNoEntry: false })?.mtimeMs ?? 0
}
