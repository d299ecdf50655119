/*
 * Registers the protocol handlers against a fake shell and a temporary folder, then asks them for
 * addresses as the window would. The files are written and the handlers registered once, before
 * the first test. Each test goes through `load`, which calls the captured handler and reduces the
 * answer to a status and a file name relative to the folder. Paths allowed with `allowMediaFile`
 * stay allowed for the rest of the run, so a check for refusal must come before the path is
 * allowed.
 */
import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { SchemeHandler } from '@quillmere/shell/schemes.ts'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { allowMediaFile, CSP, registerProtocolHandlers } from './protocol.ts'

const handlers = new Map<string, SchemeHandler>()
let folder: string

async function put(...names: string[]): Promise<void> {
  for (const name of names) {
    await mkdir(dirname(join(folder, name)), { recursive: true })
    await writeFile(join(folder, name), name)
  }
}

beforeAll(async () => {
  folder = await realpath(await mkdtemp(join(tmpdir(), 'quillmere-protocol-')))
  await put('dist/index.html', 'dist/logo.svg', 'dist/assets/index-B3x_k-9a.js', 'dist/..cache', 'secret.txt')
  await put('data/article_images/a/1.png', 'data/agent/attachments/x/note.txt', 'data/canvas_media/old.mp4')
  await put('data/tarnel-qox.db', 'videos/talk 1%.mp4')
  // This link lies in a permitted folder but leads out of it. `assetAllowed` compares the real
  // path, `secret.txt`, so the answer is 403.
  await symlink(join(folder, 'secret.txt'), join(folder, 'data/agent/attachments/x/link.txt'))
  await symlink(join(folder, 'videos'), join(folder, 'shelf'))
  vi.stubEnv('QUILLMERE_DATA_DIR', join(folder, 'data'))
  registerProtocolHandlers({ serve: (scheme, handler) => void handlers.set(scheme, handler) }, join(folder, 'dist'))
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

/** Returns the answer's status and the file that it names. */
async function load(scheme: string, url: string) {
  const { status, body, headers } = (await handlers.get(scheme)?.({ url })) ?? {}
  // An answer with a file names it by its full path; the `+ 1` also cuts the separator after the
  // folder. A text answer such as 'Forbidden' stays as it is.
  const name = typeof body === 'object' ? body.file.slice(folder.length + 1) : body
  return { answer: [status, name], headers }
}

/**
 * The whole path is encoded as one piece, slashes included, because the handler drops one leading
 * slash and decodes the rest. The name `talk 1%.mp4` travels as `talk%201%25.mp4`.
 */
const asset = (name: string) => load('asset', `asset://localhost/${encodeURIComponent(join(folder, name))}`)

const KEPT = 'max-age=31536000, immutable'
// A missing path without an extension gets the start page, while one with an extension stays 404.
// `gone-B3x_k-9a.js` looks like a hashed file, but only a 200 may be kept for good.
// `/..%2F..%2Fsecret.txt` decodes to `/../../secret.txt`, which `normalize` turns into
// `/secret.txt`, so it is looked for inside `dist`. The 403 is returned before the policy and
// caching headers are added.
test.each([
  ['', 200, 'dist/index.html', CSP, 'no-cache'],
  ['/', 200, 'dist/index.html', CSP, 'no-cache'],
  ['/index.html?x=1', 200, 'dist/index.html', CSP, 'no-cache'],
  ['/topics/some-page', 200, 'dist/index.html', CSP, 'no-cache'],
  ['/missing.js', 404, 'Not found', CSP, 'no-cache'],
  ['/assets/gone-B3x_k-9a.js', 404, 'Not found', CSP, 'no-cache'],
  ['/assets/index-B3x_k-9a.js', 200, 'dist/assets/index-B3x_k-9a.js', CSP, KEPT],
  ['/logo.svg', 200, 'dist/logo.svg', CSP, 'no-cache'],
  ['/..%2F..%2Fsecret.txt', 404, 'Not found', CSP, 'no-cache'],
  ['/..cache', 403, 'Forbidden', undefined, undefined],
])('the address app://bundle%s answers %d %s', async (path, status, file, policy, caching) => {
  const { answer, headers } = await load('app', `app://bundle${path}`)
  expect([...answer, headers?.['Content-Security-Policy'], headers?.['Cache-Control']]).toEqual([
    ...[status, file, policy, caching],
  ])
})

test('the policy lets the page reach nothing but itself and the local player', () => {
  expect(CSP).toContain("; connect-src 'self' blob: data: asset:")
  expect(CSP).toContain("; frame-src 'self' blob: http://127.0.0.1:17872 http://127.0.0.1:17873 ")
})

// A missing attachment gives 403 and not 404, since a path that `realpath` cannot resolve is
// refused before a file is served.
test.each([
  ['data/article_images/a/1.png', 200],
  ['data/canvas_media/old.mp4', 200],
  ['data/agent/attachments/x/note.txt', 200],
  ['data/agent/attachments/x/link.txt', 403],
  ['data/agent/attachments/x/missing.txt', 403],
  ['data/article_images/../tarnel-qox.db', 403],
  ['data/tarnel-qox.db', 403],
  ['secret.txt', 403],
])('the window may load the asset %s only if it is a picture or an attachment', async (name, status) => {
  expect((await asset(name)).answer).toEqual([status, status === 200 ? name : 'Forbidden'])
})

// The allowed path is compared as text after `resolve`, which removes the `.` but follows no
// links. The same video is therefore still refused under its other name, `videos`.
test('a media file plays only after its path has been allowed', async () => {
  expect((await asset('shelf/talk 1%.mp4')).answer[0]).toBe(403)
  allowMediaFile(join(folder, 'shelf', '.', 'talk 1%.mp4'))
  expect((await asset('shelf/talk 1%.mp4')).answer).toEqual([200, 'shelf/talk 1%.mp4'])
  expect((await asset('videos/talk 1%.mp4')).answer[0]).toBe(403)
})
