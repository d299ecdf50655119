/*
 * Tests the proxy for web requests against a real server on this machine. `start` sends a request
 * through the channels as the page would, and the server picks its answer from `answers` by the
 * path. What the proxy sends back is collected in `messages`, which `received` polls because
 * chunks and ends arrive after the head. `messages` and `page` are made anew before each test, but
 * `answers` keeps the paths that a test adds or replaces.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'
import type { HttpRequest, HttpResponseHead } from '@quillmere/core/bridge/windowBridge.ts'
import { followProxySettings } from '@quillmere/core/node/proxy.ts'
import { Channels, type Page } from '@quillmere/shell/channels.ts'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { registerHttpProxy } from './http.ts'

const answers: Record<string, (request: IncomingMessage, response: ServerResponse) => unknown> = {
  '/echo': async (request, response) => {
    const { method, headers } = request
    response.statusMessage = 'As Asked'
    response.end(JSON.stringify([method, headers['user-agent'], headers.referer, await text(request)]))
  },
  '/moved': (_request, response) => response.writeHead(302, { location: '/missing' }).end(),
  '/missing': (_request, response) => response.writeHead(404, { 'set-cookie': ['a=1', 'b=2'] }).end('gone'),
  '/nothing': (_request, response) => response.writeHead(204).end(),
  '/stream': (_request, response) => response.write('first'),
  '/never': () => {},
  '/dropped': (_request, response) => {
    // Only 4 of the 100 promised bytes are sent, so the client can tell that the body broke off.
    // The connection is destroyed in the callback of the write, not before it.
    response.writeHead(200, { 'content-length': 100 })
    response.write('half', () => response.destroy())
  },
}

const channels = new Channels()
/**
 * A path without an entry gets no answer, and its request stays open.
 */
const server = createServer((request, response) => answers[request.url ?? '']?.(request, response))
let origin: string
let messages: unknown[][]
let page: Page & { alive: boolean }

beforeAll(async () => {
  registerHttpProxy(channels)
  await once(server.listen(0, '127.0.0.1'), 'listening')
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  // `close` only refuses new connections. The second call ends those that are still open.
  server.close()
  server.closeAllConnections()
})
beforeEach(() => {
  messages = []
  page = {
    alive: true,
    // Bytes become text, so that the tests can compare chunks with plain strings.
    send(channel, id, value) {
      if (!this.alive) return
      messages.push([
        channel.replace('velto:http:', ''),
        id,
        value instanceof Uint8Array ? String(Buffer.from(value)) : value,
      ])
    },
  }
})

function start(id: string, url: string, request: Partial<HttpRequest> = {}): Promise<HttpResponseHead> {
  // A path such as `/echo` gets the server's origin, while a complete address such as `data:,x`
  // stays as it is.
  const whole = { url: new URL(url, origin).href, method: 'GET', headers: [], body: null, ...request }
  return channels.request(page, 'velto:http:start', [id, whole]) as Promise<HttpResponseHead>
}
const abort = (id: string) => channels.message(page, 'velto:http:abort', [id])
/**
 * Compares the whole list, so a message too many fails as well as a missing one.
 */
const received = (...expected: unknown[][]) => vi.waitFor(() => expect(messages).toEqual(expected))

test('a request goes out as the page wrote it, and its answer comes back in pieces', async () => {
  const headers: HttpRequest['headers'] = [
    ['User-Agent', 'velto/0.1'],
    ['Referer', 'http://example.org/'],
  ]
  // This character takes three bytes in UTF-8, so the echo also shows that the body's bytes arrive
  // unchanged.
  const body = new TextEncoder().encode('问')
  expect(await start('1', '/echo', { method: 'POST', headers, body })).toMatchObject({
    status: 200,
    statusText: 'As Asked',
  })
  await received(['chunk', '1', '["POST","velto/0.1","http://example.org/","问"]'], ['end', '1', undefined])
  messages = []
  // `fetch` throws for a GET with a body. The proxy therefore leaves the body out, and the echo
  // reads an empty text.
  await start('2', '/echo', { headers, body })
  await received(['chunk', '2', '["GET","velto/0.1","http://example.org/",""]'], ['end', '2', undefined])
})

test('after a redirect the page learns the last address, and an error status is not an exception', async () => {
  const head = await start('1', '/moved')
  expect([head.status, head.url]).toEqual([404, `${origin}/missing`])
  // Cookies must stay separate pairs, because joined by commas they could not be told apart
  // reliably.
  expect(head.headers.filter(([name]) => name === 'set-cookie')).toEqual([
    ['set-cookie', 'a=1'],
    ['set-cookie', 'b=2'],
  ])
  await received(['chunk', '1', 'gone'], ['end', '1', undefined])
})

test('a response without a body ends after its headers', async () => {
  expect((await start('1', '/nothing')).status).toBe(204)
  // The end is sent with `setImmediate`, so the page has the head before it hears that the request
  // is over.
  expect(messages).toEqual([])
  await received(['end', '1', undefined])
})

test('a request can be aborted before its headers arrive and in the middle of its body', async () => {
  const unanswered = start('1', '/never')
  // Gives the request time to reach the server, so that the abort comes while it waits for
  // headers.
  await wait(50)
  abort('1')
  await expect(unanswered).rejects.toThrow('aborted')
  await start('2', '/stream')
  await received(['chunk', '2', 'first'])
  // The first abort removes the entry of `2`. The second one and the unknown id find nothing and
  // do nothing, so only one error arrives.
  for (const id of ['2', '2', 'unknown']) abort(id)
  await received(['chunk', '2', 'first'], ['error', '2', 'This operation was aborted'])
})

test('a connection that breaks off in the body is an error, not the end of the response', async () => {
  await start('1', '/dropped')
  await received(['chunk', '1', 'half'], ['error', '1', expect.stringContaining('terminated')])
})

test('a failed request says why, and only web addresses are allowed', async () => {
  // A server that has listened and closed leaves a port at which nobody answers, hence the refused
  // connection.
  const closed = createServer()
  await once(closed.listen(0, '127.0.0.1'), 'listening')
  const { port } = closed.address() as AddressInfo
  await once(closed.close(), 'close')
  await expect(start('1', `http://127.0.0.1:${port}/`)).rejects.toThrow(/^fetch failed: connect ECONNREFUSED/)
  await expect(start('1', 'file:///etc/passwd')).rejects.toThrow('不支持的地址：file:///etc/passwd')
  await expect(start('1', 'data:,x')).rejects.toThrow('不支持的地址：data:,x')
})

test('the requests of a closed page are stopped, also those that no server has answered', async () => {
  const open = new Set<string>()
  for (const path of ['/endless', '/silent']) {
    answers[path] = (_request, response) => {
      open.add(path)
      if (path === '/endless') response.write('more')
      // The server sees `close` when the client drops the connection, so an empty set proves that
      // the requests were really stopped.
      response.on('close', () => open.delete(path))
    }
  }
  await start('1', '/endless')
  const unanswered = start('2', '/silent')
  await vi.waitFor(() => expect(open.size).toBe(2))
  // The proxy aborts only requests whose page is no longer alive, so this must change before the
  // page is removed.
  page.alive = false
  channels.removePage(page)
  await expect(unanswered).rejects.toThrow()
  await vi.waitFor(() => expect(open.size).toBe(0))
})

test('a slow server never runs into a time limit', async () => {
  // Holds the unfinished responses until the plain `fetch` below has given up.
  const silent: ServerResponse[] = []
  answers['/silent'] = (_request, response) => silent.push(response)
  answers['/halfway'] = (_request, response) => response.write('one', () => silent.push(response))
  // This client stands in for the usual one, but gives up after a moment instead of five minutes.
  const place = Symbol.for('undici.globalDispatcher.2')
  const usual = Reflect.get(globalThis, place)
  Reflect.set(globalThis, place, new usual.constructor({ headersTimeout: 100, bodyTimeout: 100 }))
  try {
    const head = start('1', '/silent')
    await start('2', '/halfway')
    // This request has no patient client and fails, which proves that the short limits are in
    // force while the other two requests wait.
    await expect(fetch(`${origin}/silent`)).rejects.toThrow()
    for (const response of silent) response.end()
    await head
    await vi.waitFor(() => expect(messages.filter(([kind]) => kind === 'end').length).toBe(2))
  } finally {
    Reflect.set(globalThis, place, usual)
  }
})

test("requests go through the user's proxy, except those to this machine", async () => {
  const asked: unknown[] = []
  // For an https address the client first asks the proxy for a tunnel with CONNECT, and `url` is
  // then the host with its port. The refusal makes the request fail.
  const proxy = createServer().on('connect', ({ url }, socket) => {
    asked.push(url)
    socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
  })
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  const address = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`
  // `NO_PROXY` does not name this machine, so the exception for it cannot come from these
  // settings.
  const stop = followProxySettings({ https_proxy: address, HTTP_PROXY: address, NO_PROXY: 'inside.test' })
  try {
    await expect(start('far', 'https://far.test/')).rejects.toThrow()
    // The list still holds only the first request, so the one to the test server went past the
    // proxy.
    expect([(await start('near', '/nothing')).status, asked]).toEqual([204, ['far.test:443']])
  } finally {
    stop()
    proxy.close()
  }
})
