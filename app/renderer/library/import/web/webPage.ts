// Fetches pages, feeds and pictures from the web as a browser does.

import { decodeText, namedEncoding } from '@quillmere/core/decodeText.ts'
import { platformFetch } from '../../../platform/index.ts'
import { readBody } from '../../../platform/streamedResponse.ts'
import { toDataUrl } from '../../dataUrl.ts'
import { isOnSite } from './webSites.ts'

export const BROWSER_USER_AGENT =
  'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/124.0.0.0 Safari/537.36'

const GUARDING_HOSTS = ['wechatPictures', 'wechatPortraits', 'zhihuPictures'] as const

interface Limits {
  maxBytes: number
  /** The time for the whole answer: a server that falls silent must not hold up the import. */
  timeoutMs: number
}

/** The limit is far above any page or feed that can be read. */
export const TEXT_MAX_BYTES = 32 * 2 ** 20
const TEXT: Limits = { maxBytes: TEXT_MAX_BYTES, timeoutMs: 60_000 }
/** A cover is stored with its source, never drawn larger than a page, and can be done without. */
const COVER: Limits = { maxBytes: 8 * 2 ** 20, timeoutMs: 15_000 }

export interface WebPage {
  text: string
  /** The content type in lower case; empty where the server names none. */
  type: string
  /** The address to which the link has led in the end. */
  address: string
}

interface FetchOptions {
  /** Matches the content types that are wanted. The body of any other response is not loaded. */
  accept?: RegExp
  /** Follows the HTTP status in the error's message. */
  explanation?: string
}

/** Fails with "HTTP " and the status when the server refuses. */
export async function fetchPage(link: string, options?: FetchOptions): Promise<WebPage> {
  const { bytes, type, address } = await download(link, TEXT, options)
  return { text: decodeText(bytes, namedEncoding(type, bytes)), type, address }
}

export async function fetchPageText(link: string, options?: FetchOptions): Promise<string> {
  return (await fetchPage(link, options)).text
}

/** Returns a picture as a data URL, or null when there is none: no import fails for want of a cover. */
export async function fetchImageAsDataUrl(link: string | null | undefined): Promise<string | null> {
  if (!link) return null
  try {
    // Hosts that refuse a picture often answer with a web page.
    const { bytes, type } = await download(link, COVER, { accept: /^(?!text\/html)/ })
    return await toDataUrl(new Blob([bytes], { type: type || 'image/jpeg' }))
  } catch {
    return null
  }
}

/**
 * Returns whether the interface cannot load a picture from its address: it loads none over an unsafe connection, and
 * some hosts refuse the pages of others.
 */
export function isGuardedPicture(address: string): boolean {
  const isUnsafe = /^http:/i.test(address) && !address.startsWith(location.origin)
  return isUnsafe || GUARDING_HOSTS.some((host) => isOnSite(address, host))
}

async function download(link: string, { maxBytes, timeoutMs }: Limits, { accept, explanation }: FetchOptions = {}) {
  const response = await platformFetch(link, {
    headers: { 'User-Agent': BROWSER_USER_AGENT },
    signal: AbortSignal.timeout(timeoutMs),
  })
  const type = response.headers.get('Content-Type')?.toLowerCase() ?? ''
  const refusal = !response.ok
    ? [`HTTP ${response.status}`, explanation].filter(Boolean).join(': ')
    : accept && !accept.test(type) && `Unsupported format: ${type}`
  if (refusal) {
    await response.body?.cancel()
    throw new Error(refusal)
  }
  return { bytes: await readBody(response, maxBytes), type, address: response.url || link }
}
