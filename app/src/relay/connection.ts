// One connection to the relay service, from its opening to the reason why it ended.

import type { CallFrame } from './calls.ts'

export const RELAY_TIMINGS = {
  connectMs: 20_000,
  pingEveryMs: 30_000,
  pongWithinMs: 10_000,
  /** The wait before the next attempt doubles from `retryFromMs` up to `retryUpToMs`. */
  retryFromMs: 1000,
  retryUpToMs: 30_000,
}

export interface ConnectionOptions {
  url: string
  secret: string
  timings: typeof RELAY_TIMINGS
  /** The signal that is aborted when the application quits. */
  quit: AbortSignal
  onOpen(socket: WebSocket): void
  onAcknowledged(): void
  onCall(call: CallFrame, socket: WebSocket): void
}

const REPLACED = 4001
const NORMAL_CLOSURE = 1000

/** Resolves to the reason why the connection ended. Rejects only for an invalid URL. */
export async function connectOnce({ url, secret, timings, quit, ...on }: ConnectionOptions): Promise<string> {
  const { promise, resolve } = Promise.withResolvers<string>()
  const listening = new AbortController()
  const { signal } = listening
  // Node's WebSocket accepts headers as its second argument, a browser's does not.
  const settings = { headers: { Authorization: `Bearer ${secret}` } } as unknown as string[]
  const socket = new WebSocket(url, settings)
  const connectTimer = setTimeout(end, timings.connectMs, 'connect timed out')
  let pingTimer: NodeJS.Timeout | undefined
  let pongTimer: NodeJS.Timeout | undefined

  /** Ends the connection, and ignores everything that still arrives on the socket. */
  function end(reason: string): void {
    for (const timer of [connectTimer, pingTimer, pongTimer]) clearTimeout(timer)
    listening.abort()
    socket.close()
    resolve(reason)
  }

  function open(): void {
    clearTimeout(connectTimer)
    pingTimer = setInterval(ping, timings.pingEveryMs)
    on.onOpen(socket)
  }

  function ping(): void {
    socket.send('ping')
    pongTimer ??= setTimeout(end, timings.pongWithinMs, `no pong within ${timings.pongWithinMs / 1000}s`)
  }

  function receive({ data }: MessageEvent): void {
    if (data === 'pong') {
      clearTimeout(pongTimer)
      pongTimer = undefined
      return
    }
    const frame = parseFrame(data)
    if (frame?.type === 'hello_ack') on.onAcknowledged()
    if (frame?.type === 'call') on.onCall(frame as CallFrame, socket)
  }

  function leave(): void {
    socket.close(NORMAL_CLOSURE, 'app exit')
    end('app exit')
  }

  // Every error is followed by a "close" event, so errors need no listener.
  socket.addEventListener('open', open, { signal })
  socket.addEventListener('message', receive, { signal })
  socket.addEventListener('close', ({ code }) => end(code === REPLACED ? 'replaced' : `closed by relay (${code})`), {
    signal,
  })
  quit.addEventListener('abort', leave, { signal })
  return promise
}

function parseFrame(data: unknown): { type?: unknown } | null {
  try {
    return JSON.parse(typeof data === 'string' ? data : '')
  } catch {
    console.warn('[relay] ignored unparseable frame')
    return null
  }
}
