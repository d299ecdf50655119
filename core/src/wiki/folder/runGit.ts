// Runs the user's own `git` in a folder. Each run that may lock the repository leaves a note there while it lasts.

import { spawn } from 'node:child_process'
import { dirname } from 'node:path'
import { forgetGitRun, noteGitRun } from './gitLocks.ts'
import { requireRealGit } from './requireRealGit.ts'

const READING_COMMANDS = ['config', 'diff', 'for-each-ref', 'ls-files', 'rev-parse']

/** Git failed and did not say why. */
export class SilentGitError extends Error {
  override name = 'SilentGitError'
  /** Git's own output, without that of hooks. */
  readonly output: string

  constructor(args: readonly string[], output: string) {
    super(`git ${args.join(' ')} failed`)
    this.output = output
  }
}

/** Runs git in the folder, and returns its output, trimmed. */
export async function runGit(root: string, args: readonly string[]): Promise<string> {
  return textOf(await pipeGit(root, args))
}

/** Gives git its input and returns its output, both in bytes, since names of files need not be text. */
export function pipeGit(root: string, args: readonly string[], input?: Buffer): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    requireRealGit()
    // The run is noted before its start, since git may take its lock before we know its process id.
    const takesLock = !READING_COMMANDS.includes(args[0] ?? '')
    if (takesLock) noteGitRun(root, process.pid)
    // Git is not started in the folder: Windows would take a program named "git" there for git itself.
    const git = spawn('git', ['-C', root, ...args], { env: gitEnv(root, args), stdio: 'pipe', windowsHide: true })
    if (takesLock && git.pid !== undefined) noteGitRun(root, git.pid)
    const [output, complaints]: [Buffer[], Buffer[]] = [[], []]
    git.on('error', reject)
    git.stdin.on('error', () => {}) // Git has ended before it read everything, and its message says why.
    git.stdin.end(input)
    git.stdout.on('data', (chunk) => output.push(chunk))
    git.stderr.on('data', (chunk) => complaints.push(chunk))
    git.on('close', (status, signal) => {
      if (takesLock && signal === null) forgetGitRun(root)
      const words = textOf(Buffer.concat(complaints))
      if (status === 0) resolve(Buffer.concat(output))
      else reject(words ? new Error(words) : new SilentGitError(args, textOf(Buffer.concat(output))))
    })
  })
}

function textOf(bytes: Buffer): string {
  return bytes.toString().trim()
}

/**
 * Returns the environment in which git uses only the folder's own repository, and only for the folder itself. The
 * user's variables, such as GIT_DIR, could name another repository, and git would take one further up where this one is
 * damaged. The setting `core.worktree` could make it record another folder, such as the user's home.
 */
function gitEnv(root: string, args: readonly string[]): NodeJS.ProcessEnv {
  const own = Object.entries(process.env).filter(([name]) => !name.startsWith('GIT_'))
  const env = { ...Object.fromEntries(own), GIT_CEILING_DIRECTORIES: dirname(root) }
  // A commit needs only the index, and would hand the variable on to the user's hooks. `git init` refuses it.
  return args.includes('init') || args.includes('commit') ? env : { ...env, GIT_WORK_TREE: root }
}
