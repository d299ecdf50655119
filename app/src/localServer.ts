// The loopback HTTP server. The browser extension posts pages to it, the assistant and other tool servers post tool
// calls, and the interface shows its video player. Every program and web page on this machine can send requests here,
// so all that do something need the token.

import { randomBytes, timingSafeEqual } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { finished } from 'node:stream/promises'
import { isRecord } from '@quillmere/core/isRecord.ts'
import { callTimeoutMs, PORT_CANDIDATES } from '@quillmere/core/localServer.ts'
import { extensionTokenPath } from '@quillmere/core/paths.ts'
import { youtubeVideoId } from '@quillmere/core/youtube.ts'
import { emit } from './ipc.ts'
import { isUiEn, tr } from './language.ts'
import { sendPlayerPage } from './localServer/playerPage.ts'
import { readSecret, writeSecret } from './secretFile.ts'
import { DispatchError, dispatchToFrontend, timeoutMessage } from './toolBridge.ts'

export const MAX_BODY_BYTES = 10 * 1024 * 1024
/** The time for which a caller may go on sending a body that is too large. */
const LINGER_MS = 2000

// The browser extension sends its requests from the pages that it captures.
const CORS_HEADERS = {
  'Content-Type': 'application/json; charset=utf-8',
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': 'Content-Type, X-Import-Token',
  'Access-Control-Allow-Methods': 'GET, POST, OPTIONS',
  'Access-Control-Allow-Private-Network': 'true',
}

export interface LocalEndpoint {
  token: string
  port: number
}

/**
 * An error that becomes an answer with `ok: false` and the message as `error`. If a tool fails, the status is still
 * 200.
 */
class Refusal extends Error {
  readonly status: number
  constructor(status: number, message: string) {
    super(message)
    this.status = status
  }
}

type Action = (request: IncomingMessage) => object | Promise<object>

/** The requests that need the token, by method and path. */
const actions = new Map<string, Action>([
  ['GET /auth-check', () => ({})],
  ['POST /import', handleImport],
  ['POST /mcp/call', handleCall],
  ['GET /mcp/lang', () => ({ ui_language: isUiEn() ? 'en' : 'zh' })],
])

let endpoint: LocalEndpoint | null = null

/** Returns null while the server is not listening. */
export function localEndpoint(): LocalEndpoint | null {
  return endpoint
}

/** Starts the server. Errors are logged, not thrown: the application also works without the server. */
export async function startLocalServer(ports = PORT_CANDIDATES): Promise<void> {
  let token: string
  try {
    token = await loadOrCreateToken()
  } catch (error) {
    console.error('[extension] token setup failed, extension import channel not started:', error)
    return
  }
  for (const candidate of ports) {
    const server = createServer((request, response) => void serve(request, response, token))
    try {
      await once(server.listen(candidate, '127.0.0.1'), 'listening')
    } catch {
      continue // another program has the port
    }
    // The error may be a connection that cannot be accepted because too many files are open.
    server.on('error', (error) => console.error('[extension] server error:', error))
    const { port } = server.address() as AddressInfo
    endpoint = { token, port }
    return
  }
  console.error(`[extension] all candidate ports ${ports.join(',')} unavailable, extension import channel not started`)
}

async function loadOrCreateToken(): Promise<string> {
  const path = extensionTokenPath()
  const stored = (await readSecret(path))?.trim()
  if (stored && /^[0-9a-f]{64}$/i.test(stored)) return stored
  const token = randomBytes(32).toString('hex')
  await writeSecret(path, token)
  return token
}

async function serve(request: IncomingMessage, response: ServerResponse, token: string): Promise<void> {
  try {
    await route(request, response, token)
  } catch (error) {
    if (error instanceof Refusal) {
      const { status, message } = error
      if (status === 413) await refuseBody(request, response, { ok: false, error: message })
      else send(response, status, { ok: false, error: message })
      return
    }
    console.error('[extension] request failed:', error)
    if (!response.headersSent) send(response, 500, { ok: false, error: 'INTERNAL' })
  }
}

async function route(request: IncomingMessage, response: ServerResponse, token: string): Promise<void> {
  const { method, url = '', headers } = request
  const path = url.split('?', 1)[0] ?? ''
  // A web page can point its own host name at our address, and the browser would then treat us as part of that page.
  if (!/^(127\.0\.0\.1|localhost)(:\d+)?$/i.test(headers.host ?? '')) throw new Refusal(404, 'NOT_FOUND')
  if (method === 'OPTIONS') {
    response.writeHead(204, CORS_HEADERS).end()
    return
  }
  if (method === 'GET' && path === '/ping') return send(response, 200, { ok: true, app: 'quillmere' })
  if (method === 'GET' && path.startsWith('/youtube/')) return sendPlayerPage(path.slice('/youtube/'.length), response)
  const action = actions.get(`${method} ${path}`)
  if (!action) throw new Refusal(404, 'NOT_FOUND')
  if (!isToken(headers['x-import-token'], token)) throw new Refusal(401, 'BAD_TOKEN')
  send(response, 200, { ok: true, ...(await action(request)) })
}

/** Compares the tokens, in the same time for every wrong one, so that the time does not give away a part of it. */
function isToken(given: string | string[] | undefined, token: string): boolean {
  const [guess, wanted] = [Buffer.from(String(given)), Buffer.from(token)]
  return guess.length === wanted.length && timingSafeEqual(guess, wanted)
}

function send(response: ServerResponse, status: number, answer: object): void {
  response.writeHead(status, CORS_HEADERS).end(JSON.stringify(answer))
}

/**
 * Answers that the body is too large, and reads and drops the rest of it: a caller that is cut off while sending never
 * sees the answer.
 */
async function refuseBody(request: IncomingMessage, response: ServerResponse, answer: object): Promise<void> {
  const text = JSON.stringify(answer)
  response.writeHead(413, { ...CORS_HEADERS, 'Content-Length': text.length, Connection: 'close' }).write(text)
  await finished(request.resume(), { signal: AbortSignal.timeout(LINGER_MS) }).catch(() => {})
  response.end()
}

async function readBody(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    size += chunk.length
    if (size > MAX_BODY_BYTES) throw new Refusal(413, 'TOO_LARGE')
    chunks.push(chunk)
  }
  return Buffer.concat(chunks).toString()
}

async function handleImport(request: IncomingMessage): Promise<object> {
  const page = parse(await readBody(request), () => 'BAD_PAYLOAD')
  const url = textOr(page.url, '')
  const html = textOr(page.html, '')
  if (!url.trim() || (!html.trim() && !youtubeVideoId(url))) throw new Refusal(400, 'BAD_PAYLOAD')
  const { siteName = null, capturedAt = null } = page
  const delivered = emit('extension-import', { url, title: textOr(page.title, ''), html, siteName, capturedAt })
  if (!delivered) throw new Refusal(500, 'EMIT_FAILED')
  return {}
}

async function handleCall(request: IncomingMessage): Promise<object> {
  const call = parse(await readBody(request), (reason) => tr(`JSON 不合法: ${reason}`, `Invalid JSON: ${reason}`))
  const tool = textOr(call.tool, '').trim()
  if (!tool) throw new Refusal(400, tr('缺少 tool', 'Missing tool'))
  const args = call.args ?? {}
  if (!isRecord(args)) throw new Refusal(400, tr('args 必须是 JSON 对象', 'args must be a JSON object'))
  const timeoutMs = callTimeoutMs(tool)
  const reply = await dispatchToFrontend('tools/call', tool, args, timeoutMs).catch((error) => {
    const isTimeout = error instanceof DispatchError && error.kind === 'timeout'
    throw isTimeout ? new Refusal(200, timeoutMessage(tool, timeoutMs)) : new Refusal(500, 'EMIT_FAILED')
  })
  if (!reply.ok) throw new Refusal(200, reply.error || tr('工具执行失败', 'Tool execution failed'))
  return { result: reply.result }
}

/** Parses the body. Returns an empty object for JSON that is not an object. */
function parse(body: string, refusal: (reason: string) => string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(body)
    return isRecord(value) ? value : {}
  } catch (error) {
    throw new Refusal(400, refusal((error as Error).message))
  }
}

function textOr(value: unknown, fallback: string): string {
  return typeof value === 'string' ? value : fallback
}
