// Keeps a Mac's stand-in for git from being called.

import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'

let hasDeveloperTools = false

/**
 * Throws as if git were missing where macOS only offers to install it: without Apple's command line tools, each call of
 * `/usr/bin/git` opens a dialog.
 */
export function requireRealGit(): void {
  if (process.platform !== 'darwin' || hasDeveloperTools) return
  const folder = process.env.PATH?.split(':').find((dir) => existsSync(join(dir, 'git')))
  if (folder !== '/usr/bin') return
  hasDeveloperTools = spawnSync('xcode-select', ['-p']).status === 0
  if (!hasDeveloperTools) throw Object.assign(new Error('spawn git ENOENT'), { code: 'ENOENT', syscall: 'spawn git' })
}
