// For development tools: shows which state of the sources the running build comes from, and switches a working tree
// that is kept for previews to another branch.

import { execFile } from 'node:child_process'
import { join } from 'node:path'
import type { PreviewState } from '@quillmere/core/bridge/preview.ts'
import { text } from './arguments.ts'
import { registerCommand } from './commands/registry.ts'
import { tr } from './language.ts'

/** The main process runs the code in these folders, so a change there needs a restart. */
const MAIN_PROCESS_FOLDERS = ['app/src/', 'core/', 'shell/', 'mcp/', 'agent/']
const SEPARATOR = '\u001f'

interface GitResult {
  code: number
  out: string
  err: string
}

export function registerPreviewCommands(folder = join(import.meta.dirname, '..')): void {
  registerCommand('preview_git_state', {}, () => readState(folder))
  registerCommand('preview_switch', { branch: text }, ({ branch }) => switchTo(branch, folder))
}

async function readState(folder: string): Promise<PreviewState> {
  const top = await git(folder, 'rev-parse', '--show-toplevel')
  const headSha = await git(top, 'rev-parse', '--short', 'HEAD')
  const head = await git(top, 'rev-parse', 'HEAD')
  const fields = ['refname:lstrip=2', 'objectname', 'objectname:short', 'committerdate:unix', 'subject']
  const format = fields.map((field) => `%(${field})`).join('%1f')
  const list = await git(top, 'for-each-ref', 'refs/heads', '--sort=-committerdate', `--format=${format}`)
  const rows = list.split('\n').filter(Boolean)
  const atHead: string[] = []
  const branches = rows.map((row) => {
    const [name = '', id, sha = '', committedAt, subject = ''] = row.split(SEPARATOR)
    if (id === head) atHead.push(name)
    return { name, sha, subject, committedAt: Number(committedAt) || 0 }
  })
  return {
    isPreview: isPreviewTree(top),
    headSha,
    currentBranch: atHead.includes('main') ? 'main' : (atHead[0] ?? null),
    dirty: (await git(top, 'status', '--porcelain')) !== '',
    branches,
  }
}

/** Switches the tree to the branch's commit with a detached head, so that nothing done there changes a branch. */
async function switchTo(branch: string, folder: string): Promise<{ newSha: string; mainProcessChanged: boolean }> {
  const top = await git(folder, 'rev-parse', '--show-toplevel')
  if (!isPreviewTree(top)) {
    throw new Error(tr('当前不是预览 worktree，禁止切换', 'Not in the preview worktree; switching is not allowed'))
  }
  if (!/^(?!-)[\w./-]+$/.test(branch)) throw new Error(tr(`非法分支名: ${branch}`, `Invalid branch name: ${branch}`))
  const changes = await git(top, 'status', '--porcelain')
  if (changes !== '') {
    const refusal = tr(
      '_preview 有未提交改动，请先去终端处理后再切换：',
      '_preview has uncommitted changes. Resolve them in a terminal before switching:',
    )
    throw new Error([refusal, ...changes.split('\n').slice(0, 5)].join('\n'))
  }
  // The branch is named in full, since a tag may have the same short name.
  const ref = `refs/heads/${branch}`
  if ((await tryGit(top, 'show-ref', '--verify', '-q', ref)).code !== 0) {
    throw new Error(tr(`分支不存在: ${branch}`, `Branch not found: ${branch}`))
  }

  const before = await git(top, 'rev-parse', 'HEAD')
  await git(top, 'checkout', '--detach', ref)
  const after = await git(top, 'rev-parse', 'HEAD')
  const { code } = await tryGit(top, 'diff', '--quiet', before, after, '--', ...MAIN_PROCESS_FOLDERS)
  if (code > 1) {
    throw new Error(tr('检测主进程代码是否变更失败', 'Failed to check whether the main-process code changed'))
  }
  return { newSha: await git(top, 'rev-parse', '--short', 'HEAD'), mainProcessChanged: code === 1 }
}

function isPreviewTree(top: string): boolean {
  return top.replaceAll('\\', '/').endsWith('.claude/worktrees/_preview')
}

async function git(folder: string, ...args: string[]): Promise<string> {
  const { code, out, err } = await tryGit(folder, ...args)
  if (code === 0) return out
  const command = `git ${args.join(' ')}`
  throw new Error(err || tr(`${command} 失败`, `${command} failed`))
}

function tryGit(folder: string, ...args: string[]): Promise<GitResult> {
  return new Promise((resolve) => {
    execFile('git', args, { cwd: folder, env: withoutGitVariables() }, (error, stdout, stderr) => {
      const code = typeof error?.code === 'number' ? error.code : Number(error !== null)
      resolve({ code, out: stdout.trim(), err: stderr.trim() })
    })
  })
}

/**
 * Returns the environment without git's variables: a build that was started from a git hook would otherwise ask about
 * the hook's repository.
 */
function withoutGitVariables(): NodeJS.ProcessEnv {
  return Object.fromEntries(Object.entries(process.env).filter(([name]) => !name.startsWith('GIT_')))
}
