// The runtime's tools read, ls, find and grep, with our file operations. The guard checks the path that the model
// names; these operations check every path that the tool then opens by itself.

import { constants, createReadStream, existsSync } from 'node:fs'
import { access, readdir, readFile, stat } from 'node:fs/promises'
import { delimiter, isAbsolute, join, posix, relative } from 'node:path'
import { pathToFileURL } from 'node:url'
import { runInNewContext } from 'node:vm'
import type { ToolDefinition } from '@earendil-works/pi-coding-agent'
import type { ToolArgs } from '@quillmere/core/tools/args.ts'
import { asRecord, str } from './content.ts'
import { expandToAbsolute, isReadable, type ReadableFolders } from './readRoots.ts'
import type { AgentRuntime } from './runtime.ts'

interface FsToolOptions extends ReadableFolders {
  withGrep: boolean
}

const SKIPPED_NAMES = ['.git', 'node_modules']
const MATCH_TIMEOUT_MS = 3000
const MATCHES_EVERYTHING = /^[*/]*$/
const REPOSITORY_LINES = /^(?:[^:\n]*\/)?\.git\/.*\n?/gm

export function createFsTools(runtime: AgentRuntime, { withGrep, ...readable }: FsToolOptions): ToolDefinition[] {
  const { cwd } = readable
  function guarded<T>(operation: (path: string) => Promise<T>): (path: string) => Promise<T> {
    return async (path) => {
      assertReadable(path, readable)
      return operation(path)
    }
  }
  const exists = (path: string) => isReadable(path, readable) && existsSync(path)

  const read = runtime.createReadToolDefinition(cwd, {
    operations: {
      readFile: guarded((path) => readFile(path)),
      // The runtime reads only a part of a file through this stream: an attachment may have 200 MB, and the model gets
      // a few pages.
      createReadStream(path) {
        assertReadable(path, readable)
        return createReadStream(path)
      },
      access: guarded((path) => access(path, constants.R_OK)),
      // A picture must be recognised, or it would be read as text.
      detectImageMimeType: guarded(runtime.detectSupportedImageMimeTypeFromFile),
    },
  })
  const ls = runtime.createLsToolDefinition(cwd, {
    operations: { exists, stat: guarded((path) => stat(path)), readdir: guarded((path) => readdir(path)) },
  })
  const find = runtime.createFindToolDefinition(cwd, {
    operations: { exists, glob: (pattern, folder, { limit }) => globPaths(pattern, folder, { limit, ...readable }) },
  })
  const anyGrep = runtime.createGrepToolDefinition(cwd, {
    operations: {
      isDirectory: guarded(async (path) => (await stat(path)).isDirectory()),
      readFile: guarded((path) => readFile(path, 'utf8')),
    },
  })
  const grep = withArgs(withoutRepositories(anyGrep as ToolDefinition), withoutSkippedFolders)
  const tools = [read, ls, find, ...(withGrep ? [grep] : [])]
  return tools.map((tool) => withArgs(tool as ToolDefinition, (args) => withExactPath(args, cwd)))
}

export function assertReadable(absolutePath: string, readable: ReadableFolders): void {
  if (!isReadable(absolutePath, readable))
    throw new Error(`只能读 wiki 目录里的文件，${absolutePath} 不在 wiki 目录里。`)
}

/**
 * Returns the paths that match a pattern, relative to the folder. The pattern only filters the paths that are found
 * below the folder, so no pattern leads anywhere else. Links are not followed.
 */
export async function globPaths(
  pattern: string,
  folder: string,
  { limit, ...readable }: ReadableFolders & { limit: number },
): Promise<string[]> {
  assertReadable(folder, readable)
  const wanted = patternBelow(folder, pattern)
  const paths = await pathsBelow(folder, readable)
  const matches = () => paths.filter((path) => posix.matchesGlob(path, wanted))
  // A pattern such as "{1..100000}" would block this process for minutes: neither Stop nor a quit would reach it.
  const found: string[] = runInNewContext('matches()', { matches }, { timeout: MATCH_TIMEOUT_MS })
  return found.slice(0, limit).map((path) => path.replace(/\/$/, ''))
}

/** Lists the paths nearest to the folder first. Those of folders end with a slash. */
async function pathsBelow(folder: string, readable: ReadableFolders): Promise<string[]> {
  const paths: string[] = []
  const folders = ['']
  for (const parent of folders) {
    // A folder that we may not read, or that was just deleted, is skipped.
    const entries = await readdir(join(folder, parent), { withFileTypes: true }).catch(() => [])
    for (const entry of entries) {
      if (SKIPPED_NAMES.includes(entry.name)) continue
      const path = parent + entry.name + (entry.isDirectory() ? '/' : '')
      if (entry.isDirectory()) folders.push(path)
      if (!entry.isSymbolicLink() || isReadable(join(folder, path), readable)) paths.push(path)
    }
  }
  return paths
}

export function hasRipgrep(runtimeHome: string, env: NodeJS.ProcessEnv): boolean {
  const program = process.platform === 'win32' ? 'rg.exe' : 'rg'
  const folders = [join(runtimeHome, 'bin'), ...(env.PATH ?? '').split(delimiter).filter(Boolean)]
  return folders.some((folder) => existsSync(join(folder, program)))
}

/** A pattern without a slash matches names at any depth, as the tool's description says. */
function patternBelow(folder: string, pattern: string): string {
  if (isAbsolute(pattern)) return relative(folder, pattern)
  return pattern.includes('/') ? pattern.replace(/^(\.\/)+/, '') : `**/${pattern}`
}

/**
 * The runtime replaces wide spaces in a path by plain ones, and then misses pages with Chinese titles. It leaves a
 * "file:" address unchanged, so the tool also runs on exactly the path that the guard has checked.
 */
function withExactPath(args: ToolArgs, cwd: string): ToolArgs {
  return { ...args, path: pathToFileURL(expandToAbsolute(str(args.path), cwd)).href }
}

/**
 * The logs in ".git" name a page at every save, and would crowd out the pages themselves. grep takes only one filter,
 * so a pattern of the model's that narrows the search is kept instead.
 */
function withoutSkippedFolders(args: ToolArgs): ToolArgs {
  return MATCHES_EVERYTHING.test(str(args.glob)) ? { ...args, glob: `!{${SKIPPED_NAMES.join(',')}}` } : args
}

/** A filter of the model's still finds files in ".git", such as settings with the user's password for a server. */
function withoutRepositories(grep: ToolDefinition): ToolDefinition {
  return {
    ...grep,
    async execute(...call) {
      const result = await grep.execute(...call)
      for (const part of result.content) {
        if (part.type === 'text') part.text = part.text.replace(REPOSITORY_LINES, '') || 'No matches found'
      }
      return result
    },
  }
}

function withArgs(tool: ToolDefinition, change: (args: ToolArgs) => ToolArgs): ToolDefinition {
  return { ...tool, execute: (callId, args, ...rest) => tool.execute(callId, change(asRecord(args)), ...rest) }
}
