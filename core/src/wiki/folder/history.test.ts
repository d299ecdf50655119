/*
 * Runs real git on small folders to check when a tool may remove text from a page: the text must
 * be in a commit first, or the removal is refused with a reason. The tests go through
 * `wikiKeepInHistory`, which rejects to refuse; `refusal` turns that into a message or null, so
 * both results can be compared as values. `wikiHistory` is asked beside it for the state that is
 * reported for the same pages. Tests that need a history build it first, with `wikiCommit` or with
 * git itself.
 */
import { chmodSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { RemovedPart } from '../folderProtocol.ts'
import { wikiCommit } from './git.ts'
import { wikiHistory, wikiKeepInHistory } from './history.ts'
import { folderForTest } from './testing/testFolder.ts'
import type { TestFolder } from './testing/testFolderTypes.ts'

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
// Some tests replace PATH. Without this reset, the tests after them would not find git.
afterEach(() => void vi.unstubAllEnvs())

/** Returns the reason why a tool must not continue, or null. */
function refusal(folder: TestFolder, rel: string, removed: RemovedPart): Promise<string | null> {
  return wikiKeepInHistory(folder.root, [rel], removed).then(
    () => null,
    (error) => error.message,
  )
}

test('text that a tool is about to remove is committed first', async () => {
  const folder = folderForTest({ 'concepts/光 [1].md': 'Never committed.', 'questions/T.tiptap.json': '{}' })
  // Brackets in a path are a pattern to git, so this name shows that it is taken literally. The
  // topic is named by its `.md` path though only its JSON document exists, and a page that does
  // not exist causes no refusal.
  await wikiKeepInHistory(folder.root, ['concepts/光 [1].md', 'questions/T.md', 'concepts/Missing.md'], 'all')
  expect(folder.git('show', 'HEAD:concepts/光 [1].md')).toBe('Never committed.')
})

test('a tool may remove a part of a page that git ignores, but not the whole page', async () => {
  const folder = folderForTest({
    '.gitignore': 'private/\n*.tiptap.json\n',
    'private/a.md': 'text',
    'questions/T.tiptap.json': '{}',
    'kept.md': 'text',
    'flagged.md': 'text',
    'cloned/b.md': 'text',
  })
  for (const args of [['init'], ['add', '.'], ['-c', 'user.name=a', '-c', 'user.email=a', 'commit', '-m', 'theirs']])
    folder.git('-C', 'cloned', ...args)
  await wikiCommit(folder.root)
  // The flag can only be set on a file in the index, so the commit comes first. `ls-files -v` then
  // lists the file with "h" instead of "H", and `readGitIndex` does not count it as recorded.
  folder.git('update-index', '--assume-unchanged', 'flagged.md')
  for (const [rel, reason] of [
    ['private/a.md', 'git ignores'],
    ['questions/T.md', 'git ignores'],
    ['flagged.md', 'git ignores'],
    ['cloned/b.md', 'leaves out other git repositories'],
  ] as const) {
    expect([await refusal(folder, rel, 'a part'), await refusal(folder, rel, 'all')], rel).toEqual([
      null,
      expect.stringContaining(reason),
    ])
    // One page that git does not record is enough: `kept.md` alone gives "committed" below.
    expect((await wikiHistory(folder.root, ['kept.md', rel])).state).toBe('ignored')
  }
  expect([await refusal(folder, 'kept.md', 'all'), (await wikiHistory(folder.root, ['kept.md'])).state]).toEqual([
    null,
    'committed',
  ])
})

test('without git no change is refused, and no history is reported', async () => {
  const folder = folderForTest({ 'a.md': 'text' })
  // The folder holds no program named git, so the start fails with ENOENT, which counts as having
  // no git.
  vi.stubEnv('PATH', folder.root)
  expect([await refusal(folder, 'a.md', 'all'), (await wikiHistory(folder.root, ['a.md'])).state]).toEqual([
    null,
    'none',
  ])
})

test.skipIf(process.platform === 'win32')('if git is installed but does not start, the change is refused', async () => {
  const folder = folderForTest({ 'a.md': 'text' })
  // An empty file without the right to execute is found on PATH but cannot be started. That gives
  // EACCES, not ENOENT, and so counts as a failed commit.
  const programs = folderForTest({ git: '' })
  folder.git('init')
  vi.stubEnv('PATH', programs.root)
  expect(await refusal(folder, 'a.md', 'a part')).toContain('EACCES')
})

test('a short lock is waited for; if it stays, the change is refused', async () => {
  const folder = folderForTest({ 'a.md': 'text' })
  folder.git('init')
  folder.write('.git/index.lock', '')
  expect(await refusal(folder, 'a.md', 'a part')).toContain('index.lock')
  // `outlastLock` tries five times with 100 ms between, so it lasts at least 400 ms. A lock that
  // goes after 150 ms is outlasted.
  setTimeout(() => folder.remove('.git/index.lock'), 150)
  expect(await refusal(folder, 'a.md', 'all')).toBeNull()
})

test.skipIf(process.platform === 'win32')('if a hook refuses the commit, its message is the reason', async () => {
  const folder = folderForTest({ 'a.md': 'text' })
  folder.git('init')
  folder.write('.git/hooks/pre-commit', '#!/bin/sh\necho No commits on Sundays.\nexit 1\n')
  chmodSync(join(folder.root, '.git/hooks/pre-commit'), 0o755)
  // "Tell" belongs to the text that follows the hook's message in the refusal.
  expect(await refusal(folder, 'a.md', 'all')).toContain('No commits on Sundays. Tell')
})

test('with a damaged repository, the pages are not committed to one in a folder above', async () => {
  const above = folderForTest({ 'wiki/a.md': 'text' })
  above.git('init')
  above.git('init', 'wiki')
  // Without HEAD, git does not accept `wiki/.git` as a repository and would search the folders
  // above. `objects` is still there, so `needsRepository` does not ask for a new `git init`.
  above.remove('wiki/.git/HEAD')
  const wiki = { ...above, root: join(above.root, 'wiki') }
  expect([await refusal(wiki, 'a.md', 'all'), above.git('status', '--porcelain')]).toEqual([
    expect.stringContaining('not a git repository'),
    '?? wiki/',
  ])
})

describe('while the user merges, rebases or the like, nothing is committed and tools remove nothing', () => {
  // The program `true` ends at once, so git never waits for an editor.
  const user = ['-c', 'user.name=a', '-c', 'user.email=a', '-c', 'core.editor=true']
  const run = (folder: TestFolder, ...args: string[]) => {
    try {
      folder.git(...user, ...args)
    } catch {
      // Git stops at the conflict.
    }
  }

  // Each name must occur in the refusal. A squash merge leaves no merge in progress, only
  // conflicts in the index, so `hasConflicts` has to catch it.
  test.each([
    ['merge', ['merge', 'other']],
    ['rebase', ['rebase', 'other']],
    ['rebase or am', ['rebase', '--apply', 'other']],
    ['cherry-pick', ['cherry-pick', 'other']],
    ['revert', ['revert', 'HEAD~1']],
    ['bisect', ['bisect', 'start']],
    ['conflicts', ['merge', '--squash', 'other']],
    ['checkout without a branch', ['checkout', 'HEAD~1']],
  ])('%s', async (name, args) => {
    const folder = folderForTest({ 'a.md': 'one' })
    // The repository's `.git` is a file, as in a second work tree or a submodule.
    const repository = folderForTest()
    folder.git('init', '--separate-git-dir', join(repository.root, 'git'))
    await wikiCommit(folder.root)
    run(folder, 'branch', 'other')
    // The first branch gets "one", "two", "three", and `other` goes from "one" to "theirs". Both
    // change the same line, so joining them conflicts, as does reverting "two" beneath "three".
    for (const text of ['two', 'three']) {
      folder.write('a.md', text)
      await wikiCommit(folder.root)
    }
    run(folder, 'switch', '--quiet', 'other')
    folder.write('a.md', 'theirs')
    await wikiCommit(folder.root)
    // The dash means the previous branch, whose name depends on the user's git settings.
    run(folder, 'switch', '--quiet', '-')
    run(folder, ...args)
    folder.write('b.md', 'typed meanwhile')
    const head = folder.git('rev-parse', 'HEAD')
    expect(await refusal(folder, 'b.md', 'a part')).toContain(name)
    // HEAD has not moved, and `b.md` is still untracked: it was not even staged.
    expect([folder.git('rev-parse', 'HEAD'), folder.git('status', '--porcelain', 'b.md')]).toEqual([head, '?? b.md'])
  })
})
