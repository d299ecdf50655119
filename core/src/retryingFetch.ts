// Sends a request to a service that may be busy, and repeats it after a wait, up to a limit.

export type SendRequest = (url: string, request: RequestInit) => Promise<Response>

export interface RetryPolicy {
  /** The number of attempts after the first. */
  retries: number
  /** The time that each attempt has until its answer begins. */
  timeout?: { ms: number; error(): Error; isRetried: boolean }
  signal?: AbortSignal | undefined
  pause?: ((ms: number) => Promise<void>) | undefined
}

/** Returns the wait before a retry. Retries are counted from 0. */
export const backoffMs = (retry: number): number => 500 * 2 ** retry

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/** Resolves to the last response, whatever its status. */
export async function retryingFetch(
  send: SendRequest,
  url: string,
  request: Pick<RequestInit, 'method' | 'headers' | 'body'>,
  { retries, timeout, signal, pause = sleep }: RetryPolicy,
): Promise<Response> {
  for (let attempt = 0; ; attempt++) {
    if (signal?.aborted) throw new DOMException('Aborted', 'AbortError')
    const overdue = new AbortController()
    const timer = timeout && setTimeout(() => overdue.abort(), timeout.ms)
    try {
      const response = await send(url, {
        ...request,
        signal: signal ? AbortSignal.any([signal, overdue.signal]) : overdue.signal,
      })
      const isBusy = response.status === 429 || response.status >= 500
      if (!isBusy || attempt >= retries) return response
      response.body?.cancel().catch(() => {}) // nobody reads this answer
    } catch (error) {
      if (signal?.aborted) throw error
      const isLast = attempt >= retries
      if (timeout && overdue.signal.aborted && (isLast || !timeout.isRetried)) throw timeout.error()
      if (isLast) throw error
    } finally {
      clearTimeout(timer)
    }
    await pause(backoffMs(attempt))
  }
}
