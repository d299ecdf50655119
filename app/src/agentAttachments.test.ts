/*
 * Runs the attachment commands and the clean-up against real files. Before each test a fresh data
 * folder and database are made, and the environment variable points the code there before the
 * database opens. Most tests add an attachment through `runCommand`, look at the returned paths on
 * the disk, and then list the stored folders to see that nothing was left or lost. The clean-up
 * test makes the folders itself, because it needs their ages set.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import { chmod, mkdir, mkdtemp, readdir, readFile, rm, truncate, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { attachmentsDir, sessionsDir } from '@quillmere/core/paths.ts'
import { decodePicture } from '@quillmere/shell/images.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cleanOrphanAttachments } from './agentAttachments.ts'
import { runCommand } from './commands/registry.ts'
import { closeDb, dbExecute, openDb } from './db/index.ts'
import { setUiLanguage } from './language.ts'

const MEBIBYTE = 1024 * 1024

let folder: string

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillmere-attachments-'))
  vi.stubEnv('QUILLMERE_DATA_DIR', join(folder, 'data'))
  openDb()
  // `books` is left out here on purpose for the clean-up test, which first needs a library that
  // cannot be read.
  await dbExecute('CREATE TABLE settings (key, value)')
})
afterEach(async () => {
  closeDb()
  // The language outlives a test, and the messages expected in the other tests are the Chinese
  // ones.
  setUiLanguage('zh')
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

async function file(name: string, content: string | Uint8Array = ''): Promise<string> {
  const path = join(folder, name)
  await writeFile(path, content)
  return path
}

/**
 * Makes a file of an exact size without writing its bytes: `truncate` extends it, and the added
 * part reads as zeros. This keeps the cases of 50 and 200 MiB quick.
 */
async function emptyFile(name: string, size: number): Promise<string> {
  const path = await file(name)
  await truncate(path, size)
  return path
}

/** Returns a picture of random noise, which no format can compress. */
function noisyPicture(width: number, height: number): Uint8Array {
  // An uncompressed BMP: a file header of 14 bytes and an info header of 40, so the pixels start
  // at 54. Fields that are not written stay zero, which also means no compression.
  const head = Buffer.alloc(54)
  head.write('BM')
  head.writeUInt32LE(54, 10)
  head.writeUInt32LE(40, 14)
  head.writeInt32LE(width, 18)
  head.writeInt32LE(height, 22)
  head.writeUInt16LE(1, 26)
  head.writeUInt16LE(24, 28)
  // BMP pads each row to a multiple of four bytes and nothing is padded here, so `width` must be a
  // multiple of four. At 24 bits, a width of 40 gives rows of 120 bytes.
  return Buffer.concat([head, randomBytes(width * height * 3)])
}

/**
 * The attachments folder does not exist until the first attachment creates it, so a failed listing
 * counts as empty.
 */
const storedFolders = () => readdir(attachmentsDir()).catch(() => [])

test('a large picture is stored smaller, in a format that fits its name and size', async () => {
  const photo = await (await decodePicture(noisyPicture(400, 100))).resize(4000, 1000).toJpeg(50)
  const attached = await runCommand('agent_attach_add', { path: await file('a.jpeg', photo) })
  // `size` is that of the file the user chose, while `path` and `mime` describe the smaller copy.
  expect(attached).toEqual({
    id: expect.any(String),
    kind: 'image',
    name: 'a.jpeg',
    size: photo.length,
    path: join(attachmentsDir(), attached.id, 'a.jpg'),
    mime: 'image/jpeg',
  })
  // The longer side sets the scale: 2048 / 4000 = 0.512, and 1000 * 0.512 = 512.
  const { width, height } = await decodePicture(attached.path)
  expect([width, height]).toEqual([2048, 512])

  // Without a name both become `image.png`. The second has 1200 * 1000 * 3 = 3,600,000 bytes of
  // noise, more than the 3 MiB up to which a PNG is kept, so it turns into a JPEG.
  const pasted = [noisyPicture(40, 40), noisyPicture(1200, 1000)]
  const stored = await Promise.all(pasted.map((bytes) => runCommand('agent_attach_add', { bytes })))
  expect(stored.map(({ path, mime }) => [basename(path), mime])).toEqual([
    ['image.png', 'image/png'],
    ['image.jpg', 'image/jpeg'],
  ])
})

test('an attachment that is unreadable or too large is refused and leaves no file behind', async () => {
  // The two large PNGs mark the limit: exactly 50 MiB passes the size check and fails only in
  // decoding, and one byte more is refused for its size. The last case attaches the folder itself
  // under a name whose type is accepted.
  const refused = [
    [{}, 'missing path or bytes'],
    [{ path: await file('notes.mp3') }, '助手读不了这种格式'],
    [{ bytes: Buffer.from('no picture'), mime: 'image/png', name: 'pasted' }, '这张图片打不开'],
    [{ path: await file('drawing.png', '\uFEFF\n<svg xmlns="http://www.w3.org/2000/svg"/>') }, '这张图片打不开'],
    [{ path: await emptyFile('limit.png', 50 * MEBIBYTE) }, '这张图片打不开'],
    [{ path: await emptyFile('large.png', 50 * MEBIBYTE + 1) }, '超过 50MB'],
    [{ path: await emptyFile('large.pdf', 200 * MEBIBYTE + 1) }, '超过 200MB'],
    [{ path: join(folder, 'missing.txt') }, 'ENOENT'],
    [{ path: dirname(await file('x')), name: 'folder.txt' }, /EISDIR|not a file/],
  ] as const
  for (const [args, message] of refused) await expect(runCommand('agent_attach_add', args)).rejects.toThrow(message)
  setUiLanguage('en')
  await expect(runCommand('agent_attach_add', { bytes: Buffer.from(''), name: 'a.key' })).rejects.toThrow(
    'The assistant cannot read this file type',
  )
  // A wrong type or size is refused before a folder is made. A picture that cannot be decoded
  // fails after that, so its folder must be removed again.
  expect(await storedFolders()).toEqual([])
})

test('an attachment and its extracted text are stored together under safe names, and removed together', async () => {
  const bytes = Buffer.from('文字')
  const { id, path, kind } = await runCommand('agent_attach_add', { bytes, name: '../x:y.txt' })
  expect([basename(path), kind, await readFile(path, 'utf8')]).toEqual(['x_y.txt', 'text', '文字'])
  // 85 characters of three bytes are 255 bytes. The cut at 250 leaves 83 whole characters and one
  // stray byte, which is dropped, and with `.txt` the name has 253 bytes.
  const longest = '长'.repeat(85)
  for (const [name, stored] of [
    ['book.pdf', 'book.pdf.txt'],
    [longest, `${'长'.repeat(83)}.txt`],
  ] as const) {
    const textPath = await runCommand('agent_attach_text', { id, name, text: '全文' })
    expect([textPath, await readFile(textPath, 'utf8')]).toEqual([join(dirname(path), stored), '全文'])
  }
  await runCommand('agent_attach_remove', { id })
  // Removing twice must succeed, as the folder may already be gone.
  await runCommand('agent_attach_remove', { id })
  expect(await storedFolders()).toEqual([])
  // Text that arrives after the removal must fail and not bring the folder back.
  await expect(runCommand('agent_attach_text', { id, text: 'late' })).rejects.toThrow('ENOENT')
  // The id becomes part of a path that is deleted with everything in it, so it is checked before
  // the path is built.
  for (const wrong of ['..', '../../data', id.toUpperCase()]) {
    await expect(runCommand('agent_attach_remove', { id: wrong })).rejects.toThrow(`bad attachment id: ${wrong}`)
  }
})

test.runIf(process.platform === 'linux')('only attachments can be opened, in their default program', async () => {
  // Shell scripts take the place of the system's openers and write down their first argument,
  // which is why this test needs Linux.
  for (const name of ['xdg-open', 'explorer']) {
    await chmod(await file(name, `#!/bin/sh\necho "$1" > '${folder}/opened'`), 0o755)
  }
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  const { path } = await runCommand('agent_attach_add', { bytes: Buffer.from('a'), name: 'a.txt' })
  const platform = vi.spyOn(process, 'platform', 'get')
  for (const [system, argument] of [
    ['linux', path],
    ['win32', `"${path}"`],
  ] as const) {
    platform.mockReturnValue(system)
    await runCommand('agent_attach_open', { path })
    // The program may still be running when the command returns. The file keeps the previous
    // round's line until then, but the quotes make the two expected lines differ.
    await vi.waitFor(async () => expect(await readFile(join(folder, 'opened'), 'utf8')).toBe(`${argument}\n`))
  }
  platform.mockRestore()
  // The second path begins inside the attachments folder and climbs out of it: three steps up from
  // the file lead to the folder above.
  for (const outside of [attachmentsDir(), `${path}/../../../sessions`, '/etc/passwd']) {
    await expect(runCommand('agent_attach_open', { path: outside })).rejects.toThrow('not an attachment')
  }
  await expect(runCommand('agent_attach_open', { path: `${path}.gone` })).rejects.toThrow('ENOENT')
})

test('attachments that nothing uses are cleaned up, but none while a chat or the library cannot be read', async () => {
  expect(await cleanOrphanAttachments()).toBe(0)
  // An id in capitals is not an attachment id, so the clean-up must leave that folder alone.
  const [sent, unsent, foreign] = [randomUUID(), randomUUID(), randomUUID().toUpperCase()]
  const [young, book, recording] = [randomUUID(), randomUUID(), randomUUID()]
  const stored = [sent, unsent, foreign, young, book, recording]
  for (const id of stored) await mkdir(join(attachmentsDir(), id), { recursive: true })
  // `utimes` counts in seconds. A day is well past the hour of grace, which then protects `young`
  // alone.
  const yesterday = Date.now() / 1000 - 24 * 60 * 60
  for (const id of stored.filter((id) => id !== young)) await utimes(join(attachmentsDir(), id), yesterday, yesterday)
  // A folder with a chat's name makes reading it fail with EISDIR.
  await mkdir(join(sessionsDir(), 'damaged.jsonl'), { recursive: true })
  const message = `看这个\n\n<attachments>\n${JSON.stringify([{ id: sent, kind: 'pdf' }])}\n</attachments>`
  await writeFile(join(sessionsDir(), 'chat.jsonl'), JSON.stringify({ message }))

  await expect(cleanOrphanAttachments()).rejects.toThrow('EISDIR')
  await rm(join(sessionsDir(), 'damaged.jsonl'), { recursive: true })
  await expect(cleanOrphanAttachments()).rejects.toThrow('no such table: books')
  // Both failures came before the first removal, so even `unsent` is still there.
  expect((await storedFolders()).length).toBe(stored.length)
  await dbExecute('CREATE TABLE books (file_path, media_path)')
  // Ids are found by folder name, so a path through a link or with backslashes counts too. The
  // NULL is skipped when the two columns are joined.
  await dbExecute('INSERT INTO books VALUES (?, NULL), (?, ?)', [
    `/a link/agent/attachments/${book}/Lakes.epub`,
    'https://radio.example/7',
    `C:\\Data\\agent\\attachments\\${recording}\\7.mp3`,
  ])
  expect(await cleanOrphanAttachments()).toBe(1)
  expect((await storedFolders()).sort()).toEqual(stored.filter((id) => id !== unsent).sort())
})
