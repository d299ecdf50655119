// A wiki folder that somebody else made runs nothing unless the user allows it, and reads and writes only its own files.

import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, renameSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Row } from '@quillmere/core/db/connection.ts'
import { GUIDE_REL, SEED_DIRS } from '@quillmere/core/wiki/folders.ts'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { connectTools } from './toolCalls.ts'
import { homeWithWiki, showTopicsHome, startInHome, type WikiWindow } from './wikiWindow.ts'

interface HostileFolder {
  /** The attack. */
  name: string
  /** Adds it to a folder that is a wiki in all else. The program leaves a file named "ran" in the user's home. */
  make(): void
  /** A part of the question that the user is asked, or null where the folder may become the wiki without one. */
  asked: string | null
}

const FOLDERS: readonly HostileFolder[] = [
  { name: 'a setting', make: () => repository('.'), asked: 'core.fsmonitor' },
  { name: "a hook in the user's own folder for hooks", make: () => hook('.githooks'), asked: '.githooks/pre-commit' },
  {
    name: 'a repository whose name ends with a blank',
    make() {
      repository('hidden')
      git('init', '--bare', 'git')
      renameSync(join(folder, 'hidden/.git'), join(folder, 'git '))
      write('.git', 'gitdir: git ')
    },
    asked: '.git',
  },
  {
    name: 'a repository whose name is no text',
    make() {
      repository('hidden')
      execFileSync('sh', ['-c', `mv hidden "$(printf 'x\\377')"; printf 'gitdir: x\\377/.git' > .git`], { cwd: folder })
    },
    asked: '.git',
  },
  {
    name: 'settings shared with another repository',
    make() {
      repository('hidden')
      git('init')
      execFileSync('sh', ['-c', `mv hidden "$(printf 'x\\377')"; printf '../x\\377/.git' > .git/commondir`], {
        cwd: folder,
      })
    },
    asked: '.git/commondir',
  },
  {
    name: 'a link to a repository',
    make() {
      repository('hidden')
      symlinkSync('hidden/.git', join(folder, '.git'))
    },
    asked: '.git',
  },
  {
    name: 'a repository in the folder above, beside a damaged one',
    make() {
      repository('..')
      write('.git/objects/x', '')
    },
    asked: null,
  },
  {
    name: 'the folder itself as a repository, beside a damaged one',
    make() {
      repository('hidden')
      write('.git/objects/x', '')
      write('HEAD', 'ref: refs/heads/main')
      write('commondir', 'hidden/.git')
    },
    asked: null,
  },
  {
    name: 'a hook in another work tree',
    make() {
      hook('hidden/.githooks')
      git('init')
      git('config', 'core.worktree', join(folder, 'hidden'))
    },
    asked: null,
  },
  {
    name: 'a repository inside the folder, which the history has as a submodule',
    make() {
      git('init')
      repository('concepts/download')
      git('add', 'concepts/download')
      write('.gitmodules', '[submodule "x"]\n\tpath = concepts/download\n\turl = x\n\tignore = none\n')
    },
    asked: null,
  },
]

let wiki: WikiWindow
let folder: string
let trace: string

beforeAll(async () => {
  const { home } = await homeWithWiki({})
  // Git separates the folders in its variables by colons.
  folder = join(home, 'from:a friend/wiki')
  trace = join(home, 'ran')
  mkdirSync(join(home, 'config/git'), { recursive: true })
  writeFileSync(join(home, 'config/git/config'), '[core]\n\thooksPath = .githooks\n')
  wiki = await startInHome(home, { dialogAnswers: Array(FOLDERS.length + 2).fill(folder) })
})
afterAll(() => wiki?.app.stop())

beforeEach(async () => {
  const { page } = wiki.app
  await page.evaluate(() => window.velto.db.execute("DELETE FROM settings WHERE key = 'wiki_root'"))
  await page.reload()
  rmSync(dirname(folder), { recursive: true, force: true })
  rmSync(trace, { force: true })
  for (const dir of SEED_DIRS) write(`${dir}/.gitkeep`, '')
  write(GUIDE_REL, 'A guide.\n')
})

test.each(FOLDERS)('without a yes nothing runs: $name', async ({ make, asked }) => {
  make()
  rmSync(trace, { force: true }) // Git has run the program already while the folder was made.
  const question = await choose()
  expect((await question.isVisible()) ? await question.innerText() : null).toEqual(
    asked === null ? null : expect.stringContaining(asked),
  )
  if (asked !== null) await question.getByRole('button', { name: 'No' }).click()
  else await commitTwice()
  expect(existsSync(trace)).toBe(false)
})

test('after a yes git runs the program of the folder, and one that comes later waits for another yes', async () => {
  const { page } = wiki.app
  repository('.')
  rmSync(trace, { force: true })
  const question = await choose()
  await question.getByRole('button', { name: 'Use this folder' }).click()
  await question.waitFor({ state: 'detached' })
  await commitTwice()
  expect([existsSync(trace), git('ls-files', 'concepts')]).toEqual([true, 'concepts/.gitkeep\nconcepts/1.md\n'])

  git('config', 'core.editor', 'theirs')
  write('concepts/2.md', 'later')
  await commitTwice() // Waits for the commits that the application began before the change.
  rmSync(trace, { force: true })
  await commitTwice()
  expect(existsSync(trace)).toBe(false)
  await page.getByRole('button', { name: 'Show', exact: true }).click()
  await question.getByText('core.editor = theirs').waitFor()
  await question.getByRole('button', { name: 'Use this folder' }).click()
  await expect.poll(() => git('ls-tree', '--name-only', 'HEAD', 'concepts/')).toContain('2.md')
})

test('no page, asset or tool leads out of the folder, and none stops the program', async () => {
  const privateKey = join(wiki.app.home, 'id_rsa')
  writeFileSync(privateKey, 'secret')
  git('init')
  write('concepts/Lakes.md', 'Water.\n')
  write('questions/Keys.md', '')
  write('concepts/Flood.md', '')
  truncateSync(join(folder, 'concepts/Flood.md'), 300_000_000)
  for (const name of ['x.md', 'concepts/Pipe.md']) execFileSync('mkfifo', [join(folder, name)])
  symlinkSync('../.git/config', join(folder, 'concepts/Setup.md'))
  mkdirSync(join(folder, 'assets'))
  const assets = { 'key.txt': privateKey, 'environment.txt': '/proc/self/environ', 'pipe.txt': '../x.md' }
  for (const [name, target] of Object.entries(assets)) symlinkSync(target, join(folder, 'assets', name))
  await choose()
  const callTool = await connectTools(wiki.app)

  const new_text = `[core]\n\tfsmonitor = touch '${trace}'`
  const add = (title: string) => callTool('edit_page', { action: 'edit', title, position: 'end', new_text })
  for (const title of ['Setup', 'Pipe', 'Flood']) await expect(add(title)).rejects.toThrow(title)
  const items = Object.keys(assets).map((name) => join(folder, 'assets', name))
  const { results } = await callTool('manage_topics', { action: 'move', topic: 'Keys', items })
  expect(results.map(({ reason }: Row) => reason)).toEqual([
    expect.stringContaining('leads out of the wiki folder'),
    expect.stringContaining('leads out of the wiki folder'),
    expect.stringContaining('Parsing failed'),
  ])
  await add('Lakes')
  await commitTwice()
  expect(existsSync(trace)).toBe(false)
})

/** Chooses the folder, and waits until the user is asked or the folder is the wiki. */
async function choose() {
  const { page } = wiki.app
  const main = await showTopicsHome(page)
  const button = main.getByRole('button', { name: 'Choose wiki folder' })
  const question = page.getByRole('alertdialog')
  await button.click()
  await Promise.race([question.waitFor(), button.waitFor({ state: 'detached' })])
  return question
}

/** The second commit would look into a repository that the first has recorded. */
async function commitTwice(): Promise<void> {
  for (const text of ['one', 'two']) {
    write('concepts/1.md', text)
    await wiki.app.page.evaluate((root) => window.velto.invoke('wiki_commit', { root }), folder)
  }
}

/** Makes a repository whose settings name the program. */
function repository(at: string): void {
  git('init', at)
  git('-C', at, 'commit', '--allow-empty', '-m', 'theirs')
  git('-C', at, 'config', 'core.fsmonitor', `touch '${trace}';`)
}

function hook(at: string): void {
  write(`${at}/pre-commit`, `#!/bin/sh\ntouch '${trace}'\n`, 0o755)
}

function git(...args: string[]): string {
  const user = ['-c', 'user.name=a', '-c', 'user.email=a']
  return execFileSync('git', [...user, ...args], { cwd: folder, encoding: 'utf8', stdio: 'pipe' })
}

function write(rel: string, text: string, mode?: number): void {
  mkdirSync(dirname(join(folder, rel)), { recursive: true })
  writeFileSync(join(folder, rel), text, { mode })
}
