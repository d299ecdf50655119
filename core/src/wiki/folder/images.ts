// Reads a picture in the wiki folder, for a page that shows it.

import { readFile, stat } from 'node:fs/promises'
import type { WikiImage } from '../folderProtocol.ts'
import { readFailure, WikiFailure } from './failure.ts'
import { safeJoin } from './pathGuard.ts'

const IMAGE_MAX_BYTES = 10 * 1024 * 1024

const IMAGE_MIME = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['svg', 'image/svg+xml'],
])

export async function wikiReadImage(root: string, rel: string): Promise<WikiImage> {
  // The extension alone picks the type, in upper or lower case: `a.PNG` gives `png` and so
  // `image/png`. A name without an extension finds no entry and is refused like an unknown one,
  // before the path is checked or the disk is touched.
  const mime = IMAGE_MIME.get(/\.([^./\\]+)$/.exec(rel)?.[1]?.toLowerCase() ?? '')
  if (!mime) throw new WikiFailure(`不支持的图片格式: ${rel}`, `Unsupported image format: ${rel}`)
  const path = await safeJoin(root, rel, false)
  function unreadable(error: unknown): never {
    throw readFailure(rel, error)
  }
  const file = await stat(path).catch(unreadable)
  if (!file.isFile()) throw new WikiFailure(`${rel} 不是文件`, `${rel} is not a file`)
  // Decided from the size, so that a file found too large isn't loaded; exactly 10 MB passes.
  if (file.size > IMAGE_MAX_BYTES) throw new WikiFailure(`图片超过 10MB: ${rel}`, `Image exceeds 10 MB: ${rel}`)
  return { mime, data: await readFile(path, 'base64').catch(unreadable) }
}
