// Calls from outside reach the tools in the real window: over the loopback server, and through a relay service.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type RelayService, startRelayService } from '../app/src/relay/testing/testRelayService.ts'
import { type RunningApplication, startApplication } from './application.ts'

let app: RunningApplication
let relay: RelayService

// The relay starts first, because the application gets the relay's address through its environment
// when it starts.
beforeAll(async () => {
  relay = await startRelayService()
  app = await startApplication({ env: { VELTO_RELAY: '1', QUILLMERE_RELAY_URL: relay.url } })
  // This page of the application has no interface, whose own tools would answer before those of the test.
  await app.page.goto(new URL('/nothing.txt', app.page.url()).href)
  await app.page.evaluate(() => {
    // This listener plays the part of the interface. It answers each call under the id that came
    // with it, so that the answer finds its caller: "echo" returns its arguments, and a tool of
    // another name fails.
    window.velto.onEvent('mcp-tool-call', ({ id, tool, args }) => {
      const answer = tool === 'echo' ? { ok: true, result: args } : { ok: false, error: `no ${tool}` }
      window.velto.invoke('mcp_tool_result', { id, ...answer })
    })
  })
})
afterAll(async () => {
  await app?.stop()
  relay?.close()
})

test('a tool server on this machine finds the application and calls a tool', async () => {
  // The call is repeated until it succeeds, since the server may not be up yet. Its answer is JSON
  // text that holds the port.
  const endpoint = await vi.waitFor(() => app.page.evaluate(() => window.velto.invoke('get_extension_import_token')))
  const { port } = JSON.parse(endpoint)
  const token = readFileSync(join(app.dataDir, 'extension_token.txt'), 'utf8')
  const ask = async (path: string, request?: RequestInit) =>
    (await fetch(`http://127.0.0.1:${port}${path}`, request)).json()
  // The default header carries the token. The last call below passes an empty object instead, so
  // even "echo" is refused.
  const call = (tool: string, headers: Record<string, string> = { 'X-Import-Token': token }) =>
    ask('/mcp/call', { method: 'POST', headers, body: JSON.stringify({ tool, args: { query: '光' } }) })
  expect([await ask('/ping'), await call('echo'), await call('other'), await call('echo', {})]).toEqual([
    { ok: true, app: 'quillmere' },
    { ok: true, result: { query: '光' } },
    { ok: false, error: 'no other' },
    { ok: false, error: 'BAD_TOKEN' },
  ])
})

test('an outside assistant calls a tool through the relay, which learns when the application quits', async () => {
  // A frame at the relay shows that the application has connected, so the call has somebody to
  // answer it.
  await vi.waitFor(() => expect(relay.frames).not.toEqual([]))
  expect(await relay.call('tools/call', { name: 'echo', arguments: { query: '光' } })).toEqual({
    type: 'result',
    result: { content: [{ type: 'text', text: '{"query":"光"}' }] },
  })
  // This ends the window that both tests share, so a test that needs it has to stand above.
  await app.close()
  await expect.poll(() => relay.closed).toEqual([[1000, 'app exit']])
})
