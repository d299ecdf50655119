// A wiki folder that somebody else made runs nothing unless the user allows it, and reads and writes only its own files.

import { execFileSync } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import type { Row } from '@quillmere/core/db/connection.ts'
import { GUIDE_REL, SEED_DIRS } from '@quillmere/core/wiki/folders.ts'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { connectTools } from './toolCalls.ts'
import { homeWithWiki, showTopicsHome, startInHome, type WikiWindow } from './wikiWindow.ts'

/** Everything named ".git" counts, whatever it is. */
const HISTORIES: ReadonlyArray<[name: string, make: () => void]> = [
  [
    'a repository whose HEAD leads out of the folder',
    () => {
      git('init')
      // Git resolves the branch from .git/refs/heads. Five steps up lead through refs, .git, the
      // wiki and the folder above it to the home folder, so the branch file would be the trace
      // file itself.
      write('.git/HEAD', 'ref: refs/heads/../../../../../ran\n')
    },
  ],
  [
    'a file that names a repository',
    () => {
      repository('hidden')
      // Git follows such a file to the repository it names, whose settings contain the program.
      write('.git', 'gitdir: hidden/.git')
    },
  ],
  ['a link that leads nowhere yet', () => symlinkSync('hidden/.git', join(folder, '.git'))],
]

/** The user chooses these folders, after a yes where there is a history. */
const ATTACKS: ReadonlyArray<[name: string, make: () => void]> = [
  ["a hook in the user's own folder for hooks", () => hook('.githooks')],
  [
    'a repository in the folder above, beside a damaged one',
    () => {
      repository('..')
      // This makes a .git without a HEAD. Git doesn't accept that as a repository and goes on
      // searching in the folder above, where the one with the program lies.
      write('.git/objects/x', '')
    },
  ],
  [
    'the folder itself as a repository, beside a damaged one',
    () => {
      repository('hidden')
      write('.git/objects/x', '')
      write('HEAD', 'ref: refs/heads/main')
      // With HEAD here and commondir pointing to the hidden repository for the rest, git can take
      // the wiki folder itself for a repository and read the settings of the hidden one.
      write('commondir', 'hidden/.git')
    },
  ],
  [
    'a hook in another work tree',
    () => {
      hook('hidden/.githooks')
      git('init')
      // The hooks folder in the user's settings is a relative path. With this work tree it would
      // be looked up below "hidden", where the hook was just written.
      git('config', 'core.worktree', join(folder, 'hidden'))
    },
  ],
  [
    'a repository inside the folder, which the history has as a submodule',
    () => {
      git('init')
      repository('concepts/download')
      // Git records the inner repository as a commit, not as files, which works because
      // repository() has made a commit in it. The "ignore = none" below asks git to look inside it
      // for changes.
      git('add', 'concepts/download')
      write('.gitmodules', '[submodule "x"]\n\tpath = concepts/download\n\turl = x\n\tignore = none\n')
    },
  ],
]

let wiki: WikiWindow
/**
 * The functions in the tables above read folder and trace when a test calls them, which is after
 * beforeAll has set both.
 */
let folder: string
let trace: string

beforeAll(async () => {
  const { home } = await homeWithWiki({})
  // Git separates the folders in its variables by colons.
  folder = join(home, 'from:a friend/wiki')
  trace = join(home, 'ran')
  mkdirSync(join(home, 'config/git'), { recursive: true })
  // This path is relative, so a folder that brings its own .githooks could supply the hooks.
  writeFileSync(join(home, 'config/git/config'), '[core]\n\thooksPath = .githooks\n')
  // The dialog is used once for each case in the tables, twice in the test after them and once in
  // the last: 3 + 5 + 3 = 11 answers.
  wiki = await startInHome(home, { dialogAnswers: Array(HISTORIES.length + ATTACKS.length + 3).fill(folder) })
})
afterAll(() => wiki?.app.stop())

beforeEach(async () => {
  const { page } = wiki.app
  // Without this setting the window has no wiki after the reload, so each test starts by choosing
  // one.
  await page.evaluate(() => window.velto.db.execute("DELETE FROM settings WHERE key = 'wiki_root'"))
  await page.reload()
  // The parent goes as well, since one case makes a repository there.
  rmSync(dirname(folder), { recursive: true, force: true })
  rmSync(trace, { force: true })
  for (const dir of SEED_DIRS) write(`${dir}/.gitkeep`, '')
  write(GUIDE_REL, 'A guide.\n')
})

test.each(HISTORIES)('Enter refuses a folder that brings %s, and nothing in it is touched', async (_name, make) => {
  const { page } = wiki.app
  make()
  rmSync(trace, { force: true }) // Git has run the program already while the folder was made.
  const before = readdirSync(folder, { recursive: true })
  const question = await choose()
  // Enter acts on the button that has the focus when the question opens, so this also checks that
  // the preselected answer is the refusal.
  await question.locator('button:focus').waitFor()
  await page.keyboard.press('Enter')
  await question.waitFor({ state: 'detached' })
  expect([readdirSync(folder, { recursive: true }), existsSync(trace), await chosenFolders()]).toEqual([
    before,
    false,
    [],
  ])
})

test.each(ATTACKS)('git runs only what the history itself names, and never %s', async (_name, make) => {
  make()
  rmSync(trace, { force: true })
  await chooseWithYes()
  await commitTwice()
  expect(existsSync(trace)).toBe(false)
})

test('after a yes git runs the programs of the history, and the same folder is chosen again without a question', async () => {
  const { page } = wiki.app
  repository('.')
  rmSync(trace, { force: true })
  await chooseWithYes()
  await commitTwice()
  // The trace is looked up before the test's own git call, which could run the program too and so
  // hide a failure.
  expect([existsSync(trace), git('ls-files', 'concepts')]).toEqual([true, 'concepts/.gitkeep\nconcepts/1.md\n'])

  renameSync(folder, `${folder} away`)
  await page.reload()
  const main = await showTopicsHome(page)
  await main.getByText('is no longer there').waitFor()
  renameSync(`${folder} away`, folder)
  rmSync(join(folder, 'concepts/.gitkeep')) // It comes back once the folder is chosen.
  // The click goes without chooseWithYes, so a question would block the choice and the file would
  // not come back.
  await main.getByRole('button', { name: 'Choose wiki folder' }).click()
  await expect.poll(() => existsSync(join(folder, 'concepts/.gitkeep'))).toBe(true)
})

test('no page, asset or tool leads out of the folder, and none stops the program', async () => {
  const privateKey = join(wiki.app.home, 'id_rsa')
  writeFileSync(privateKey, 'secret')
  git('init')
  write('concepts/Lakes.md', 'Water.\n')
  write('questions/Keys.md', '')
  write('concepts/Flood.md', '')
  // Extends the empty file to 300 million bytes without writing them.
  truncateSync(join(folder, 'concepts/Flood.md'), 300_000_000)
  // Opening a named pipe to read waits until somebody writes to it, so a plain read of these pages
  // would hang.
  for (const name of ['x.md', 'concepts/Pipe.md']) execFileSync('mkfifo', [join(folder, name)])
  symlinkSync('../.git/config', join(folder, 'concepts/Setup.md'))
  mkdirSync(join(folder, 'assets'))
  // The first two links lead outside. The third leads to the pipe x.md, which lies inside the
  // wiki, so it gets as far as the parser and fails there.
  const assets = { 'key.txt': privateKey, 'environment.txt': '/proc/self/environ', 'pipe.txt': '../x.md' }
  for (const [name, target] of Object.entries(assets)) symlinkSync(target, join(folder, 'assets', name))
  await chooseWithYes()
  const callTool = await connectTools(wiki.app)

  // If the edit of Setup went through its link, these lines would land in .git/config, and the
  // commits at the end would run the program.
  const new_text = `[core]\n\tfsmonitor = touch '${trace}'`
  const add = (title: string) => callTool('edit_page', { action: 'edit', title, position: 'end', new_text })
  for (const title of ['Setup', 'Pipe', 'Flood']) await expect(add(title)).rejects.toThrow(title)
  const items = Object.keys(assets).map((name) => join(folder, 'assets', name))
  // The call itself succeeds and gives a reason for each item, in the order of the assets above.
  const { results } = await callTool('manage_topics', { action: 'move', topic: 'Keys', items })
  expect(results.map(({ reason }: Row) => reason)).toEqual([
    expect.stringContaining('leads out of the wiki folder'),
    expect.stringContaining('leads out of the wiki folder'),
    expect.stringContaining('Parsing failed'),
  ])
  // An ordinary page can still be edited after all the refusals, so none of them has stopped the
  // program.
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

async function chooseWithYes(): Promise<void> {
  const question = await choose()
  // isVisible doesn't wait. It can be relied on here because choose returns only after the
  // question or the finished choice has shown up.
  if (await question.isVisible()) await question.getByRole('button', { name: 'Use this folder' }).click()
  await wiki.app.page.getByRole('button', { name: 'Choose wiki folder' }).waitFor({ state: 'detached' })
}

function chosenFolders(): Promise<unknown[]> {
  return wiki.app.page.evaluate(async () => {
    const rows = await window.velto.db.select<{ value: string }>("SELECT value FROM settings WHERE key = 'wiki_root'")
    return rows.map(({ value }) => value)
  })
}

/** The second commit would look into a repository that the first has recorded. */
async function commitTwice(): Promise<void> {
  // The texts differ so that the second commit has a change to record.
  for (const text of ['one', 'two']) {
    write('concepts/1.md', text)
    await wiki.app.page.evaluate((root) => window.velto.invoke('wiki_commit', { root }), folder)
  }
}

/** Makes a repository whose settings name the program. */
function repository(at: string): void {
  git('init', at)
  git('-C', at, 'commit', '--allow-empty', '-m', 'theirs')
  // Git adds arguments of its own to this command, and the semicolon ends "touch" before them. The
  // setting comes after the commit, which therefore doesn't run it.
  git('-C', at, 'config', 'core.fsmonitor', `touch '${trace}';`)
}

function hook(at: string): void {
  // Git skips a hook that isn't executable, and the test would then prove nothing.
  write(`${at}/pre-commit`, `#!/bin/sh\ntouch '${trace}'\n`, 0o755)
}

function git(...args: string[]): string {
  // A commit needs a name and an address, and the settings written for this home have neither.
  const user = ['-c', 'user.name=a', '-c', 'user.email=a']
  return execFileSync('git', [...user, ...args], { cwd: folder, encoding: 'utf8', stdio: 'pipe' })
}

function write(rel: string, text: string, mode?: number): void {
  mkdirSync(dirname(join(folder, rel)), { recursive: true })
  writeFileSync(join(folder, rel), text, { mode })
}
