// Runs the user's own `git` in a folder. Each run that may lock the repository leaves a note there while it lasts.

import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { forgetGitRun, noteGitRun } from './gitLocks.ts'
import { requireRealGit } from './requireRealGit.ts'

/** A relative path in the user's own settings would lead to hooks among the folder's files, which may be a stranger's. */
const SETTINGS = ['-c', 'core.hooksPath=.git/hooks']
const READING_COMMANDS = ['config', 'diff', 'ls-files', 'rev-parse']

/** Git failed and did not say why. */
export class SilentGitError extends Error {
  override name = 'SilentGitError'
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
    const git = spawn('git', ['-C', root, ...SETTINGS, ...args], {
      env: gitEnv(root),
      stdio: 'pipe',
      windowsHide: true,
    })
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
      else reject(words ? new Error(words) : new SilentGitError(`git ${args.join(' ')} failed`))
    })
  })
}

function textOf(bytes: Buffer): string {
  return bytes.toString().trim()
}

/**
 * Git is told the repository and the folder, so it never searches for them. Neither the user's variables nor the setting
 * `core.worktree` can then make it use another repository, or record another folder such as the user's home.
 */
function gitEnv(root: string): NodeJS.ProcessEnv {
  const own = Object.entries(process.env).filter(([name]) => !name.startsWith('GIT_'))
  return { ...Object.fromEntries(own), GIT_DIR: join(root, '.git'), GIT_WORK_TREE: root }
}
