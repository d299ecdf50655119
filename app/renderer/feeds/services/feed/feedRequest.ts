// Requests feeds and the pages that announce them, with a limit on the time and the size of an answer.

import { decodeText, namedEncoding } from '@quillmere/core/decodeText.ts'
import { TEXT_MAX_BYTES, type WebPage } from '../../../library/import/web/webPage.ts'
import type { Fetch } from '../../../platform/adapter.ts'
import { readBody } from '../../../platform/streamedResponse.ts'

export const FEED_USER_AGENT = 'Velto/1.0'
/** The time for the whole answer, its body included. */
export const FEED_FETCH_TIMEOUT_MS = 15_000

export interface FeedAnswer extends WebPage, Pick<Response, 'ok' | 'status' | 'headers'> {
  /** The body. `text` is decoded from it on first use. */
  bytes: Uint8Array
}

/** Resolves for every HTTP status. Rejects with a "TimeoutError" when the server does not respond in time. */
export async function requestText(
  url: string,
  fetch: Fetch,
  conditions: Record<string, string> = {},
): Promise<FeedAnswer> {
  // `new URL` throws for an invalid address, which `fetch` would take for a path of the application.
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

/** Returns the absolute address; null unless it is http or https, so that no feed can point to a local file. */
export function webAddress(link: string | null | undefined, base?: string): string | null {
  const url = link?.trim() ? URL.parse(link.trim(), base) : null
  return url && /^https?:$/.test(url.protocol) ? url.href : null
}
