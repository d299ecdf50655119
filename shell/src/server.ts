// Serves the window's pages and files, and carries its messages, on loopback only. Everything that is not public
// text of the interface needs the secrets that only the application's own window was given.

import { createReadStream } from 'node:fs'
import {
  createServer,
  type IncomingMessage,
  request as proxyRequest,
  type Server,
  type ServerResponse,
} from 'node:http'
import { connect } from 'node:net'
import type { Duplex } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { type WebSocket, WebSocketServer } from 'ws'
import type { SchemeAnswer, SchemeHandler } from './schemes.ts'

export interface ServerOptions {
  /** The address at which the window sees this server, whatever its port. */
  origin: string
  cookie: { name: string; value: string }
  token: string
  /** The address from which the pages really come. Development only. */
  devServer?: URL | undefined
  /** Page requests wait for this promise. */
  ready: Promise<void>
  handlers: Map<string, SchemeHandler>
  onSocket(socket: WebSocket): void
}

const ASSET_PATH = '/~asset/'
const BRIDGE_PATH = '/~bridge'
// Assets share the interface's origin, so they may only be looked at or read, never run or shown as a page.
const ASSET_USES = new Set(['image', 'audio', 'video', 'track', 'empty'])
const MAX_MESSAGE_BYTES = 1024 ** 3

export function createPageServer(options: ServerOptions): { http: Server; close(): void } {
  const { host } = new URL(options.origin)
  const server = createServer((request, response) => {
    if (request.headers.host !== host) refuse(response)
    else if (request.url?.startsWith(ASSET_PATH)) serveAsset(options, request, response)
    else servePage(options, request, response)
  })
  const sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false, maxPayload: MAX_MESSAGE_BYTES })
  server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    socket.on('error', () => socket.destroy())
    if (isOurPage(options, request)) sockets.handleUpgrade(request, socket, head, options.onSocket)
    else if (options.devServer && request.headers.host === host && !request.url?.startsWith('/~')) {
      proxySocket(options.devServer, request, socket, head)
    } else socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n')
  })
  return {
    http: server,
    close() {
      for (const socket of sockets.clients) socket.terminate()
      server.closeAllConnections()
    },
  }
}

function isOurPage({ origin, token, cookie }: ServerOptions, request: IncomingMessage): boolean {
  return (
    request.headers.host === new URL(origin).host &&
    request.headers.origin === origin &&
    request.url === `${BRIDGE_PATH}?${token}` &&
    hasCookie(request, cookie)
  )
}

function hasCookie(request: IncomingMessage, { name, value }: ServerOptions['cookie']): boolean {
  return (request.headers.cookie ?? '').split('; ').includes(`${name}=${value}`)
}

async function serveAsset(options: ServerOptions, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const use = String(request.headers['sec-fetch-dest'])
  if (!hasCookie(request, options.cookie) || !ASSET_USES.has(use)) return refuse(response)
  const path = request.url?.slice(ASSET_PATH.length) ?? ''
  await answer(options, 'asset', `asset://localhost/${path}`, request, response)
}

async function servePage(options: ServerOptions, request: IncomingMessage, response: ServerResponse): Promise<void> {
  await options.ready
  if (options.devServer) proxyPage(options.devServer, request, response)
  else await answer(options, 'app', `app://bundle${request.url}`, request, response)
}

async function answer(
  { handlers }: ServerOptions,
  scheme: string,
  url: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(response, 405)
  const handler = handlers.get(scheme)
  if (!handler) return refuse(response, 404)
  try {
    const result = await handler({ url, range: request.headers.range })
    response.writeHead(result.status, { ...result.headers, 'X-Content-Type-Options': 'nosniff' })
    if (request.method === 'HEAD') response.end()
    else await sendBody(result.body, response)
  } catch {
    // The request could not be understood, the file changed while it was read, or the page cancelled the request.
    if (response.headersSent) response.destroy()
    else refuse(response, 400)
  }
}

async function sendBody(body: SchemeAnswer['body'], response: ServerResponse): Promise<void> {
  if (typeof body === 'string') response.end(body)
  else if (body.end < body.start) response.end()
  else await pipeline(createReadStream(body.file, { start: body.start, end: body.end }), response)
}

function refuse(response: ServerResponse, status = 403): void {
  response.writeHead(status, { 'Content-Type': 'text/plain' }).end()
}

function proxyPage(target: URL, request: IncomingMessage, response: ServerResponse): void {
  const { method, url, headers } = request
  const onward = proxyRequest(new URL(url ?? '/', target), { method, headers: { ...headers, host: target.host } })
  onward.on('response', (answered) => {
    response.writeHead(answered.statusCode ?? 502, answered.headers)
    answered.pipe(response)
  })
  onward.on('error', () => refuse(response, 502))
  request.pipe(onward)
}

/** The development server's own socket, over which it replaces changed modules. */
function proxySocket(target: URL, request: IncomingMessage, socket: Duplex, head: Buffer): void {
  const onward = connect(Number(target.port || 80), target.hostname, () => {
    const headers = { ...request.headers, host: target.host, origin: target.origin }
    const lines = Object.entries(headers).map(([name, value]) => `${name}: ${value}`)
    onward.write(`GET ${request.url} HTTP/1.1\r\n${lines.join('\r\n')}\r\n\r\n`)
    onward.write(head)
    onward.pipe(socket).pipe(onward)
  })
  onward.on('error', () => socket.destroy())
}
