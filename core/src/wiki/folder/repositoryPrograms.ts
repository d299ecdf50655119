// A folder that somebody else made can bring a git repository, and git runs the programs that its settings and hooks
// name. They are looked for before the first commit and again when they have changed. Git runs there only if none are
// found, or the user has allowed them.

import * as fs from 'node:fs'
import { isAbsolute, join, parse, sep } from 'node:path'
import { messageOf } from '../../messageOf.ts'
import { allowedProgramsPath, getAppDataDir } from '../../paths.ts'
import { canonicalRoot, present } from './pathGuard.ts'
import { doubtfulSettings } from './repositorySettings.ts'
import { runGit } from './runGit.ts'

const MAX_FILE_BYTES = 1_000_000
/** The question to the user must stay readable, whatever the repository holds. */
const [MAX_FINDINGS, MAX_LENGTH] = [50, 300]

/** What `stateOf` has returned for a folder when nothing was found there that the user has not allowed. */
const checked = new Map<string, string>()

/** Returns the programs of the folder that git must not run before the user's yes. `root` must be canonical. */
export async function unallowedPrograms(root: string): Promise<string[]> {
  const state = stateOf(root, await usersHooksPath(root))
  if (checked.get(root) === state) return []
  const found = await repositoryPrograms(root)
  const allowed = present(allowedProgramsPath()) ? fs.readFileSync(allowedProgramsPath(), 'utf8') : ''
  const unallowed = found.filter((program) => !allowed.includes(recordOf(root, program)))
  if (unallowed.length === 0) checked.set(root, state)
  return unallowed
}

/** Remembers that git may run these programs of the folder, in the words of `repositoryPrograms`. */
export async function wikiAllowPrograms(root: string, programs: readonly string[]): Promise<void> {
  const folder = await canonicalRoot(root)
  if (programs.length === 0) return
  fs.mkdirSync(getAppDataDir(), { recursive: true })
  fs.appendFileSync(allowedProgramsPath(), programs.map((program) => recordOf(folder, program)).join(''))
}

/**
 * Returns a line for each setting and hook that may run a program, and for whatever makes git use files outside the
 * folder `.git`. Empty for a repository as `git init` and `git clone` make it.
 */
export async function repositoryPrograms(root: string): Promise<string[]> {
  const found = new Set<string>()

  /** A path that exists but cannot be read counts as found: git may still be able to use it. */
  async function search(rel: string, find: (path: string) => string[] | Promise<string[]>): Promise<void> {
    try {
      for (const line of await find(join(root, rel))) {
        const short = line.replaceAll(join(root, sep), '').replace(/[\p{C}\s]+/gu, ' ')
        found.add(short.slice(0, MAX_LENGTH))
      }
    } catch (error) {
      const { code = '', syscall } = error as NodeJS.ErrnoException
      if (syscall?.startsWith('spawn')) throw error
      if (!['ENOENT', 'ENOTDIR'].includes(code)) found.add(messageOf(error))
    }
  }
  await search('.git', waysOut)
  for (const name of ['config', 'config.worktree']) await search(`.git/${name}`, settingsIn)
  for (const rel of ['.git/hooks', await usersHooksPath(root)]) if (!isAbsolute(rel)) await search(rel, hooksIn)
  return found.size > MAX_FINDINGS ? [...[...found].slice(0, MAX_FINDINGS), '…'] : [...found]
}

/** Returns a text that changes with every setting and hook of the repository, and when a link replaces a part of it. */
function stateOf(root: string, hooksPath: string): string {
  const parts = '.git/{config,config.worktree,commondir,hooks,hooks/*,logs,objects,objects/info/alternates,refs}'
  const paths = fs.globSync(['.git', parts, `${hooksPath}/*`], { cwd: root })
  const entries = paths.map((rel) => fs.lstatSync(join(root, rel), { throwIfNoEntry: false }))
  return entries.map((entry, at) => `${paths[at]} ${entry?.isDirectory() || entry?.ctimeMs}`).join()
}

function recordOf(root: string, program: string): string {
  return `${JSON.stringify([root, program])}\n`
}

/** Returns whatever makes git use other places than the folder `.git`. Git's own file watcher puts a socket there. */
function waysOut(dir: string): string[] {
  if (!fs.lstatSync(dir).isDirectory()) return [wayAt(dir)]
  const shared = ['commondir', 'objects/info/alternates'].map((name) => join(dir, name)).filter(present)
  const entries = fs.readdirSync(dir, { recursive: true, withFileTypes: true })
  const odd = entries.filter((entry) => !entry.isFile() && !entry.isDirectory() && !entry.isSocket())
  return [...odd.map(pathOf), ...shared].map(wayAt)
}

/** Names a link or a file, and the path that it leads to. */
function wayAt(path: string): string {
  const entry = fs.lstatSync(path)
  if (entry.isSymbolicLink()) return `${path} → ${fs.readlinkSync(path)}`
  return entry.isFile() ? `${path}: ${textOf(path).trimEnd()}` : path
}

/** Git lists the file's settings from a place without a repository, and so follows none of them. */
async function settingsIn(path: string): Promise<string[]> {
  textOf(path)
  return doubtfulSettings(await runGit(parse(path).root, ['config', '--file', path, '--null', '--list']))
}

/** Returns the folder for hooks that the user's own settings name. A relative path leads into each wiki. */
function usersHooksPath(root: string): Promise<string> {
  return runGit(parse(root).root, ['config', '--type=path', 'core.hooksPath']).catch(() => '.git/hooks')
}

function hooksIn(dir: string): string[] {
  const entries = fs.readdirSync(dir, { withFileTypes: true })
  return entries.filter((entry) => !entry.isDirectory() && !entry.name.endsWith('.sample')).map(pathOf)
}

/** Returns the text of an ordinary file only: reading a pipe would never end. */
function textOf(path: string): string {
  const file = fs.statSync(path)
  if (!file.isFile() || file.size > MAX_FILE_BYTES) throw new Error(path)
  return fs.readFileSync(path, 'utf8')
}

function pathOf(entry: fs.Dirent): string {
  return join(entry.parentPath, entry.name)
}
