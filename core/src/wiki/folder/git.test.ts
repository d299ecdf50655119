/*
 * Runs real git in folders made by `folderForTest` and checks what the wiki's commits record,
 * report and leave behind. Changes enter through `wikiWriteFile`, which commits by itself and only
 * warns when that fails, or through `wikiCommit` and `gitCommit`, which return a state. Hooks,
 * filters, lock files and stubbed variables bring about gits that hang, refuse, die or are absent.
 * The captured warnings are shared by the tests and start empty for each one. Tests that rely on
 * shell hooks or file modes are skipped on Windows.
 */
import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { chmodSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { gitCommit, wikiCommit } from './git.ts'
import { wikiWriteFile } from './pages.ts'
import { folderForTest } from './testing/testFolder.ts'

let warnings: string[]

beforeEach(() => {
  warnings = []
  // Collects the warnings instead of printing them, so that a test can also prove that there were
  // none.
  vi.spyOn(console, 'warn').mockImplementation((line) => warnings.push(line))
})
afterEach(() => {
  // A stubbed PATH, HOME or GIT_DIR would otherwise reach the git of the next test.
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

test('the first write creates the repository and commits the whole folder, except for drafts and .DS_Store', async () => {
  const names = [`.quillmere-${randomUUID()}.tmp`, '.DS_Store']
  // Both names are placed in the root and in "concepts", which makes four files to leave out. The
  // ".mine.tmp" below shows that an ending of ".tmp" alone does not exclude a file.
  const leftOut = Object.fromEntries(names.flatMap((name) => [name, `concepts/${name}`]).map((name) => [name, '']))
  const folder = folderForTest({ ...leftOut, '.mine.tmp': '', 'concepts/光.md': '' })
  await wikiWriteFile(folder.root, 'a.md', 'text')
  expect([folder.git('log', '--format=%an %cn %s'), folder.git('ls-files').split('\n')]).toEqual([
    'wiki wiki wiki: 更新 a.md',
    ['.mine.tmp', 'a.md', 'concepts/光.md'],
  ])
})

test('pages written at the same moment are all committed', async () => {
  const folder = folderForTest()
  await Promise.all(Array.from({ length: 10 }, (_, at) => wikiWriteFile(folder.root, `${at}.md`, 'text')))
  // An empty status means that no page was left uncommitted. The empty list of warnings shows that
  // no commit was skipped on the way.
  expect([folder.git('status', '--porcelain'), warnings]).toEqual(['', []])
})

test('a requested commit has the given message, or one that names the page', async () => {
  const folder = folderForTest()
  // The message is trimmed, and git must not take its leading dashes for an option. A blank
  // message counts as none, and without a page the default names no page.
  const asked = [
    ['a.md', ' --mine '],
    ['a.md', '  '],
    ['', null],
  ] as const
  for (const [at, [rel, message]] of asked.entries()) {
    // The content differs in each round, since an unchanged page would give no new commit.
    folder.write('a.md', String(at))
    await wikiCommit(folder.root, rel, message)
  }
  expect(folder.commits()).toEqual(['--mine', 'wiki: 更新 a.md', 'wiki: 更新'])
})

test('git packs the history before its loose objects fill the disk', async () => {
  // The contents must differ, because git stores equal files as one object. By default git
  // tolerates about 6700 loose objects, so 1200 are packed only if the commit asks for it sooner.
  const folder = folderForTest(Object.fromEntries(Array.from({ length: 1200 }, (_, at) => [`${at}.md`, String(at)])))
  await wikiCommit(folder.root)
  await expect.poll(() => folder.git('count-objects', '-v'), { timeout: 10_000 }).toContain('packs: 1')
})

test.skipIf(process.platform === 'win32')("git packs when the folder's owner wants it to", async () => {
  const folder = folderForTest({ 'a.md': '' })
  folder.git('init')
  folder.git('config', 'gc.auto', '0')
  // The hook inherits the settings of the git that runs it, so it records the value in force
  // during the commit. A 0 switches automatic packing off, and the commit must not override that
  // choice.
  folder.write('.git/hooks/pre-commit', '#!/bin/sh\ngit config gc.auto > .git/setting\n')
  chmodSync(join(folder.root, '.git/hooks/pre-commit'), 0o755)
  await wikiCommit(folder.root)
  expect(folder.read('.git/setting')).toBe('0\n')
})

test("commits work whatever the user's git variables and settings for signing and line ends are", async () => {
  // With these two settings, git refuses to add a file that ends its lines with a bare line feed,
  // as the page below does. Signing would fail as well, since the program "false" reports failure.
  const lineEnds = '[core]\n\tautocrlf = true\n\tsafecrlf = true\n'
  const home = folderForTest({ '.gitconfig': `${lineEnds}[commit]\n\tgpgsign = true\n[gpg]\n\tprogram = false\n` })
  const folder = folderForTest()
  vi.stubEnv('HOME', home.root)
  vi.stubEnv('GIT_DIR', join(home.root, 'elsewhere'))
  await wikiWriteFile(folder.root, 'a.md', 'text\n')
  vi.unstubAllEnvs()
  expect([folder.commits(), home.exists('elsewhere')]).toEqual([['wiki: 更新 a.md'], false])
})

test('a commit records the folder itself, even if the repository names another, such as the home folder', async () => {
  const home = folderForTest({ '.ssh/id': 'secret' })
  const folder = folderForTest()
  folder.git('init')
  // With this setting, a plain "git add" would look for files in the other folder and record
  // ".ssh/id".
  folder.git('config', 'core.worktree', home.root)
  await wikiWriteFile(folder.root, 'a.md', 'text')
  folder.git('config', '--unset', 'core.worktree')
  expect(folder.git('ls-tree', '-r', '--name-only', 'HEAD')).toBe('a.md')
})

test.skipIf(process.platform === 'win32')('a page that another git commits first counts as committed', async () => {
  const folder = folderForTest({ 'a.md': '' })
  folder.git('init')
  // The inner commit takes the page first, so nothing is left for ours. Without "--no-verify" the
  // hook would call itself again and again.
  folder.write('.git/hooks/pre-commit', '#!/bin/sh\ngit commit --no-verify -m theirs\n')
  chmodSync(join(folder.root, '.git/hooks/pre-commit'), 0o755)
  expect([(await gitCommit(folder.root, 'ours')).state, folder.commits()]).toEqual(['committed', ['theirs']])
})

test('a commit without changes runs no program of a repository inside the folder', async () => {
  const folder = folderForTest({ 'a.md': 'text' })
  for (const at of ['.', 'inner']) folder.git('init', at)
  // The inner repository needs a commit, even an empty one, before the outer index can refer to
  // it.
  folder.git('-C', 'inner', '-c', 'user.name=a', '-c', 'user.email=a', 'commit', '--allow-empty', '-m', 'theirs')
  folder.git('add', 'inner')
  // Git runs this command when it looks for changes in the inner repository. The semicolon keeps
  // the arguments that git appends away from "touch".
  folder.git('-C', 'inner', 'config', 'core.fsmonitor', `touch '${join(folder.root, 'ran')}';`)
  await gitCommit(folder.root, 'ours')
  // The index now holds a change that the file itself no longer has. Since the file equals the
  // last commit again, there is nothing to record.
  folder.write('a.md', 'staged by the user')
  folder.git('add', 'a.md')
  folder.write('a.md', 'text')
  expect([(await gitCommit(folder.root, 'empty')).state, folder.exists('ran')]).toEqual(['committed', false])
})

test('a write succeeds without git or while git is locked, and a later commit includes it', async () => {
  const folder = folderForTest()
  // This folder has no git program, so starting git fails with ENOENT. The second write below
  // meets a lock instead, which accounts for the two warnings.
  vi.stubEnv('PATH', folder.root)
  await wikiWriteFile(folder.root, 'a.md', 'text')
  vi.unstubAllEnvs()
  folder.git('init')
  folder.write('.git/index.lock', '')
  await wikiWriteFile(folder.root, 'b.md', 'text')
  expect(warnings).toEqual([
    expect.stringMatching(/^\[wiki\] git commit skipped: .*ENOENT/),
    expect.stringContaining('index.lock'),
  ])
  folder.remove('.git/index.lock')
  await wikiCommit(folder.root)
  expect(folder.git('ls-tree', '--name-only', 'HEAD')).toBe('a.md\nb.md')
})

test.runIf(process.platform === 'linux')('the git of a Mac counts only with the command line tools', async () => {
  // The script lacks the right to be executed at first, so asking for the tools fails and the
  // state is "none". After the chmod it exits with 0 and the git in /usr/bin counts.
  const folder = folderForTest({ 'bin/xcode-select': '#!/bin/sh\n' })
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
  vi.stubEnv('PATH', `/usr/bin:${join(folder.root, 'bin')}`)
  expect((await wikiCommit(folder.root)).state).toBe('none')
  chmodSync(join(folder.root, 'bin/xcode-select'), 0o755)
  expect((await wikiCommit(folder.root)).state).toBe('committed')
})

test.skipIf(process.platform === 'win32')(
  'a commit that a hook refuses has failed; one without any changes has not',
  async () => {
    const folder = folderForTest({ 'a.md': 'text' })
    await wikiCommit(folder.root)
    expect((await wikiCommit(folder.root)).state).toBe('committed')
    folder.write('.git/hooks/pre-commit', '#!/bin/sh\nexit 1\n')
    chmodSync(join(folder.root, '.git/hooks/pre-commit'), 0o755)
    // The write itself succeeds although the hook refuses its commit. Only the requested commit
    // below reports the failure.
    await wikiWriteFile(folder.root, 'a.md', 'other')
    expect(await wikiCommit(folder.root)).toMatchObject({
      state: 'failed',
      reason: { en: expect.stringContaining('hooks') },
    })
  },
)

test.skipIf(process.platform === 'win32')('only one write waits for a git that hangs', async () => {
  const folder = folderForTest({ 'a.md': 'text' })
  folder.git('init')
  folder.write('.git/hooks/pre-commit', '#!/bin/sh\nwhile [ -e .git/wait ]; do sleep 0.05; done\n')
  folder.write('.git/wait', '')
  chmodSync(join(folder.root, '.git/hooks/pre-commit'), 0o755)
  // The first call gives up after 100 ms while its git hangs on. The second must fail without
  // using its own patience of 1000 seconds, which would exceed the test's time limit.
  for (const [message, waitMs] of [
    ['slow', 100],
    ['behind it', 1_000_000],
  ] as const)
    expect((await gitCommit(folder.root, message, waitMs)).state).toBe('failed')
  expect(folder.commits()).toEqual([])
  folder.remove('.git/wait')
  // Once the hook ends, the git that hung still completes its commit "slow". Polling waits for
  // that, and then nothing is left to commit.
  await expect.poll(async () => (await gitCommit(folder.root, 'nothing left', 50_000)).state).toBe('committed')
  expect(folder.commits()).toEqual(['slow'])
})

test.skipIf(process.platform === 'win32')('the lock of our own git is removed once that git was killed', async () => {
  const folder = folderForTest({ 'a.md': 'text', '.gitattributes': 'a.md filter=deadly' })
  folder.git('init')
  // The filter runs while git holds its lock.
  folder.git('config', 'filter.deadly.clean', 'kill -9 $PPID')
  await gitCommit(folder.root, 'killed')
  // Without this, the filter would kill the next git too. The check below makes sure that a lock
  // really was left, as the test would otherwise prove nothing.
  folder.remove('.gitattributes')
  expect(folder.exists('.git/index.lock')).toBe(true)
  await gitCommit(folder.root, 'next')
  expect(folder.commits()).toEqual(['next'])
})

test('a run is noted at every moment, so that no kill leaves a lock of unknown origin', async () => {
  const folder = folderForTest({ '.git/quillmere-run': '1' })
  // The worker rewrites the note without a pause while this thread looks for it. Deleting the file
  // before writing it anew would open a gap that some of the 20,000 looks should hit.
  const noting = new Worker(
    `import(${JSON.stringify(import.meta.resolve('./gitLocks.ts'))}).then(({ noteGitRun }) => { for (;;) noteGitRun(${JSON.stringify(folder.root)}, 2) })`,
    { eval: true },
  )
  // Waits until the worker has replaced the 1, so that the counting does not begin before the
  // rewriting.
  await expect.poll(() => folder.read('.git/quillmere-run')).toBe('2')
  let missing = 0
  for (let looks = 0; looks < 20_000; looks++) if (!folder.exists('.git/quillmere-run')) missing++
  await noting.terminate()
  expect(missing).toBe(0)
})

// Two things must hold before a lock is removed: the noted process has ended, and the lock is not
// much later than the note. The first case breaks one with the test's own running process, the
// second breaks the other with a lock dated 60 seconds ahead. The number 2 ** 30 lies beyond the
// process ids in use.
test.each([
  ['our git still runs', process.pid, 0],
  ['it was taken long after our git was killed', 2 ** 30, 60_000],
])('a lock stays when %s', async (_name, pid, laterMs) => {
  const folder = folderForTest({ 'a.md': 'text' })
  folder.git('init')
  folder.write('.git/quillmere-run', String(pid))
  folder.write('.git/index.lock', '', Date.now() + laterMs)
  await gitCommit(folder.root, 'refused')
  expect([folder.commits(), folder.exists('.git/index.lock')]).toEqual([[], true])
})

test('the lock of a git that ran on after the application is removed once that git is killed too', async () => {
  const folder = folderForTest({ 'a.md': 'text' })
  folder.git('init')
  // With its input left open, this git waits and stays alive until it is killed.
  const survivor = spawn('git', ['hash-object', '--stdin'])
  folder.write('.git/quillmere-run', String(survivor.pid))
  folder.write('.git/index.lock', '')
  await gitCommit(folder.root, 'refused')
  survivor.kill('SIGKILL')
  // The process id counts as running until the exit is complete, so the next commit has to wait
  // for it.
  await once(survivor, 'exit')
  await gitCommit(folder.root, 'next')
  expect(folder.commits()).toEqual(['next'])
})

test('a half-created repository is completed, and a repository in a folder above gets no commit', async () => {
  // Without a HEAD file git does not accept ".git" as a repository and searches the folders above,
  // where it would find the outer one. The stale "HEAD.lock" stands in the way of creating HEAD.
  const above = folderForTest({ 'wiki/a.md': 'text', 'wiki/.git/description': '', 'wiki/.git/HEAD.lock': '' })
  above.git('init')
  await gitCommit(join(above.root, 'wiki'), 'first')
  expect([above.commits(), above.git('-C', 'wiki', 'log', '--format=%s')]).toEqual([[], 'first'])
})

test.runIf(process.platform === 'linux')(
  'a commit records every kind of change, also to files whose names are not text',
  async () => {
    const users = folderForTest({ 'a.md': '' })
    const folder = folderForTest({
      'file becomes folder': '',
      'folder becomes file/a.md': '',
      'folder becomes link/a.md': '',
      'removed.md': '',
    })
    await gitCommit(folder.root, 'first')
    // Each old path except "removed.md" returns as another kind of entry: a file as a folder, a
    // folder as a file, and a folder as a link.
    for (const rel of folder.files()) folder.remove(rel)
    folder.remove('folder becomes file')
    folder.remove('folder becomes link')
    symlinkSync(users.root, join(folder.root, 'folder becomes link'))
    folder.write('file becomes folder/a.md', '')
    folder.write('folder becomes file', '')
    // A Chinese name from an archive that was packed on an older Windows.
    writeFileSync(Buffer.concat([Buffer.from(`${folder.root}/`), Buffer.from([0xb9, 0xe2])]), '')
    await gitCommit(folder.root, 'second')
    // The link is listed as one entry, without the "a.md" behind it. The two bytes of the last
    // name are not valid UTF-8, so each is shown as a replacement character.
    expect([
      folder.git('status', '--porcelain'),
      folder.git('ls-tree', '-r', '--name-only', 'HEAD').split('\n'),
    ]).toEqual(['', ['file becomes folder/a.md', 'folder becomes file', 'folder becomes link', '\ufffd\ufffd']])
  },
)

test.skipIf(process.platform === 'win32')(
  'nothing in a repository inside the folder runs, and no commit has it',
  async () => {
    const folder = folderForTest({ 'a.md': '', 'download/b.md': '', 'empty/c.md': '', 'known/d.md': '' })
    const user = ['-c', 'user.name=a', '-c', 'user.email=a']
    folder.git('init')
    // The three differ in what git knows of them: "download" has a commit but is not in the outer
    // index, "empty" has no commit, and "known" is in the index already.
    for (const inner of ['download', 'empty', 'known']) {
      folder.git('init', inner)
      if (inner !== 'empty') folder.git('-C', inner, ...user, 'commit', '--allow-empty', '-m', 'theirs')
    }
    // Earlier versions added the commit of such a repository.
    folder.git('add', 'known')
    // The setting "ignore = none" asks git to look inside "known" for changes, which could start
    // the programs set up below.
    folder.write('.gitmodules', '[submodule "known"]\n\tpath = known\n\turl = x\n\tignore = none\n')
    for (const inner of ['download', 'empty', 'known']) {
      folder.git('-C', inner, 'config', 'core.fsmonitor', `touch ${folder.root}/ran;`)
      // Git runs this hook after it writes an index, which even a mere status check can do.
      folder.write(`${inner}/.git/hooks/post-index-change`, `#!/bin/sh\ntouch ${folder.root}/ran\n`)
      chmodSync(join(folder.root, inner, '.git/hooks/post-index-change'), 0o755)
    }
    for (const message of ['first', 'nothing new'])
      expect((await gitCommit(folder.root, message)).state).toBe('committed')
    folder.write('a.md', 'changed')
    await gitCommit(folder.root, 'second')
    // The run with nothing new adds no commit. The index keeps the user's own entry for "known",
    // but lists no page from inside the three repositories.
    expect([folder.files().includes('ran'), folder.commits(), folder.git('ls-files').split('\n')]).toEqual([
      false,
      ['first', 'second'],
      ['.gitmodules', 'a.md', 'known'],
    ])
  },
)

test.skipIf(process.platform === 'win32')('no note of a run is written through a link, or stays behind', async () => {
  const users = folderForTest({ notes: 'mine' })
  const folder = folderForTest({ 'a.md': '', '.git/config': '' })
  // Writing through this link would replace "mine" in a file outside the wiki.
  symlinkSync(join(users.root, 'notes'), join(folder.root, '.git/quillmere-run'))
  await gitCommit(folder.root, 'first')
  // The whole repository may also be a link.
  const linked = folderForTest({ 'a.md': '' })
  symlinkSync(users.root, join(linked.root, '.git'))
  await gitCommit(linked.root, 'first')
  // The second folder's repository leads to the user's folder, so a note left there would show up
  // as an extra file.
  expect([users.read('notes'), users.files()]).toEqual(['mine', ['notes']])
})
