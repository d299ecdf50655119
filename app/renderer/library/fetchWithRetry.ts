// A request to a service that is sometimes busy: tried again a little later, and given up in time.

import { i18n } from '../i18n/index.ts'
import { platformFetch } from '../platform/index.ts'

const CHAT_MAX_RETRIES = 2
const FIRST_PAUSE_MS = 500

export interface RetryOptions {
  /** For each attempt, until the answer begins. */
  timeoutMs?: number | undefined
  retries?: number | undefined
  signal?: AbortSignal | undefined
  retryOnTimeout?: boolean | undefined
}

/** Resolves with the last answer, whatever its status. */
export async function fetchWithRetry(
  url: string,
  request: Pick<RequestInit, 'method' | 'headers' | 'body'>,
  { timeoutMs = 60_000, retries = CHAT_MAX_RETRIES, signal, retryOnTimeout = true }: RetryOptions = {},
): Promise<Response> {
  for (let attempt = 0; ; attempt++) {
    if (signal?.aborted) throw new DOMException('Aborted', 'AbortError')
    const timeout = new AbortController()
    const timer = setTimeout(() => timeout.abort(), timeoutMs)
    try {
      const response = await platformFetch(url, {
        ...request,
        signal: signal ? AbortSignal.any([signal, timeout.signal]) : timeout.signal,
      })
      const isBusy = response.status === 429 || response.status >= 500
      if (!isBusy || attempt >= retries) return response
      response.body?.cancel().catch(() => {}) // nobody reads it
    } catch (error) {
      if (signal?.aborted) throw error
      const timedOut = timeout.signal.aborted
      if (attempt >= retries || (timedOut && !retryOnTimeout)) {
        throw timedOut ? new Error(i18n.t('app:ai.requestTimeout', { seconds: Math.round(timeoutMs / 1000) })) : error
      }
    } finally {
      clearTimeout(timer)
    }
    await new Promise((resolve) => setTimeout(resolve, FIRST_PAUSE_MS * 2 ** attempt))
  }
}
