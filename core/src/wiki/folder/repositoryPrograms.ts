// A folder that somebody else made can bring a git repository, and git runs the programs that its settings and hooks
// name. `repositoryPrograms` finds them before the first git command in the folder, and runs none of them.

import { accessSync, constants, type Dirent, readdirSync, readFileSync, readlinkSync, statSync } from 'node:fs'
import { isAbsolute, join, parse, resolve, sep } from 'node:path'
import { messageOf } from '../../messageOf.ts'
import { present } from './pathGuard.ts'
import { doubtfulSettings } from './repositorySettings.ts'
import { runGit } from './runGit.ts'

const MAX_FILE_BYTES = 1_000_000
/** The question to the user must stay readable, whatever the repository holds. */
const [MAX_FINDINGS, MAX_LENGTH] = [50, 300]

/**
 * Returns a line for each setting and hook that may run a program, and for each link through which git would write to
 * files elsewhere. Empty for a repository as `git init` and `git clone` make it.
 */
export async function repositoryPrograms(root: string): Promise<string[]> {
  const found = new Set<string>()

  /** A path that exists but cannot be read counts as found: git may still be able to use it. */
  function search(path: string, find: (path: string) => string[]): void {
    try {
      for (const line of find(path)) {
        const short = line.replaceAll(join(root, sep), '').replace(/[\p{C}\s]+/gu, ' ')
        found.add(short.slice(0, MAX_LENGTH))
      }
    } catch (error) {
      const isMissing = ['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '')
      if (!isMissing) found.add(messageOf(error))
    }
  }
  for (const dir of repositoriesOf(root)) {
    for (const name of ['config', 'config.worktree']) search(join(dir, name), (path) => doubtfulSettings(textOf(path)))
    search(join(dir, 'hooks'), hooksIn)
    if (dir !== root) search(dir, linksIn)
  }
  const usersHooks = await usersHooksPath(root)
  if (!isAbsolute(usersHooks)) search(join(root, usersHooks), hooksIn)
  return found.size > MAX_FINDINGS ? [...[...found].slice(0, MAX_FINDINGS), '…'] : [...found]
}

/**
 * Returns the folder for hooks that the user's own settings name, or the usual one. A relative path leads into each
 * repository. Git is asked outside the folder, so that it does not read the folder's settings.
 */
function usersHooksPath(root: string): Promise<string> {
  return runGit(parse(root).root, ['config', '--type=path', 'core.hooksPath']).catch(() => '.git/hooks')
}

/** Returns the folders in which git looks for settings and hooks. */
function repositoriesOf(root: string): string[] {
  const entry = join(root, '.git')
  // In a submodule and in a second work tree, `.git` is a file that names the folder.
  const isFolder = statSync(entry, { throwIfNoEntry: false })?.isDirectory() ?? true
  const dir = isFolder ? entry : resolve(root, textOf(entry).replace(/^gitdir: /, ''))
  // A second work tree has the settings and hooks of the first.
  const commonDir = join(dir, 'commondir')
  const shared = present(commonDir) ? [resolve(dir, textOf(commonDir))] : []
  // Where `.git` is damaged, git takes the folder itself for the repository.
  return [dir, ...shared, ...(present(join(root, 'HEAD')) ? [root] : [])]
}

/** Returns the text of an ordinary file only: reading a pipe would never end. */
function textOf(path: string): string {
  const file = statSync(path)
  if (!file.isFile() || file.size > MAX_FILE_BYTES) throw new Error(path)
  return readFileSync(path, 'utf8').trimEnd()
}

function hooksIn(dir: string): string[] {
  const hooks = readdirSync(dir, { withFileTypes: true }).filter(
    (entry) => !entry.isDirectory() && !entry.name.endsWith('.sample') && isExecutable(join(dir, entry.name)),
  )
  return hooks.map(nameOf)
}

/** Returns the links, pipes and devices in the folder. A socket is left out: git's own file watcher puts one there. */
function linksIn(dir: string): string[] {
  const entries = readdirSync(dir, { recursive: true, withFileTypes: true })
  return entries.filter((entry) => !entry.isFile() && !entry.isDirectory() && !entry.isSocket()).map(nameOf)
}

function nameOf(entry: Dirent): string {
  const path = join(entry.parentPath, entry.name)
  return entry.isSymbolicLink() ? `${path} → ${readlinkSync(path)}` : path
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
