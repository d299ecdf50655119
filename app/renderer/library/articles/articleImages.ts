// Downloads the pictures of an article, so that they outlast the web page, and makes the article show the copies.

import { invoke, isDesktop } from '../../platform/index.ts'
import { updateArticleRawText } from '../libraryService.ts'
import { getContentRawText } from './contentRaw.ts'
import { LOCAL_FILE } from './sanitizeArticleHtml.ts'

const running = new Set<string>()

/** Returns how many pictures were copied. The others keep their web address, and the next call tries them again. */
export async function localizeArticleImages(bookId: string, referer = ''): Promise<number> {
  if (!isDesktop() || !bookId || running.has(bookId)) return 0
  running.add(bookId)
  try {
    return await localize(bookId, referer)
  } catch (error) {
    console.warn('[articleImage] localization failed:', error)
    return 0
  } finally {
    running.delete(bookId)
  }
}

async function localize(bookId: string, referer: string): Promise<number> {
  const text = await getContentRawText(bookId)
  const addresses = remoteImageUrls(text)
  const copies = new Map<string, string>()
  for (const url of addresses) {
    try {
      const request = { url, referer, destDir: bookId, fileName: articleImageFileName(url) }
      const path = await invoke('download_article_image', request)
      copies.set(url, LOCAL_FILE + encodeURIComponent(path))
    } catch (error) {
      console.warn('[articleImage] image download failed, keeping remote URL:', url, error)
    }
  }
  if (copies.size === 0) return 0
  if (!(await updateArticleRawText(bookId, pointAt(copies, text), text))) {
    // When the page was saved again in the meantime, the new text needs its pictures, too.
    const isSavedAgain = (await getContentRawText(bookId)) !== text
    return isSavedAgain ? localize(bookId, referer) : 0
  }
  console.log(`[articleImage] localized ${copies.size}/${addresses.length} images (book ${bookId})`)
  return copies.size
}

export function hasRemoteImages(html: string): boolean {
  return remoteImageUrls(html).length > 0
}

/** Returns each address once, in the order of the article. */
export function remoteImageUrls(html: string): string[] {
  if (!/<img/i.test(html)) return []
  const addresses = imagesIn(parse(html)).map(addressOf)
  return [...new Set(addresses.filter(isRemoteImageUrl))]
}

export function isRemoteImageUrl(address: string): boolean {
  return /^\s*https?:\/\//i.test(address)
}

/** Returns a file name made of two hashes of the address, with the extension if the address has one. */
export function articleImageFileName(address: string): string {
  let fnv1a = 2166136261
  let djb2 = 5381
  for (let index = 0; index < address.length; index++) {
    const unit = address.charCodeAt(index)
    fnv1a = Math.imul(fnv1a ^ unit, 16777619)
    djb2 = (Math.imul(djb2, 33) + unit) | 0
  }
  const name = [fnv1a, djb2].map((hash) => (hash >>> 0).toString(16).padStart(8, '0')).join('')
  const [path = ''] = address.split(/[?#]/, 1)
  const [extension = ''] = /\.(jpe?g|png|gif|webp|avif|bmp|svg)$/i.exec(path) ?? []
  return name + extension.toLowerCase()
}

function pointAt(copies: ReadonlyMap<string, string>, html: string): string {
  const body = parse(html)
  for (const image of imagesIn(body)) {
    const copy = copies.get(addressOf(image))
    if (!copy) continue
    image.setAttribute('src', copy)
    image.removeAttribute('data-src') // the same picture on the web
  }
  return body.innerHTML
}

const parse = (html: string) => new DOMParser().parseFromString(html, 'text/html').body
const imagesIn = (body: HTMLElement) => [...body.querySelectorAll('img')]
const addressOf = (image: HTMLImageElement) => image.getAttribute('src')?.trim() ?? ''
