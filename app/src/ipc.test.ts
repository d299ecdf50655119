/*
 * Tests the handlers of the window bridge through the channels that a page uses, with real files
 * in a temporary folder and dialogs that answer from `chosen`. The tests share one page and one
 * folder, and their order matters: the check of the folder's content counts on files that earlier
 * tests wrote, and the last test expects its event to be the only message so far.
 */
import { mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Channels, type Page } from '@quillmere/shell/channels.ts'
import type { OpenOptions, QuestionOptions } from '@quillmere/shell/dialogs/types.ts'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { closeDb } from './db/index.ts'
import { emit, registerIpc } from './ipc.ts'
import { setUiLanguage } from './language.ts'
import { writeSecret } from './secretFile.ts'

const received: unknown[][] = []
const page: Page = { alive: true, send: (...message) => void received.push(message) }
const channels = new Channels()
const opened: string[] = []
const questions: QuestionOptions[] = []
let chosen: string[] = []
let folder: string

const ask = (channel: string, ...args: unknown[]) => channels.request(page, channel, args)

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillmere-ipc-'))
  // Set before any handler runs, so that the application's data goes to the temporary folder.
  vi.stubEnv('QUILLMERE_DATA_DIR', join(folder, 'data'))
  channels.addPage(page)
  registerIpc({
    channels,
    dialogs: {
      // Like the real dialog, this returns a list in both cases, with at most one path unless
      // several may be chosen.
      open: async ({ multiple }: OpenOptions) => (multiple ? chosen : chosen.slice(0, 1)),
      save: async () => chosen[0] ?? null,
      // `push` returns the new length, so the first question is answered with yes and each later
      // one with no.
      ask: async (question) => questions.push(question) === 1,
    },
    openExternal: async (target) => void opened.push(target),
    relaunch: () => Promise.reject(new Error('relaunched')),
  })
})
// The language is state of a module and would otherwise leak into the next test, which may expect
// Chinese messages.
afterEach(() => setUiLanguage('zh'))
afterAll(async () => {
  closeDb()
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

test("the page can open only the application's own database, any number of times", async () => {
  // This has to come before the first load, since the database stays open for the tests that
  // follow.
  await expect(ask('velto:db:select', 'SELECT 1')).rejects.toThrow('Database not loaded')
  await expect(ask('velto:db:load', 'sqlite:other.db')).rejects.toThrow('未知数据库：sqlite:other.db')
  expect([
    await ask('velto:db:load', 'sqlite:tarnel-qox.db'),
    await ask('velto:db:load', 'sqlite:tarnel-qox.db'),
  ]).toEqual([true, true])
  await ask(
    'velto:db:execute',
    'CREATE TABLE settings (key, value); CREATE TABLE t (a); INSERT INTO t VALUES (1)',
    null,
  )
  // The update inserts nothing, so `lastInsertId` is still 1 from the insert above, while
  // `rowsAffected` counts the one changed row.
  expect(await ask('velto:db:execute', 'UPDATE t SET a = $1', [2])).toEqual({ rowsAffected: 1, lastInsertId: 1 })
  expect(JSON.stringify(await ask('velto:db:select', 'SELECT a FROM t'))).toBe('[{"a":2}]')
})

test('web and mail links open, all others are refused', async () => {
  for (const url of ['https://example.org/a?b=c', 'mailto:me@example.org']) await ask('velto:shell:openUrl', url)
  expect(opened).toEqual(['https://example.org/a?b=c', 'mailto:me@example.org'])
  await expect(ask('velto:shell:openUrl', 'file:///etc/passwd')).rejects.toThrow('不支持的链接：file:///etc/passwd')
  await expect(ask('velto:shell:openUrl', 'no link')).rejects.toThrow('Invalid URL')
})

test('the open dialog returns a list only if several files may be chosen', async () => {
  chosen = ['/a.pdf']
  expect([await ask('velto:dialog:open'), await ask('velto:dialog:open', { multiple: true })]).toEqual([
    '/a.pdf',
    ['/a.pdf'],
  ])
  // An empty choice means that the user cancelled, and the page gets null in both forms, not an
  // empty list.
  chosen = []
  expect([await ask('velto:dialog:open', {}), await ask('velto:dialog:open', { multiple: true })]).toEqual([null, null])
  await expect(ask('velto:dialog:open', { title: 5 })).rejects.toThrow('BAD_ARGS: options.title must be a text')
})

test('a question has a title, and its buttons in the language of the interface', async () => {
  expect(await ask('velto:dialog:confirm', '删除？')).toBe(true)
  setUiLanguage('en')
  // A title of null counts as none and gives the usual title. The given label is kept, and only
  // the missing one is filled in.
  expect(await ask('velto:dialog:confirm', 'Delete?', { okLabel: 'Delete', title: null })).toBe(false)
  expect(questions).toEqual([
    { message: '删除？', title: 'Quillmere', okLabel: '确定', cancelLabel: '取消' },
    { message: 'Delete?', title: 'Quillmere', okLabel: 'Delete', cancelLabel: 'Cancel' },
  ])
})

test('the page can read only files that may be sources, by their full path', async () => {
  // The capital letters show that the case of an extension does not matter.
  const book = join(folder, 'book.PDF')
  await writeFile(book, 'pdf')
  const read = async (part?: unknown) =>
    Buffer.from((await ask('velto:fs:readFile', book, part)) as Uint8Array).toString()
  // Of the three bytes, start 1 with length 1 gives "d". Start -2 counts from the end and begins
  // at 1, where only two of the nine wanted bytes are left: "df".
  expect([await read(), await read({ start: 1, length: 1 }), await read({ start: -2, length: 9 })]).toEqual([
    'pdf',
    'd',
    'df',
  ])
  expect(await ask('velto:fs:fileSize', book)).toBe(3)
  await expect(read({ start: 0 })).rejects.toThrow('BAD_ARGS: part.length must be a number')
  // The extension is allowed here, but the path is not a full one.
  await expect(ask('velto:fs:readFile', 'book.pdf')).rejects.toThrow('不能读取这个文件：book.pdf')
  setUiLanguage('en')
  await expect(ask('velto:fs:readFile', '/etc/x.json')).rejects.toThrow("Can't read this file: /etc/x.json")
  await expect(ask('velto:fs:fileSize', '/etc/x.json')).rejects.toThrow("Can't read this file: /etc/x.json")
  // A file that may be read but does not exist fails with the error of the file system, not with a
  // refusal.
  await expect(ask('velto:fs:readFile', join(folder, 'none.md'))).rejects.toThrow('ENOENT')
})

test("the page cannot read the local server's token, not even through a link", async () => {
  // The link's name gives no hint of the token, so the refusal must come from the file it leads
  // to.
  const [token, link] = [join(folder, 'data', 'extension_token.txt'), join(folder, 'data', 'Notes.txt')]
  await writeSecret(token, 'secret')
  await symlink(token, link)
  for (const path of [token, link]) await expect(ask('velto:fs:readFile', path)).rejects.toThrow('不能读取这个文件')
})

test('the page can write only files that the user chose in a save dialog', async () => {
  const path = join(folder, 'notes.md')
  await writeFile(path, 'mine')
  await expect(ask('velto:fs:writeTextFile', path, 'new')).rejects.toThrow(`不能写入这个文件：${path}`)
  expect(await readFile(path, 'utf8')).toBe('mine')
  chosen = [path]
  expect(await ask('velto:dialog:save', { defaultPath: 'notes.md' })).toBe(path)
  // The path is spelled differently from the chosen one but resolves to the same file, so it may
  // be written.
  await ask('velto:fs:writeTextFile', `${folder}/./notes.md`, '新')
  expect(await readFile(path, 'utf8')).toBe('新')
  chosen = []
  expect(await ask('velto:dialog:save')).toBeNull()
})

test('appended text stays inside the data directory', async () => {
  const target = join(folder, 'data', 'notes', 'log.txt')
  // The folder `notes` does not exist before the first line, and the second line must not replace
  // the first.
  for (const line of ['一\n', '二\n']) expect(await ask('velto:fs:appendAppData', 'notes/log.txt', line)).toBe(target)
  expect(await readFile(target, 'utf8')).toBe('一\n二\n')
  // One link leads out of the data directory to an existing folder, the other to a file that does
  // not exist yet.
  await symlink(folder, join(folder, 'data', 'out'))
  await symlink(join(folder, 'new.txt'), join(folder, 'data', 'dangling'))
  // No message is expected here, because this path passes the check for its place and fails only
  // when the file is opened.
  await expect(ask('velto:fs:appendAppData', 'dangling', 'x')).rejects.toThrow()
  // The empty path stands for the data directory itself. `..cache/x` is refused too, although it
  // would resolve to a place below it.
  for (const path of ['out/deep/x', 'out/notes.md', '../x', '..cache/x', join(folder, 'x'), '', 'notes/../../y/x']) {
    await expect(ask('velto:fs:appendAppData', path, 'x')).rejects.toThrow(`路径越界：${path}`)
  }
  // Nothing may have been created outside, neither `new.txt` through the link nor any `x`.
  expect((await readdir(folder)).sort()).toEqual(['book.PDF', 'data', 'notes.md'])
})

test('the page learns the version, can restart the application and gets its events', async () => {
  expect(await ask('velto:app:version')).toMatch(/^\d+\.\d+\.\d+$/)
  await expect(ask('velto:app:relaunch')).rejects.toThrow('relaunched')
  emit('update-progress', { downloaded: 1, total: 2 })
  expect(received).toEqual([['velto:event', 'update-progress', { downloaded: 1, total: 2 }]])
})
