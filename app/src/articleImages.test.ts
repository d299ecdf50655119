/*
 * Runs the `download_article_image` command against a real HTTP server on a local port, where the
 * `answers` table gives each path one behaviour of an image host. Importing `articleImages.ts`
 * registers the command, and the tests reach it through `runCommand`. Before each test the data
 * directory moves to a new temporary folder and the list of received requests is emptied, so no
 * test finds the pictures of another.
 */
import { once } from 'node:events'
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { articleImagesDir } from '@quillmere/core/paths.ts'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import './articleImages.ts'
import { runCommand } from './commands/registry.ts'

/**
 * Equals the cap in `articleImages.ts`, which does not export it, so the two must change together.
 * The path `/limit` serves exactly this many bytes and has to pass, since only a larger size is
 * refused.
 */
const LIMIT = 20 * 1024 * 1024

/**
 * An empty type leaves the header out altogether, which makes the command fall back to the
 * extension `img`.
 */
const sending =
  (type: string, body: string | Uint8Array = 'picture') =>
  (_request: IncomingMessage, response: ServerResponse) =>
    response.writeHead(200, type ? { 'Content-Type': type } : {}).end(body)

const answers: Record<string, (request: IncomingMessage, response: ServerResponse) => unknown> = {
  '/typed': sending('image/svg+xml; charset=utf-8'),
  '/untyped': sending(''),
  '/odd': sending('image/constructor'),
  '/page': sending('text/html; charset=utf-8', '<html>Please sign in'),
  '/empty': sending('image/png', ''),
  '/limit': sending('image/png', Buffer.alloc(LIMIT)),
  '/moved': (_request, response) => response.writeHead(302, { Location: '/typed' }).end(),
  '/missing': (_request, response) => response.writeHead(404).end('gone'),
  '/dropped': (_request, response) => {
    // Announces 100 bytes, sends 4 and cuts the connection, so the failure comes after a status
    // that already looked fine.
    response.writeHead(200, { 'Content-Length': 100 })
    response.write('half', () => response.destroy())
  },
}

let requests: IncomingMessage[]
let folder: string
let origin: string
const server = createServer((request, response) => {
  requests.push(request)
  answers[request.url ?? '']?.(request, response)
})

beforeAll(async () => {
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  server.close()
  server.closeAllConnections()
})
beforeEach(async () => {
  requests = []
  folder = await mkdtemp(join(tmpdir(), 'quillmere-images-'))
  vi.stubEnv('QUILLMERE_DATA_DIR', folder)
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

const download = (path: string, fileName = 'a', destDir = 'book', referer?: string) =>
  runCommand('download_article_image', { url: new URL(path, origin).href, destDir, fileName, referer })
/**
 * A download that fails early never creates the folder, which counts as nothing kept.
 */
const kept = () => readdir(join(articleImagesDir(), 'book')).catch(() => [])

test("a picture is fetched once, with the headers of a browser on the article's page", async () => {
  const path = await download('/typed', 'a', 'book', ' https://example.org/article ')
  expect([path, await readFile(path, 'utf8')]).toEqual([join(articleImagesDir(), 'book', 'a.svg'), 'picture'])
  const { referer, 'user-agent': agent } = requests[0]?.headers ?? {}
  expect([referer, agent]).toEqual(['https://example.org/article', expect.stringMatching(/^Mozilla.*Chrome\/120/)])
  // `/missing` would answer 404, so getting the path back proves that no request was made. Both
  // names have the stem `a`, and the stored `a.svg` matches by stem alone.
  expect([await download('/missing', 'a'), await download('/missing', 'a.png'), requests.length]).toEqual([
    path,
    path,
    1,
  ])
})

// A known extension in the name beats the content type, while an unknown one stays part of the
// stem: `pic.v2` becomes `pic.v2.img`. `constructor` and `toString` would be found in a plain
// object used as the lookup table. `../x` turns into `.._x` and loses its leading dots; `..` loses
// everything and becomes `unnamed`.
test.each([
  ['/typed', 'pic.jpeg', 'book', 'book/pic.jpg'],
  ['/moved', 'pic', 'book', 'book/pic.svg'],
  ['/untyped', 'pic.v2', 'book', 'book/pic.v2.img'],
  ['/odd', 'pic.toString', 'book', 'book/pic.toString.img'],
  ['/typed', '..', '../x', '_x/unnamed.svg'],
])('the picture %s as %s in %s is kept at %s', async (address, fileName, destDir, expected) => {
  expect(await download(address, fileName, destDir)).toBe(join(articleImagesDir(), expected))
})

test.each([
  ['/missing', '下载图片失败：HTTP 404'],
  ['/empty', '图片内容为空'],
  ['/page', '下载图片失败: text/html'],
  ['/dropped', /^下载图片失败: terminated/],
  ['ftp://example.org/a.png', '不支持的图片地址: ftp://example.org/a.png'],
  ['data:image/png;base64,AA==', '不支持的图片地址: data:'],
])(
  'the picture %s fails, says why and leaves nothing that a later request would take for it',
  async (address, message) => {
    await expect(download(address)).rejects.toThrow(message)
    expect(await kept()).toEqual([])
  },
)

test('an empty file does not count as the stored picture, and a failed download leaves it alone', async () => {
  await mkdir(join(articleImagesDir(), 'book'), { recursive: true })
  await writeFile(join(articleImagesDir(), 'book', 'a.svg'), '')
  await expect(download('/dropped')).rejects.toThrow()
  // Had the dropped download left its 4 bytes behind under the stem `a`, this call would return
  // that file instead of fetching the picture.
  expect(await readFile(await download('/typed'), 'utf8')).toBe('picture')
})

test('a download that exceeds the size limit is stopped', async () => {
  const closed = new Promise((resolve) => {
    answers['/endless'] = (_request, response) => {
      // Writes another MiB whenever the previous one has drained, so the body has no end of its
      // own.
      const more = () => void response.write(Buffer.alloc(1024 * 1024))
      response.on('drain', more).on('close', resolve)
      more()
    }
  })
  // The reported size is the count at the first chunk past 20,971,520 bytes. It depends on how the
  // chunks fall, hence only the leading 2 and the number of digits are fixed.
  await expect(download('/endless')).rejects.toThrow(/^图片过大: 2\d{7} 字节$/)
  // Settles only when the connection closes, which shows that the download was cancelled and not
  // merely left unread.
  await closed
  expect(await kept()).toEqual([])
  expect((await readFile(await download('/limit'))).length).toBe(LIMIT)
})

test('a server that sends nothing is given up after 15 seconds', async () => {
  // The inner call already goes through the spy, which still runs the real function. The command
  // then gets this 50 ms signal whatever time it asks for, and the check for 15,000 below covers
  // the time it did ask for.
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(AbortSignal.timeout(50))
  answers['/silent'] = () => {}
  await expect(download('/silent')).rejects.toThrow('下载图片失败: The operation was aborted due to timeout')
  expect(timeout).toHaveBeenCalledWith(15_000)
  timeout.mockRestore()
})
