/*
 * Runs the search for programs in a git repository against real temporary folders. The first tests
 * call `repositoryPrograms` directly, on repositories that git made or that are written by hand as
 * a few files below `.git`. The later ones go through `gitCommit` and read from its `state`
 * whether it committed or waits for the user. What is planted mostly carries the word "evil", so
 * that a test can look for it in the lines found or in the reason given.
 */
import { renameSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { gitCommit } from './git.ts'
import { repositoryPrograms } from './repositoryPrograms.ts'
import { allowPrograms, folderForTest } from './testing/testFolder.ts'
import type { FolderFiles, TestFolder } from './testing/testFolderTypes.ts'

const user = ['-c', 'user.name=a', '-c', 'user.email=a']

test('a repository that git made in the folder itself passes; one that lies elsewhere is named', async () => {
  const folder = folderForTest({ 'first/a.md': '', 'plain/a.md': '' })
  folder.git('init', 'first')
  folder.git('-C', 'first', 'add', '.')
  folder.git('-C', 'first', ...user, 'commit', '-m', 'first')
  folder.git('clone', 'first', 'clone')
  // This leaves `.git` as a file that holds a path. The search then returns that one line, and
  // looking for `.git/config` below a file fails with ENOTDIR, which is ignored.
  folder.git('clone', '--separate-git-dir', 'elsewhere', 'first', 'separate')
  // This and the next two commands write branch, user and sparse checkout settings into the clone,
  // which must all pass as harmless.
  folder.git('-C', 'clone', 'switch', '--track', '-c', 'second', 'origin/HEAD')
  folder.git('-C', 'clone', 'config', 'user.name', 'Me')
  folder.git('-C', 'clone', 'sparse-checkout', 'set', 'a')
  folder.git('-C', 'clone', 'worktree', 'add', '../worktree')
  // Git refuses to clone a submodule from a local path unless the file protocol is allowed.
  folder.git('-C', 'first', '-c', 'protocol.file.allow=always', 'submodule', 'add', '../clone', 'submodule')
  const folders = ['first', 'clone', 'separate', 'worktree', 'first/submodule', 'plain']
  const found = await Promise.all(folders.map((name) => repositoryPrograms(join(folder.root, name))))
  // The path of the searched folder is cut from each line: `<root>/separate/.git: gitdir:
  // <root>/elsewhere` loses only `<root>/separate/`, since the target lies outside that folder.
  // "plain" has no `.git`, and a missing path counts as nothing found.
  expect(found).toEqual([
    [],
    [],
    [`.git: gitdir: ${folder.root}/elsewhere`],
    [`.git: gitdir: ${folder.root}/clone/.git/worktrees/worktree`],
    ['.git: gitdir: ../.git/modules/submodule'],
    [],
  ])
})

describe.skipIf(process.platform === 'win32')('a program or link of the repository is found', () => {
  const evil = '[core]\n\tfsmonitor = evil\n'
  // The target need not exist, because the search reads the link itself and does not follow it.
  const link = (path: string) => (folder: TestFolder) => symlinkSync('/evil', join(folder.root, path))

  // The third element makes what a list of files cannot express. In the case with a heading inside
  // a value, the backslash continues the line, so `[branch "a"]` becomes part of `editor` and
  // `fsmonitor` still belongs to `core`.
  test.each<[string, FolderFiles, ((folder: TestFolder) => void)?]>([
    ['in a setting', { '.git/config': evil }],
    ['in a filter', { '.git/config': '[filter "x"]\n\tclean = evil\n' }],
    ['in another file with settings', { '.git/config': '[includeIf "gitdir:/"]\n\tPath = evil\n' }],
    ['in the section of a harmless setting', { '.git/config': '[remote "origin"]\n\turl = x\n\tuploadpack = evil\n' }],
    ['beside its heading', { '.git/config': '[branch "a"]\n[core] fsmonitor = evil\n' }],
    [
      'below a heading that belongs to a value',
      { '.git/config': '[core]\n\teditor = x\\\r\n[branch "a"]\r\n\tfsmonitor = evil\n' },
    ],
    ['in the settings of one work tree', { '.git/config.worktree': evil }],
    ['in a repository elsewhere', { '.git': 'gitdir: evil\n' }],
    ['in a shared repository', { '.git/commondir': '../evil\n' }],
    ['in the objects of another repository', { '.git/objects/info/alternates': '/evil\n' }],
    ['as a hook', { '.git/hooks/evil': '', '.git/hooks/pre-commit.sample': '' }],
    ['behind a link', { '.git/logs/x': '' }, link('.git/logs/HEAD')],
  ])('%s', async (_place, files, prepare) => {
    const folder = folderForTest(files)
    // The link comes after the files, since its folder `.git/logs` must exist.
    prepare?.(folder)
    expect((await repositoryPrograms(folder.root)).join('\n')).toContain('evil')
  })

  test("among the folder's own hooks, if the user's settings make git run those", async () => {
    const home = folderForTest({ '.gitconfig': '[core]\n\thooksPath = .githooks\n' })
    const folder = folderForTest({ '.githooks/evil': '' })
    expect(await repositoryPrograms(folder.root)).toEqual([])
    // Git gets the variables of this process except those that begin with `GIT_`, so it now reads
    // the `.gitconfig` in this folder.
    vi.stubEnv('HOME', home.root)
    onTestFinished(() => void vi.unstubAllEnvs())
    expect(await repositoryPrograms(folder.root)).toEqual(['.githooks/evil'])
  })
})

test('the user is asked again where the folder brings a program that no yes was given to', async () => {
  const folder = folderForTest({ 'a.md': '' })
  folder.git('init')
  // The value "false" names no program, but `core.fsmonitor` is not among the harmless settings,
  // so it is reported whatever its value.
  folder.git('config', 'core.fsmonitor', 'false')
  expect((await gitCommit(folder.root, 'refused')).state).toBe('unallowed')
  await allowPrograms(folder)
  expect((await gitCommit(folder.root, 'first')).state).toBe('committed')
  folder.git('config', 'core.editor', 'evil')
  // The pattern wants the editor directly after the colon and at the end, so the setting that was
  // allowed before must not be listed again.
  expect(await gitCommit(folder.root, 'refused')).toMatchObject({
    state: 'unallowed',
    reason: { en: expect.stringMatching(/: core.editor = evil$/) },
  })
  expect(folder.commits()).toEqual(['first'])
})

test.skipIf(process.platform === 'win32').each<[string, (folder: TestFolder) => void]>([
  ["a hook in the user's own folder for hooks", (folder) => folder.write('.githooks/evil', '')],
  ['the objects of another repository', (folder) => folder.write('.git/objects/info/alternates', '/evil')],
  [
    "a link in place of the repository's objects",
    ({ root }) => {
      renameSync(join(root, '.git/objects'), join(root, 'evil'))
      // The target is relative to `.git`, so it leads to the moved folder. In `stateOf` the entry
      // for the objects changes from "true" for a folder to the change time of a link.
      symlinkSync('../evil', join(root, '.git/objects'))
    },
  ],
])('what comes into the folder after a commit waits for a yes: %s', async (_what, bring) => {
  vi.stubEnv('HOME', folderForTest({ '.gitconfig': '[core]\n\thooksPath = .githooks\n' }).root)
  onTestFinished(() => void vi.unstubAllEnvs())
  const folder = folderForTest({ 'a.md': '' })
  folder.git('init')
  // A check without findings is remembered for the folder, so what is brought next must alter the
  // text of `stateOf` to be noticed.
  expect((await gitCommit(folder.root, 'first')).state).toBe('committed')
  bring(folder)
  expect(await gitCommit(folder.root, 'refused')).toMatchObject({
    state: 'unallowed',
    reason: { en: expect.stringContaining('evil') },
  })
})
