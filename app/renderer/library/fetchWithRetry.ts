// The interface's requests to the chat model: sent through the main process and retried, with an error text for the
// user.

import { retryingFetch } from '@quillmere/core/retryingFetch.ts'
import { i18n } from '../i18n/index.ts'
import { platformFetch } from '../platform/index.ts'

const CHAT_MAX_RETRIES = 2

export interface RetryOptions {
  /** The time that each attempt has until its answer begins. */
  timeoutMs?: number | undefined
  retries?: number | undefined
  signal?: AbortSignal | undefined
  retryOnTimeout?: boolean | undefined
}

/** Resolves with the last response, whatever its status. */
export function fetchWithRetry(
  url: string,
  request: Pick<RequestInit, 'method' | 'headers' | 'body'>,
  { timeoutMs = 60_000, retries = CHAT_MAX_RETRIES, signal, retryOnTimeout = true }: RetryOptions = {},
): Promise<Response> {
  const error = () => new Error(i18n.t('app:ai.requestTimeout', { seconds: Math.round(timeoutMs / 1000) }))
  const timeout = { ms: timeoutMs, error, isRetried: retryOnTimeout }
  return retryingFetch(platformFetch, url, request, { retries, timeout, signal })
}
