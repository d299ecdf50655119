/*
 * Runs the preview commands against a real git repository in a temporary folder, with a second
 * working tree at the path that marks a preview. The setup builds a short history with fixed
 * dates, and the tests register the commands for one tree or the other before they call them. They
 * share the repository and run in order: the second leaves the preview tree on `main`, where the
 * third expects it, and the third leaves uncommitted files behind.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { runCommand } from './commands/registry.ts'
import { registerPreviewCommands } from './preview.ts'

let home: string
let preview: string
let seconds: number

beforeAll(() => {
  home = mkdtempSync(join(tmpdir(), 'quillmere-preview-'))
  // These variables keep git in this folder, whatever the environment and the user's settings say.
  for (const name of Object.keys(process.env)) if (name.startsWith('GIT_')) vi.stubEnv(name, undefined)
  vi.stubEnv('HOME', home)
  // The clock for commits. `commit` adds 60 before each one, so the three are dated 060, 120 and
  // 180 past this and their order is certain.
  seconds = 1_700_000_000
  git('init', '--initial-branch=main')
  commit('app/src/main.ts', 'Starts')
  // A second branch on the commit of `main`, to show that `main` is preferred as the current
  // branch.
  git('branch', 'same-place')
  git('checkout', '-b', 'feature/interface')
  commit('app/renderer/main.tsx', 'Draws')
  // Starts from `feature/interface`, so the two differ only by the file in `shell/`.
  git('checkout', '-b', 'feature/process')
  commit('shell/src/shell.ts', 'Opens a window')
  git('checkout', 'main')
  preview = join(home, '.claude/worktrees/_preview')
  // Detached, because git does not check out one branch in two trees and `main` is in use in the
  // first.
  git('worktree', 'add', '--detach', preview, 'main')
})
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true })
})

function git(...args: string[]): string {
  // The name and address are passed along since the empty home folder has no git settings, and a
  // commit needs them.
  const who = ['-c', 'user.name=Test', '-c', 'user.email=test@localhost']
  const date = `${seconds} +0000`
  const env = { ...process.env, GIT_COMMITTER_DATE: date, GIT_AUTHOR_DATE: date }
  return execFileSync('git', [...who, ...args], { cwd: home, env, encoding: 'utf8', stdio: 'pipe' }).trim()
}

function commit(file: string, subject: string): void {
  seconds += 60
  mkdirSync(dirname(join(home, file)), { recursive: true })
  writeFileSync(join(home, file), subject)
  git('add', file)
  git('commit', '-m', subject)
}

function shortIds(...branches: string[]): string[] {
  return branches.map((branch) => git('rev-parse', '--short', branch))
}

test('the state of a source tree is read, and a tree that is not for previews is never changed', async () => {
  // The commands get a folder inside the tree, not its top, which they have to find themselves.
  registerPreviewCommands(join(home, 'app'))
  const [main, drawing, opening] = shortIds('main', 'feature/interface', 'feature/process')
  expect(await runCommand('preview_git_state')).toEqual({
    isPreview: false,
    headSha: main,
    currentBranch: 'main',
    dirty: true, // the other tree lies inside this one
    branches: [
      { name: 'feature/process', sha: opening, subject: 'Opens a window', committedAt: 1_700_000_180 },
      { name: 'feature/interface', sha: drawing, subject: 'Draws', committedAt: 1_700_000_120 },
      { name: 'main', sha: main, subject: 'Starts', committedAt: 1_700_000_060 },
      { name: 'same-place', sha: main, subject: 'Starts', committedAt: 1_700_000_060 },
    ],
  })
  await expect(runCommand('preview_switch', { branch: 'main' })).rejects.toThrow('当前不是预览 worktree，禁止切换')
})

test('the preview tree switches to another branch and says whether the main process changed', async () => {
  registerPreviewCommands(join(preview, 'app'))
  const [main, drawing, opening] = shortIds('main', 'feature/interface', 'feature/process')
  // A tag with the branch's name on another commit. The switch below must still land on the
  // branch.
  git('tag', 'feature/interface', 'main')
  const to = (branch: string) => runCommand('preview_switch', { branch })
  // The switch from `main` changes only `app/renderer/`, which the main process does not run. The
  // next adds a file in `shell/`, and the way back removes it, which counts as a change too.
  expect(await to('feature/interface')).toEqual({ newSha: drawing, mainProcessChanged: false })
  expect(await to('feature/process')).toEqual({ newSha: opening, mainProcessChanged: true })
  expect(await to('main')).toEqual({ newSha: main, mainProcessChanged: true })
  expect(await runCommand('preview_git_state')).toMatchObject({ isPreview: true, dirty: false, headSha: main })
}, 30_000)

test('a switch is refused for a name that is not a branch, and when changes are not committed', async () => {
  registerPreviewCommands(join(preview, 'app'))
  for (const branch of ['', '--force', 'two words', 'a;b']) {
    await expect(runCommand('preview_switch', { branch })).rejects.toThrow(`非法分支名: ${branch}`)
  }
  // The name is well formed, so it reaches the lookup of the branch. This has to come before the
  // files are written, since uncommitted changes are reported first.
  await expect(runCommand('preview_switch', { branch: 'gone' })).rejects.toThrow('分支不存在: gone')
  // Six files, of which the message lists the first five.
  for (const index of [1, 2, 3, 4, 5, 6]) writeFileSync(join(preview, `note${index}.txt`), '')
  const files = [1, 2, 3, 4, 5].map((index) => `\n?? note${index}.txt`).join('')
  // An error object makes `toThrow` compare the whole message, so a sixth file in the list would
  // fail the test; a string would match a part.
  await expect(runCommand('preview_switch', { branch: 'feature/process' })).rejects.toThrow(
    new Error(`_preview 有未提交改动，请先去终端处理后再切换：${files}`),
  )
  expect(await runCommand('preview_git_state')).toMatchObject({ headSha: shortIds('main')[0], dirty: true })
})
