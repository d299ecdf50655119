// Builds the interface when a file that it is made of is newer than the last build.

import { spawnSync } from 'node:child_process'
import { globSync, statSync } from 'node:fs'
import { join } from 'node:path'

const ROOT = join(import.meta.dirname, '..')
const SOURCES = ['app/renderer/**/*', 'app/vite.config.ts', 'core/src/**/*', 'package-lock.json']

export function buildInterface(): void {
  const built = modified('app/dist/index.html')
  if (built > 0 && globSync(SOURCES, { cwd: ROOT }).every((file) => modified(file) <= built)) return
  console.error('Building the interface …')
  const vite = join(ROOT, 'node_modules/vite/bin/vite.js')
  const { status } = spawnSync(process.execPath, [vite, 'build', '--logLevel', 'warn'], {
    cwd: join(ROOT, 'app'),
    stdio: ['ignore', 2, 2],
  })
  if (status !== 0) throw new Error('The interface could not be built')
}

function modified(file: string): number {
  return statSync(join(ROOT, file), { throwIfNoEntry: false })?.mtimeMs ?? 0
}
