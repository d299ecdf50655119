// Sends the interface's web requests, since the page itself may not reach any address, and streams the responses back.

import type { HttpRequest, HttpResponseHead } from '@quillmere/core/bridge/windowBridge.ts'
import type { Channels, Page } from '@quillmere/shell/channels.ts'
import { bytes, type Check, list, optional, record, text } from './arguments.ts'
import { tr } from './language.ts'

const headerPair: Check<[string, string]> = (value, name) => {
  const [header, content] = list(text)(value, name)
  return [text(header, name), text(content, name)]
}
const requestRecord = record<HttpRequest>({
  url: text,
  method: text,
  headers: list(headerPair),
  body: (value, name) => optional(bytes)(value, name) ?? null,
})

/** All running requests, kept until the end of their bodies. */
const inflight = new Map<string, { page: Page; abort: AbortController }>()

export function registerHttpProxy(channels: Channels): void {
  channels.handle('velto:http:start', (page, id, request) =>
    start(page, text(id, 'id'), requestRecord(request, 'request')),
  )
  channels.on('velto:http:abort', (_page, id) => {
    inflight.get(id)?.abort.abort()
    inflight.delete(id)
  })
  // The page's time limits have gone with it, so a request to a silent server would stay open for good.
  channels.onPageGone(() => {
    for (const { page, abort } of inflight.values()) if (!page.alive) abort.abort()
  })
}

function onlyHttp(url: string): void {
  const { protocol } = new URL(url)
  if (protocol !== 'http:' && protocol !== 'https:')
    throw new Error(tr(`不支持的地址：${url}`, `Not a web address: ${url}`))
}

async function start(page: Page, id: string, request: HttpRequest): Promise<HttpResponseHead> {
  onlyHttp(request.url)
  const abort = new AbortController()
  inflight.set(id, { page, abort })
  const response = await send(request, abort.signal).catch((error) => {
    inflight.delete(id)
    throw new Error(messageWithReason(error), { cause: error })
  })
  if (response.body) {
    void pump(page, id, response.body)
  } else {
    inflight.delete(id)
    setImmediate(() => page.send('velto:http:end', id))
  }
  const { status, statusText, headers, url } = response
  return { status, statusText, headers: [...headers], url }
}

/** Streams one body to the page: its chunks, then one end or one error. */
async function pump(page: Page, id: string, body: ReadableStream<Uint8Array>): Promise<void> {
  try {
    for await (const chunk of body) page.send('velto:http:chunk', id, chunk)
    page.send('velto:http:end', id)
  } catch (error) {
    page.send('velto:http:error', id, messageWithReason(error))
  } finally {
    inflight.delete(id)
  }
}

function send({ url, method, headers, body }: HttpRequest, signal: AbortSignal): Promise<Response> {
  const carriesBody = !/^(get|head)$/i.test(method)
  const options = { method, headers, body: carriesBody ? (body as Uint8Array<ArrayBuffer> | null) : null, signal }
  return fetch(url, { ...options, dispatcher: patientClient() } as RequestInit)
}

interface Client {
  compose(layer: (dispatch: Dispatch) => Dispatch): Client
}
type Dispatch = (options: object, handler: unknown) => boolean

/** Returns the client behind `fetch`, without its limit of five minutes for a server that sends nothing. */
function patientClient(): Client | undefined {
  void Headers // the first use of a web class creates the client
  const client: Client | undefined = Reflect.get(globalThis, Symbol.for('undici.globalDispatcher.2'))
  return client?.compose(
    (dispatch) => (options, handler) => dispatch({ ...options, headersTimeout: 0, bodyTimeout: 0 }, handler),
  )
}

/** Returns an error's message with the reason from its cause: the message of `fetch` alone is only "fetch failed". */
export function messageWithReason(error: unknown): string {
  const { message, cause } = error as Error & { cause?: Partial<NodeJS.ErrnoException> }
  const reason = cause?.message || cause?.code
  return reason ? `${message}: ${reason}` : message
}
