// Stores the pictures of web articles on this machine, so that they show in the application and outlive the web page.

import { mkdir, readdir, stat } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { replaceFile } from '@quillmere/core/files/replaceFile.ts'
import { articleImagesDir } from '@quillmere/core/paths.ts'
import { optional, text } from './arguments.ts'
import { registerCommand } from './commands/registry.ts'
import { messageWithReason } from './http.ts'
import { tr } from './language.ts'

const DOWNLOAD_TIMEOUT_MS = 15_000
const MAX_IMAGE_BYTES = 20 * 1024 * 1024
/** Many image hosts refuse a client that does not look like a browser on the article's own page. */
const USER_AGENT =
  'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36'
/** The extension for the file of each kind of picture. */
const EXT = new Map([
  ['jpg', 'jpg'],
  ['jpeg', 'jpg'],
  ['png', 'png'],
  ['gif', 'gif'],
  ['webp', 'webp'],
  ['avif', 'avif'],
  ['bmp', 'bmp'],
  ['svg', 'svg'],
])

registerCommand(
  'download_article_image',
  { url: text, destDir: text, fileName: text, referer: optional(text) },
  async ({ url, destDir, fileName, referer = '' }) => {
    if (!/^\s*https?:\/\//i.test(url)) {
      throw new Error(tr(`不支持的图片地址: ${url}`, `Unsupported image URL: ${url}`))
    }
    const folder = join(articleImagesDir(), sanitizeComponent(destDir))
    const wished = parse(sanitizeComponent(fileName))
    const extension = EXT.get(wished.ext.slice(1).toLowerCase())
    const stem = extension ? wished.name : wished.base
    const existing = await findExisting(folder, stem)
    if (existing) return existing

    const response = await request(url, referer.trim())
    const path = join(folder, `${stem}.${extension ?? extensionOf(response) ?? 'img'}`)
    await mkdir(folder, { recursive: true })
    await replaceFile(path, limited(response))
    return path
  },
)

function sanitizeComponent(name: string): string {
  return name.replace(/[^\w.-]/g, '_').replace(/^\.+|\.+$/g, '') || 'unnamed'
}

/** Finds the stored picture by its name without the extension, which may have come from the web server. */
async function findExisting(folder: string, stem: string): Promise<string | undefined> {
  const files = await readdir(folder).catch(() => [])
  for (const file of files.filter((file) => parse(file).name === stem)) {
    const path = join(folder, file)
    if ((await stat(path)).size > 0) return path
  }
}

async function request(url: string, referer: string): Promise<Response> {
  const headers = { 'User-Agent': USER_AGENT, ...(referer && { Referer: referer }) }
  const response = await fetch(url, { headers, signal: AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS) }).catch(fail)
  // Hosts that refuse a picture often answer with a web page, which must not be stored as the picture.
  const isPage = mimeOf(response) === 'text/html'
  if (response.ok && !isPage) return response
  await response.body?.cancel()
  if (response.ok) return fail(new Error('text/html'))
  throw new Error(tr(`下载图片失败：HTTP ${response.status}`, `Failed to download image: HTTP ${response.status}`))
}

function mimeOf(response: Response): string {
  return response.headers.get('Content-Type')?.split(';')[0]?.trim().toLowerCase() ?? ''
}

function extensionOf(response: Response): string | undefined {
  const [, kind = ''] = /^image\/(.*)$/.exec(mimeOf(response)) ?? []
  return EXT.get(kind === 'svg+xml' ? 'svg' : kind)
}

async function* limited(response: Response): AsyncGenerator<Uint8Array> {
  let size = 0
  for await (const chunk of received(response)) {
    size += chunk.length
    if (size > MAX_IMAGE_BYTES) throw new Error(tr(`图片过大: ${size} 字节`, `Image too large: ${size} bytes`))
    yield chunk
  }
  if (size === 0) throw new Error(tr('图片内容为空', 'Image is empty'))
}

async function* received({ body }: Response): AsyncGenerator<Uint8Array> {
  try {
    if (body) yield* body
  } catch (error) {
    fail(error)
  }
}

function fail(error: unknown): never {
  const message = messageWithReason(error)
  throw new Error(tr(`下载图片失败: ${message}`, `Failed to download image: ${message}`), { cause: error })
}
