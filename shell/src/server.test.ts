/*
 * Sends real upgrade requests to one page server on a free loopback port and notes whether a
 * socket opens. Each refused case changes a single part of the accepted request, so the refusal
 * comes from that part.
 */
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { afterAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { createPageServer } from './server.ts'

const server = createPageServer({
  origin: 'http://app.localhost',
  token: 'token',
  cookie: { name: 'shell', value: 'secret' },
  ready: Promise.resolve(),
  handlers: new Map(),
  onSocket: () => {},
})
await once(server.http.listen(0, '127.0.0.1'), 'listening')
afterAll(() => {
  // Ends the socket that the accepted case leaves open; closing the HTTP server alone would not.
  server.close()
  server.http.close()
})

test.each([
  ['everything that our page sends', {}, 'open'],
  ['another token', { token: 'guess' }, 'refused'],
  ['another host', { Host: 'rebound.test' }, 'refused'],
  ['another origin', { Origin: 'http://127.0.0.1:17872' }, 'refused'],
  ['the origin of a sandboxed frame', { Origin: 'null' }, 'refused'],
  ['another cookie', { Cookie: 'shell=secret2' }, 'refused'],
])('only our own page gets a socket: %s', async (_case, changed, outcome) => {
  const ours = { token: 'token', Host: 'app.localhost', Origin: 'http://app.localhost', Cookie: 'a=b; shell=secret' }
  const { token, ...headers } = { ...ours, ...changed }
  const socket = new WebSocket(`ws://127.0.0.1:${(server.http.address() as AddressInfo).port}/~bridge?${token}`, {
    headers,
  })
  // A 403 in place of the upgrade makes the client emit `error`, on which `once` rejects.
  const answer = await once(socket, 'open').then(
    () => 'open',
    () => 'refused',
  )
  expect(answer).toBe(outcome)
})
