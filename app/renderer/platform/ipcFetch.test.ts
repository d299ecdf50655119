// @vitest-environment node

import type { HttpRequest, HttpResponseHead } from '@quillmere/core/bridge/windowBridge.ts'
import { expect, test } from 'vitest'
import { createIpcFetch } from './ipcFetch.ts'

const ADDRESS = 'http://books.test/page'
/**
 * The address differs from the requested one, so a test can tell that the response reports the
 * address from the head.
 */
const HEAD: HttpResponseHead = { status: 200, statusText: 'OK', headers: [['x-kind', 'page']], url: `${ADDRESS}/final` }

/** Stands in for the main process. The test decides in which order its messages arrive. */
function openProxy() {
  const started: Array<{ id: string; request: HttpRequest }> = []
  const aborted: string[] = []
  // Empty only until `createIpcFetch` returns, because it registers all three handlers while it
  // runs.
  const handlers = {} as {
    chunk: (id: string, bytes: Uint8Array) => void
    end: (id: string) => void
    error: (id: string, message: string) => void
  }
  // Each registration adds its handler under its own key, and the unsubscribe function it returns
  // does nothing.
  const listen = (added: Partial<typeof handlers>) => {
    Object.assign(handlers, added)
    return () => {}
  }
  // All requests of one proxy share this head. It can be settled before a request starts, which
  // then gets its answer at once.
  const head = Promise.withResolvers<HttpResponseHead>()
  const fetch = createIpcFetch({
    http: {
      start(id, request) {
        started.push({ id, request })
        return head.promise
      },
      abort: (id) => void aborted.push(id),
      onChunk: (chunk) => listen({ chunk }),
      onEnd: (end) => listen({ end }),
      onError: (error) => listen({ error }),
    },
  })
  // Messages go to the first request. Before that has started they carry the id `none`, which
  // matches no transfer, and are lost.
  const id = () => started[0]?.id ?? 'none'
  return {
    fetch,
    started,
    aborted,
    answer: (changes: Partial<HttpResponseHead> = {}) => head.resolve({ ...HEAD, ...changes }),
    refuse: (message: string) => head.reject(new Error(message)),
    chunk: (text: string) => handlers.chunk(id(), new TextEncoder().encode(text)),
    end: () => handlers.end(id()),
    fail: (message: string) => handlers.error(id(), message),
  }
}

/** Waits until all pending promises have settled. */
const settle = () => new Promise((resolve) => setTimeout(resolve))

/**
 * Keeps a failure as the last entry instead of throwing it, so that a test sees the pieces read
 * before it as well.
 */
async function readAll(response: Response): Promise<Array<string | Error>> {
  const pieces: Array<string | Error> = []
  try {
    for await (const piece of response.body ?? []) pieces.push(new TextDecoder().decode(piece))
  } catch (error) {
    pieces.push(error as Error)
  }
  return pieces
}

test.each([
  ['after the head', ['head', 'one', 'two', 'end'], ['one', 'two']],
  ['before the head', ['one', 'two', 'end', 'head'], ['one', 'two']],
  ['around the head', ['one', 'head', 'two', 'end'], ['one', 'two']],
  ['and break off after the head', ['head', 'one', 'two', 'error'], ['one', 'two', new TypeError('line dropped')]],
  ['and break off before the head', ['one', 'error', 'head'], ['one', new TypeError('line dropped')]],
])('pieces that arrive %s are all read in order', async (_name, messages, expected) => {
  const proxy = openProxy()
  const answer = proxy.fetch(ADDRESS)
  // Building the message is asynchronous, so the request reaches `start` a little later. A piece
  // sent without this wait would be lost.
  await settle()
  for (const message of messages) {
    if (message === 'head') proxy.answer()
    else if (message === 'end') proxy.end()
    else if (message === 'error') proxy.fail('line dropped')
    else proxy.chunk(message)
    // Lets each message take full effect before the next one, so the listed order is the order
    // that the code meets.
    await settle()
  }
  const response = await answer
  // The head is delivered even in the last row, where the error comes first. That error waits in
  // the queue behind `one` and appears only when the body is read.
  expect([response.status, response.url, response.headers.get('x-kind')]).toEqual([200, HEAD.url, 'page'])
  expect(await readAll(response)).toEqual(expected)
  // A transfer that ended or failed by itself is already forgotten, so nothing is left to abort.
  expect(proxy.aborted).toEqual([])
})

test('a piece of a body can be read before the next one has arrived', async () => {
  const proxy = openProxy()
  proxy.answer()
  const reader = (await proxy.fetch(ADDRESS)).body?.getReader()
  // The read begins while no piece exists. It would never resolve here if the body were collected
  // first, since no end is sent.
  const first = reader?.read()
  proxy.chunk('one')
  expect((await first)?.value).toEqual(new TextEncoder().encode('one'))
})

test.each([
  ['HEAD', 200],
  ['GET', 204],
  ['GET', 304],
])('a %s request answered with %i has no body, and the end that follows changes nothing', async (method, status) => {
  const proxy = openProxy()
  proxy.answer({ status })
  const response = await proxy.fetch(ADDRESS, { method })
  // The transfer was dropped when the head arrived, so this end finds no stream to close. The HEAD
  // row has status 200, which shows that the method alone can rule out a body.
  proxy.end()
  expect([response.status, response.body]).toEqual([status, null])
})

test('a request goes out with its bytes and every header that was listed', async () => {
  const proxy = openProxy()
  proxy.answer()
  const headers = { Referer: 'http://books.test/', 'User-Agent': 'Reader' }
  await Promise.all([proxy.fetch(ADDRESS, { headers }), proxy.fetch(ADDRESS, { method: 'POST', body: 'é', headers })])
  // `Headers` lowercases names and lists them sorted. The string body adds a content type, which
  // therefore comes first in the POST, and `é` becomes the two bytes C3 A9.
  const listed = [
    ['referer', 'http://books.test/'],
    ['user-agent', 'Reader'],
  ]
  expect(proxy.started.map(({ request }) => request)).toEqual([
    { url: ADDRESS, method: 'GET', headers: listed, body: null },
    {
      url: ADDRESS,
      method: 'POST',
      headers: [['content-type', 'text/plain;charset=UTF-8'], ...listed],
      body: new Uint8Array([0xc3, 0xa9]),
    },
  ])
  // Both requests may start in the same millisecond; the counter at the end of the id keeps them
  // apart.
  expect(new Set(proxy.started.map(({ id }) => id)).size).toBe(2)
})

test('a refused connection rejects with a TypeError that has the reason', async () => {
  const proxy = openProxy()
  proxy.refuse('connect ECONNREFUSED')
  await expect(proxy.fetch(ADDRESS)).rejects.toEqual(new TypeError('connect ECONNREFUSED'))
})

test('a request that was aborted beforehand is not sent', async () => {
  const proxy = openProxy()
  // `toBe` demands the caller's own reason, not an error wrapped around it.
  await expect(proxy.fetch(ADDRESS, { signal: AbortSignal.abort('too late') })).rejects.toBe('too late')
  expect(proxy.started).toEqual([])
})

test('an abort before the head ends the download and gives its own reason', async () => {
  const proxy = openProxy()
  const controller = new AbortController()
  const answer = proxy.fetch(ADDRESS, { signal: controller.signal })
  await settle()
  controller.abort('time is up')
  // The main process answers an abort with a failure of its own. The signal is checked before that
  // failure is wrapped, so the caller gets `time is up`, and the second `stop` finds no transfer
  // and sends no second abort.
  proxy.refuse('This operation was aborted')
  await expect(answer).rejects.toBe('time is up')
  expect(proxy.aborted).toEqual([proxy.started[0]?.id])
})

test.each([
  ['in flight', false, 1],
  ['that has arrived but is not read yet', true, 0],
])('an abort stops a body %s', async (_name, hasEnded, aborts) => {
  const proxy = openProxy()
  const controller = new AbortController()
  proxy.answer()
  const response = await proxy.fetch(ADDRESS, { signal: controller.signal })
  proxy.chunk('one')
  // After the end the transfer is gone and an abort has nothing to stop in the main process, hence
  // 0 aborts. The body still fails, because it checks the signal before it fetches another piece.
  if (hasEnded) proxy.end()
  controller.abort('enough')
  proxy.fail('This operation was aborted')
  await expect(response.text()).rejects.toBe('enough')
  expect(proxy.aborted).toHaveLength(aborts)
})

test('a reader that cancels ends the download', async () => {
  const proxy = openProxy()
  proxy.answer()
  const response = await proxy.fetch(ADDRESS)
  await response.body?.cancel()
  // Must be ignored: the queue was put into an error state by the cancel, and adding a piece to it
  // would throw.
  proxy.chunk('late')
  expect(proxy.aborted).toEqual([proxy.started[0]?.id])
})
