/*
 * Runs `exposeBridge` from its source text in a separate `node:vm` context and checks the `velto`
 * object it defines on that page's window. A fake transport records outgoing messages in `sent`
 * and keeps the bridge's listeners by channel, and `push` plays a message arriving from the other
 * side. Both stores are emptied and the bridge is built anew before each test, so early events and
 * subscriptions start from nothing.
 */
import { createContext, runInContext } from 'node:vm'
import type { WindowBridge } from '@quillmere/core/bridge/windowBridge.ts'
import { beforeEach, expect, test } from 'vitest'
import { exposeBridge } from './bridge.ts'

type Listener = (...args: unknown[]) => void

let velto: WindowBridge
let page: { window: object; queueMicrotask: unknown }
let sent: unknown[][]
const listeners = new Map<string, Set<Listener>>()

const push = (channel: string, ...args: unknown[]) => {
  for (const listener of listeners.get(channel) ?? []) listener(...args)
}

// The function's source text runs in a page without the rest of its file, as in the shell.
beforeEach(() => {
  sent = []
  listeners.clear()
  const transport = {
    platform: 'linux',
    // Records the message before returning, so `sent` keeps the order of the calls, with the
    // channel first in each entry.
    request: async (...message: unknown[]) => sent.push(message),
    post: (...message: unknown[]) => void sent.push(message),
    listen(channel: string, listener: Listener) {
      const all = listeners.get(channel) ?? new Set()
      // A set holds the same function only once. If the bridge passed handlers on unwrapped, two
      // subscriptions with one handler would merge here, and ending one would end both.
      listeners.set(channel, all.add(listener))
      return () => void all.delete(listener)
    },
    pathForFile: () => '/home/me/book.epub',
  }
  // Besides the language's built-ins, the function finds only these two names. Using an import or
  // a helper of its module would throw a ReferenceError here.
  page = { window: {}, queueMicrotask }
  runInContext(`(${exposeBridge})`, createContext(page))(transport)
  velto = (page.window as { velto: WindowBridge }).velto
})

test('each function of the bridge uses its own channel', async () => {
  const request = { url: 'http://a/', method: 'GET', headers: [], body: null }
  await velto.invoke('get_api_key', { provider: 'deepseek' })
  await velto.db.select('SELECT ?', [1])
  await velto.http.start('1', request)
  velto.http.abort('1')
  await velto.app.downloadUpdate()
  expect(sent).toEqual([
    ['velto:cmd', 'get_api_key', { provider: 'deepseek' }],
    ['velto:db:select', 'SELECT ?', [1]],
    ['velto:http:start', '1', request],
    ['velto:http:abort', '1'],
    ['velto:update:download'],
  ])
  expect([velto.platform, velto.pathForFile({})]).toEqual(['linux', '/home/me/book.epub'])
})

test('a listener gets the messages of its channel until it is removed, which removes no other listener', () => {
  const heard: unknown[][] = []
  const hear = (...args: unknown[]) => void heard.push(args)
  const stop = velto.http.onChunk(hear)
  velto.http.onChunk(hear)
  const stopEvents = velto.onEvent('update-progress', hear)
  stop()
  push('velto:http:chunk', '1', 'bytes')
  push('velto:event', 'another-event', 1)
  push('velto:event', 'update-progress', 2)
  stopEvents()
  push('velto:event', 'update-progress', 3)
  // One of the two equal chunk subscriptions is left, so the chunk is heard once, not twice or
  // never. The event with another name is filtered out by the bridge, and 3 comes after the
  // removal.
  expect(heard).toEqual([['1', 'bytes'], [2]])
})

test('a captured page that arrives early is kept for the first listener; early progress events are not', async () => {
  const heard: unknown[] = []
  push('velto:event', 'extension-import', 'early')
  push('velto:event', 'update-progress', 'old')
  for (const name of ['extension-import', 'extension-import', 'update-progress'] as const) {
    velto.onEvent(name, (payload) => void heard.push(payload))
  }
  // The bridge hands over kept events in a microtask, so nothing has been heard until this wait
  // lets the queued ones run.
  await Promise.resolve()
  expect(heard).toEqual(['early'])
})

test('scripts in the page cannot replace or change the bridge', () => {
  const outcome = runInContext(
    `'use strict'
    const attempts = [
      () => { window.velto = {} },
      () => { delete window.velto },
      () => { window.velto.invoke = null },
      () => { window.velto.db.select = null },
      () => { window.velto.more = null },
    ]
    attempts.map((attempt) => { try { attempt(); return 'done' } catch (error) { return error.name } }).join()`,
    page,
  )
  // Strict mode turns each refused write into a TypeError; otherwise it would fail silently and
  // count as `done`. Names are compared because the context has its own error classes.
  expect(outcome).toBe(Array(5).fill('TypeError').join())
})
