// Types, lint, format and the direction of imports: everything about the sources that needs no running program.

import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { brokenImports, treeAt } from './importRule.ts'

const ROOT = join(import.meta.dirname, '..')

export function checkSources(): boolean {
  const run = (script: string, ...args: string[]) =>
    spawnSync(process.execPath, [join(ROOT, 'node_modules', script), ...args], { cwd: ROOT, stdio: 'inherit' })
      .status === 0
  const results = [
    run('@biomejs/biome/bin/biome', 'check', '--error-on-warnings'),
    run('typescript/bin/tsc', '-p', '.'),
    run('typescript/bin/tsc', '-p', 'app/renderer'),
  ]
  const broken = brokenImports(treeAt(ROOT))
  for (const problem of broken) console.error(problem)
  return results.every(Boolean) && broken.length === 0
}

if (import.meta.main) process.exit(checkSources() ? 0 : 1)
