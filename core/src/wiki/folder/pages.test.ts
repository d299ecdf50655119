/*
 * Runs the page commands, the listing and the picture reader on real files and checks two things:
 * the text or error that comes back, and what is on the disk afterwards. Each test asks
 * `folderForTest` for its own folder. `refusals` puts one path through all four page commands, and
 * `native` builds the text of a topic's twin. Races are tested by starting several changes at once
 * with `Promise.allSettled` and comparing the successful one with the disk.
 */
import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { chmodSync, readdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { STALE_WRITE_PREFIX } from '../folderProtocol.ts'
import { wikiReadImage } from './images.ts'
import { wikiCreateFile, wikiDeleteFile, wikiReadFile, wikiWriteFile } from './pages.ts'
import { PAGE_MAX_BYTES } from './pathGuard.ts'
import { folderForTest } from './testing/testFolder.ts'
import { wikiEnsureDir, wikiEnsureFolderOf, wikiListTree } from './tree.ts'

/**
 * Besides symbolic links, some tests under this flag need `mkfifo` or Unix permission bits.
 */
const hasLinks = process.platform !== 'win32'
/**
 * The smallest text that `validateTopicDocument` accepts. Different values of `head` give
 * documents that can be told apart.
 */
const native = (head: string) =>
  JSON.stringify({ format: 'quillmere-topic', version: 1, head, doc: { type: 'doc', content: [] } })

/** Returns the errors of the four page commands for this path. */
async function refusals(root: string, rel: string): Promise<string[]> {
  // The commands run at once and really write and delete if the path is accepted, so use this for
  // paths that must be refused.
  const outcomes = await Promise.allSettled([
    wikiReadFile(root, rel),
    wikiWriteFile(root, rel, 'new'),
    wikiCreateFile(root, rel, 'new'),
    wikiDeleteFile(root, rel),
  ])
  // Cuts each message at its first colon, which drops the path or system error: `Page exceeds 10
  // MB: concepts/over.md` becomes `Page exceeds 10 MB`. A list with one entry means that all four
  // commands agree; a command that went through adds `done`.
  return [...new Set(outcomes.map((it) => (it.status === 'rejected' ? it.reason.message.split(':')[0] : 'done')))]
}

// The rows follow the order of the checks: `checkRelShape` first, then the `.md` ending, and last
// the parent folder, the first to need the disk. `c:a.md` is refused on every platform, even where
// `isAbsolute` accepts it as relative.
test.each([
  ['  ', 'Wiki path is empty'],
  ['/a.md', "Wiki path can't be absolute"],
  ['\\a.md', "Wiki path can't be absolute"],
  ['c:a.md', "Wiki path can't be absolute"],
  ['concepts/../a.md', 'Invalid wiki path'],
  ['concepts\\..\\a.md', 'Invalid wiki path'],
  ['./a.md', 'Invalid wiki path'],
  ['concepts//a.md', 'Invalid wiki path'],
  ['a.txt', 'Wiki only supports .md files'],
  ['missing/a.md', 'Folder not found'],
])('the path "%s" is refused before anything is touched', async (rel, message) => {
  // Both pages exist, so a spelling such as `concepts/../a.md` would reach one of them if it were
  // merely normalized.
  const folder = folderForTest({ 'a.md': 'old', 'concepts/a.md': 'old' })
  expect([await refusals(folder.root, rel), readdirSync(folder.root)]).toEqual([[message], ['a.md', 'concepts']])
})

test('a wiki folder that is missing or not chosen is an error', async () => {
  expect(await refusals(' ', 'a.md')).toEqual(["Wiki root folder isn't set"])
  expect(await refusals(join(folderForTest().root, 'gone'), 'a.md')).toEqual(['Failed to read wiki root folder'])
})

test.skipIf(process.platform === 'win32')('a name that the disk cannot take is refused in plain words', async () => {
  // 80 characters of 4 bytes make 320 bytes, above the usual limit of 255 bytes for a name.
  // Windows counts UTF-16 units, and 163 of them would fit, hence the skip.
  const rel = `${'🌉'.repeat(80)}.md`
  await expect(wikiCreateFile(folderForTest().root, rel, '')).rejects.toThrow(/: the name is too long$/)
})

test.runIf(hasLinks)('only ordinary files outside ".git", of a size that a page can have, are pages', async () => {
  const folder = folderForTest({ '.git/config': '[core]', 'concepts/full.md': Buffer.alloc(PAGE_MAX_BYTES, 'a') })
  const pathOf = (rel: string) => join(folder.root, rel)
  // The name looks like a page, so the check must judge the link's target. With `door` the parent
  // folder is what leads into `.git`, although `new.md` doesn't exist there. The broken link is
  // refused under its own name and doesn't count as free room for `gone.md`.
  symlinkSync('../.git/config', pathOf('concepts/Setup.md'))
  symlinkSync('../.git', pathOf('concepts/door'))
  symlinkSync('gone.md', pathOf('concepts/dangling.md'))
  execFileSync('mkfifo', [pathOf('concepts/pipe.md')])
  folder.write('concepts/over.md', Buffer.alloc(PAGE_MAX_BYTES + 1, 'a'))

  for (const [name, reason] of [
    ['Setup', 'Wiki path is outside the wiki folder'],
    ['door/new', 'Wiki path is outside the wiki folder'],
    ['dangling', 'concepts/dangling.md is not a file'],
    ['pipe', 'concepts/pipe.md is not a file'],
    ['over', 'Page exceeds 10 MB'],
  ]) {
    expect(await refusals(folder.root, `concepts/${name}.md`)).toEqual([reason])
  }
  expect(await wikiReadFile(folder.root, 'concepts/full.md')).toHaveLength(PAGE_MAX_BYTES)
  // Here the new text is too large, not the file on the disk: `fileFor` refuses it before anything
  // is written.
  const larger = 'a'.repeat(PAGE_MAX_BYTES + 1)
  await expect(wikiWriteFile(folder.root, 'concepts/full.md', larger)).rejects.toThrow('Page exceeds 10 MB')
})

test.runIf(hasLinks)('no link leads out of the folder; one that stays inside is followed and kept', async () => {
  const outside = folderForTest({ 'secret.md': 'secret', 'a.png': 'png' })
  const folder = folderForTest({ 'questions/real.md': 'old' })
  const link = (target: string, rel: string) => symlinkSync(target, join(folder.root, rel))
  link(join(outside.root, 'secret.md'), 'page.md')
  // `questions/twin.md` doesn't exist and would be free, but `locate` checks the path of the twin
  // as well, so this link alone makes the page refused.
  link(join(outside.root, 'secret.md'), 'questions/twin.tiptap.json')
  link(outside.root, 'concepts')
  link('questions/real.md', 'inside.md')

  for (const rel of ['page.md', 'questions/twin.md', 'concepts/secret.md', 'concepts/new.md']) {
    expect(await refusals(folder.root, rel)).toEqual(['Wiki path is outside the wiki folder'])
  }
  await expect(wikiEnsureFolderOf(folder.root, 'concepts/lakes/a.md')).rejects.toThrow('outside')
  await expect(wikiReadImage(folder.root, 'concepts/a.png')).rejects.toThrow('outside')
  // If the write replaced the link itself, `questions/real.md` would still hold `old`.
  await wikiWriteFile(folder.root, 'inside.md', 'new', { base: 'old' })
  expect([outside.files(), outside.read('secret.md'), folder.read('questions/real.md')]).toEqual([
    ['a.png', 'secret.md'],
    'secret',
    'new',
  ])
})

test('a page is read and written byte for byte, and refused if it is not UTF-8', async () => {
  // The byte-order mark and the `\r\n` must survive the round trip, as `base` is compared byte for
  // byte. In latin1 `ü` is the single byte FC, which UTF-8 doesn't allow.
  const text = '\uFEFF光\r\nBrücke 🌉\n'
  const folder = folderForTest({ 'a.md': text, 'latin.md': Buffer.from('Brücke', 'latin1') })
  await wikiWriteFile(folder.root, 'a.md', `${await wikiReadFile(folder.root, 'a.md')}!`, { base: text })
  expect(folder.read('a.md')).toBe(`${text}!`)
  await expect(wikiReadFile(folder.root, 'latin.md')).rejects.toThrow('Failed to read latin.md: ')
})

test('if a topic has a native document, that is read and written instead of the markdown', async () => {
  const folder = folderForTest({ 'questions/a.md': 'older', 'concepts/c.md': '' })
  const { root } = folder
  // There is no twin yet, so `base` is compared with the markdown although the text goes to the
  // new twin. From then on the markdown stays as it was and the twin is the page.
  await wikiWriteFile(root, 'questions/a.md', native('one'), { base: 'older' })
  expect([await wikiReadFile(root, 'questions/a.md'), folder.read('questions/a.md')]).toEqual([native('one'), 'older'])
  const fromOtherEditor = `\uFEFF${native('two')}`
  folder.write('questions/a.tiptap.json', fromOtherEditor)
  expect(await wikiReadFile(root, 'questions/a.md')).toBe(fromOtherEditor)

  await expect(wikiWriteFile(root, 'questions/a.md', 'text')).rejects.toThrow("Markdown can't be written")
  // `older` still matches the markdown, but the twin is now the current file. `checkBase` runs
  // before the check for markdown, so the caller learns that the text is stale.
  await expect(wikiWriteFile(root, 'questions/a.md', 'text', { base: 'older' })).rejects.toThrow(STALE_WRITE_PREFIX)
  // The `format` field alone makes a text count as a native document; the missing version then
  // makes it invalid. JSON with another format, as in `questions/b.md` below, is stored as
  // markdown.
  await expect(wikiWriteFile(root, 'questions/a.md', '{"format":"quillmere-topic"}')).rejects.toThrow('Invalid topic')
  await expect(wikiWriteFile(root, 'concepts/c.md', native(''))).rejects.toThrow('only supported for topics')
  folder.write('questions/a.tiptap.json', '{"format":')
  await expect(wikiReadFile(root, 'questions/a.md')).rejects.toThrow('Topic document JSON is corrupted: ')

  await wikiDeleteFile(root, 'questions/a.md')
  await expect(wikiDeleteFile(root, 'questions/a.md')).rejects.toThrow("questions/a.md doesn't exist")
  await wikiCreateFile(root, 'questions/b.md', '{"format":"other"}')
  // The refused changes left no commit. The deletion took both files of the topic, even though the
  // twin was corrupted.
  expect([folder.files(), folder.commits()]).toEqual([
    ['concepts/c.md', 'questions/b.md'],
    ['wiki: 更新 questions/a.md', 'wiki: 删除 questions/a.md', 'wiki: 新建 questions/b.md'],
  ])
})

test('if a page is created twice at the same moment, exactly one attempt succeeds', async () => {
  const folder = folderForTest({ 'questions/.gitkeep': '' })
  // Two texts go to the twin and one to the markdown. A check of the target file alone would let
  // one of each succeed, so `checkAbsent` looks at both files.
  const texts = [native('one'), native('two'), 'markdown']
  const outcomes = await Promise.allSettled(texts.map((text) => wikiCreateFile(folder.root, 'questions/a.md', text)))
  const created = texts.filter((_, at) => outcomes[at]?.status === 'fulfilled')
  expect(created).toEqual([await wikiReadFile(folder.root, 'questions/a.md')])
  // `.gitkeep` and the winner's file; anything left by the losers would raise the count.
  expect(readdirSync(join(folder.root, 'questions'))).toHaveLength(2)
})

test('a change based on an older text is refused if the page has changed or was deleted', async () => {
  const folder = folderForTest({ 'a.md': 'base' })
  const write = (text: string) => wikiWriteFile(folder.root, 'a.md', text, { base: 'base', commit: false })
  const texts = ['one', 'two', 'three']
  const outcomes = await Promise.allSettled(texts.map(write))
  expect(texts.filter((_, at) => outcomes[at]?.status === 'fulfilled')).toEqual([folder.read('a.md')])

  await expect(wikiDeleteFile(folder.root, 'a.md', { base: 'base' })).rejects.toThrow(STALE_WRITE_PREFIX)
  folder.remove('a.md')
  await expect(write('revived')).rejects.toThrow(STALE_WRITE_PREFIX)
  // The folder is missing too. That must be reported as a stale text, not as `Folder not found`,
  // which `locate` would throw.
  await expect(wikiWriteFile(folder.root, 'gone/a.md', 'revived', { base: '' })).rejects.toThrow(STALE_WRITE_PREFIX)
  expect(readdirSync(folder.root)).toEqual([])
})

// Root passes the `accessSync` check whatever the mode bits say. Windows has no `process.getuid`,
// so the test runs there.
test.runIf(process.getuid?.() !== 0)('a read-only page is not replaced', async () => {
  const folder = folderForTest({ 'a.md': 'old' })
  chmodSync(join(folder.root, 'a.md'), 0o444)
  await expect(wikiWriteFile(folder.root, 'a.md', 'new')).rejects.toThrow('Failed to write a.md: ')
})

test('only folders directly in the wiki folder can be created', async () => {
  const { root } = folderForTest({ taken: '' })
  await wikiEnsureDir(root, '输出')
  await wikiEnsureDir(root, '输出')
  await wikiCreateFile(root, '输出/a.md', '')
  await expect(wikiEnsureDir(root, '输出/below')).rejects.toThrow('Only top-level folders')
  await expect(wikiEnsureDir(root, 'taken')).rejects.toThrow('Failed to create taken: ')
})

test('the listing shows folders and pages, eight levels deep', async () => {
  const folder = folderForTest()
  // The topic's markdown has no entry of its own: the one row for `questions/a.md` carries the
  // twin's time, 2000 instead of 1000. Folder `8` is on the eighth level and is listed, while
  // `deep.md` on the ninth is not.
  const unlisted = ['.hidden.md', '.git/a.md', 'a.png', 'b.tiptap.json', 'questions/a.md', '1/2/3/4/5/6/7/8/deep.md']
  for (const rel of [...unlisted, 'Loud.MD']) folder.write(rel, '', 1000)
  folder.write('questions/a.tiptap.json', '', 2000)
  const tree = await wikiListTree(folder.root)
  expect(tree.filter(({ isDir }) => !isDir).toSorted((a, b) => a.relPath.localeCompare(b.relPath))).toEqual([
    { relPath: 'Loud.MD', name: 'Loud.MD', isDir: false, mtimeMs: 1000 },
    { relPath: 'questions/a.md', name: 'a.md', isDir: false, mtimeMs: 2000 },
  ])
  expect(tree).toContainEqual({ relPath: '1/2/3/4/5/6/7/8', name: '8', isDir: true, mtimeMs: null })
})

test.runIf(hasLinks)('the listing names a folder that cannot be read, and still shows all others', async () => {
  const folder = folderForTest({ 'concepts/a.md': '', 'locked/b.md': '' })
  const allow = (rel: string, mode: number) => chmodSync(join(folder.root, rel), mode)
  // The other user needs to read and enter the folder, whatever mode it was created with.
  allow('.', 0o755)
  allow('locked', 0)
  const isRoot = process.getuid?.() === 0
  // Root may read any folder, so the test runs as another user.
  if (isRoot) process.seteuid?.(65534)
  try {
    const tree = await wikiListTree(folder.root)
    expect(tree.map(({ relPath, failure }) => [relPath, failure?.en])).toEqual([
      ['concepts', undefined],
      ['concepts/a.md', undefined],
      ['locked', 'Failed to read locked: permission denied'],
    ])
    // Changing the mode takes the owner or root, so the test switches back for a moment. An
    // unreadable subfolder becomes a row with a `failure`, but an unreadable wiki folder makes the
    // whole listing fail.
    if (isRoot) process.seteuid?.(0)
    allow('.', 0o300)
    if (isRoot) process.seteuid?.(65534)
    await expect(wikiListTree(folder.root)).rejects.toThrow('Failed to read wiki root folder: permission denied')
  } finally {
    // The user applies to the whole process, so it must be restored even after a failed
    // expectation, and before the modes, which the other user may not change.
    if (isRoot) process.seteuid?.(0)
    allow('.', 0o755)
    allow('locked', 0o755)
  }
})

test('the listing deletes old drafts of interrupted writes, but no other hidden file', async () => {
  const folder = folderForTest()
  const draftName = () => `concepts/.quillmere-${randomUUID()}.tmp`
  const [abandoned, inUse, foreign] = [draftName(), draftName(), `concepts/.${randomUUID()}.tmp`]
  // A time of 1000 ms after the epoch makes these two old. `inUse` gets no such time and must
  // stay, as its write may still be running; `foreign` is old but lacks the `.quillmere-` prefix.
  for (const rel of [abandoned, foreign]) folder.write(rel, '', 1000)
  folder.write(inUse, '')
  await wikiListTree(folder.root)
  expect([abandoned, inUse, foreign].filter(folder.exists)).toEqual([inUse, foreign])
})

test('pictures of the known formats are read, up to 10 MB', async () => {
  const limit = 10 * 1024 * 1024
  const { root } = folderForTest({
    'a.PNG': 'hi',
    'full.jpg': Buffer.alloc(limit),
    'over.jpg': Buffer.alloc(limit + 1),
    'folder.gif/a': '',
  })
  expect(await wikiReadImage(root, 'a.PNG')).toEqual({ mime: 'image/png', data: 'aGk=' })
  expect((await wikiReadImage(root, 'full.jpg')).mime).toBe('image/jpeg')
  await expect(wikiReadImage(root, 'over.jpg')).rejects.toThrow('Image exceeds 10 MB: over.jpg')
  await expect(wikiReadImage(root, 'folder.gif')).rejects.toThrow('folder.gif is not a file')
  // The path is invalid as well, but the format is checked first and decides the message.
  await expect(wikiReadImage(root, '../a.bmp')).rejects.toThrow('Unsupported image format: ../a.bmp')
})
