// Requests for feeds and for the pages that announce them, none of which may take for ever or fill the memory.

import { decodeText, namedEncoding } from '@quillmere/core/decodeText.ts'
import { TEXT_MAX_BYTES, type WebPage } from '../../../library/import/web/webPage.ts'
import type { Fetch } from '../../../platform/adapter.ts'
import { readBody } from '../../../platform/streamedResponse.ts'

export const FEED_USER_AGENT = 'Velto/1.0'
/** For the whole answer, its body included. */
export const FEED_FETCH_TIMEOUT_MS = 15_000

export interface FeedAnswer extends WebPage, Pick<Response, 'ok' | 'status' | 'headers'> {
  /** What `text` is decoded from, when it is first asked for. */
  bytes: Uint8Array
}

/** Resolves whatever the status. A server that stays silent fails it with a "TimeoutError". */
export async function requestText(
  url: string,
  fetch: Fetch,
  conditions: Record<string, string> = {},
): Promise<FeedAnswer> {
  // Parsed first, or a text that is no address would be taken for a path of the application.
  const response = await fetch(new URL(url).href, {
    headers: { 'User-Agent': FEED_USER_AGENT, ...conditions },
    signal: AbortSignal.timeout(FEED_FETCH_TIMEOUT_MS),
  })
  const { ok, status, headers } = response
  const type = headers.get('Content-Type')?.toLowerCase() ?? ''
  const bytes = await readBody(response, TEXT_MAX_BYTES)
  let text: string | undefined
  return {
    ok,
    status,
    headers,
    type,
    bytes,
    get text() {
      text ??= decodeText(bytes, namedEncoding(type, bytes))
      return text
    },
    address: response.url || url,
  }
}

/** The whole address, or null unless it is one of the web: no feed may point at a file of this machine. */
export function webAddress(link: string | null | undefined, base?: string): string | null {
  const url = link?.trim() ? URL.parse(link.trim(), base) : null
  return url && /^https?:$/.test(url.protocol) ? url.href : null
}
