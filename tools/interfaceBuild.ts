// Builds the interface when a file that it is made of is newer than the last build.

import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'

const ROOT = join(import.meta.dirname, '..')
const SOURCE_DIRS = ['app/renderer', 'core/src']
const SOURCE_FILES = ['app/vite.config.ts', 'app/moduleScripts.ts', 'shell/src/pageScripts.ts', 'package-lock.json']

export function buildInterface(): void {
  const built = modified('app/dist/index.html')
  if (built > 0 && sources().every((file) => modified(file) <= built)) return
  console.error('Building the interface …')
  const vite = join(ROOT, 'node_modules/vite/bin/vite.js')
  // The build is made in a folder of its own: another start may be building as well, or showing the last build in its
  // window.
  const draft = join(ROOT, `app/.cache/interface-${process.pid}`)
  const { status } = spawnSync(
    process.execPath,
    [vite, 'build', '--logLevel', 'warn', '--bypass-lock', '--outDir', draft],
    { cwd: join(ROOT, 'app'), stdio: ['ignore', 2, 2] },
  )
  if (status === 0) replaceBuild(draft)
  rmSync(draft, { recursive: true, force: true })
  if (status !== 0) throw new Error('The interface could not be built')
}

function replaceBuild(draft: string): void {
  const build = join(ROOT, 'app/dist')
  const old = `${draft}-old`
  try {
    renameSync(build, old)
  } catch {
    // There is no last build yet, or another start has just moved it.
  }
  try {
    renameSync(draft, build)
  } catch (error) {
    // Another start was faster, with the same result.
    if (!existsSync(build)) throw error
  }
  rmSync(old, { recursive: true, force: true })
}

/** Lists the files without glob patterns, which take ten times as long, since every start waits for the list. */
function sources(): string[] {
  const below = (dir: string) => readdirSync(join(ROOT, dir), { recursive: true }).map((file) => `${dir}/${file}`)
  return [...SOURCE_FILES, ...SOURCE_DIRS.flatMap(below)]
}

function modified(file: string): number {
  return statSync(`${ROOT}/${file}`, { throwIfNoEntry: false })?.mtimeMs ?? 0
}
