/*
 * Runs the bridge against a loopback server that stands in for the application, so that finding
 * the port, sending the token and parsing the reply are exercised together. `startApp` answers the
 * ping, refuses a wrong token with 401 and hands the parsed call to the test's own callback. The
 * data folder and the port reach the bridge through environment variables, which are restored when
 * a test finishes.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { extensionTokenPath } from '@quillmere/core/paths.ts'
import { serveOnLoopback } from '@quillmere/core/testing/loopbackServer.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { AppBridgeError, appNotRunning, callApp, isAppRunning } from './appBridge.ts'

async function startApp(answer: (response: ServerResponse, call: unknown) => void) {
  const dataDir = mkdtempSync(join(tmpdir(), 'bridge-'))
  const { port, close: stop } = await serveOnLoopback(async (request, response) => {
    // The ping is answered before the token is compared, because `isAppRunning` sends no token.
    if (request.url === '/ping') response.end()
    else if (request.headers['x-import-token'] !== 'secret') response.writeHead(401).end()
    else answer(response, await json(request))
  })
  vi.stubEnv('QUILLMERE_DATA_DIR', dataDir)
  // A named port is the only one tried, so an application that really runs on this machine is not
  // called.
  vi.stubEnv('VELTO_APP_PORT', String(port))
  writeFileSync(extensionTokenPath(), 'secret\n')
  onTestFinished(() => {
    stop()
    vi.unstubAllEnvs()
    rmSync(dataDir, { recursive: true })
  })
  return { stop }
}

test('a call uses the current token, and says so when the application is not running', async () => {
  const app = await startApp((response, call) => response.end(JSON.stringify({ ok: true, result: call })))
  expect(await callApp('edit_page', { title: '潮汐' })).toEqual({ tool: 'edit_page', args: { title: '潮汐' } })

  // The token file is read at each call, so this change shows at once as a 401.
  writeFileSync(extensionTokenPath(), 'older')
  await expect(callApp('edit_page', {})).rejects.toThrow(/^token 不对/)
  rmSync(extensionTokenPath())
  await expect(callApp('edit_page', {})).rejects.toThrow(/^读不到 Quillmere 的插件 token/)

  // The token file is still missing here. The port is looked up first, so the error is about the
  // application and not about the token.
  app.stop()
  expect(await isAppRunning()).toBe(false)
  // `constructor` has no entry in the map of reasons, so the general sentence is used; a lookup in
  // a plain object would find the inherited member.
  await expect(callApp('constructor', {})).rejects.toThrow(/^Quillmere app 未在运行，工具「constructor」用不了/)
})

test.each<[string, string, (response: ServerResponse) => void, string]>([
  [
    "the tool's own failure",
    'edit_page',
    (response) => response.end('{"ok":false,"error":"No $& here"}'),
    'No $& here',
  ],
  [
    'a failure without words',
    'edit_page',
    (response) => response.writeHead(413).end('null'),
    'Quillmere 返回 HTTP 413',
  ],
  [
    'no JSON',
    'edit_page',
    (response) => response.writeHead(500).end('<html>'),
    'Quillmere 返回了无法解析的应答（HTTP 500）。',
  ],
  ['a cut connection', 'manage_feeds', (response) => response.destroy(), appNotRunning('manage_feeds')],
])('the model is told about %s', async (_name, tool, answer, text) => {
  await startApp(answer)
  await expect(callApp(tool, {})).rejects.toStrictEqual(new AppBridgeError(text))
})

test.each([
  ['check_feeds', '工具「check_feeds」等待 Quillmere 应答超时（超过 1 秒）。'],
  ['manage_topics', '导入仍在后台进行，稍后在主题页查看结果。'],
])('a call of %s whose answer never ends is given up in time', async (tool, text) => {
  // The headers and a piece of the body arrive, so the time-out strikes while the body is being
  // read. The limit of 500 ms is shown as 1 second, since 0.5 rounds up.
  await startApp((response) => response.write('{"ok":'))
  await expect(callApp(tool, {}, 500)).rejects.toThrow(text)
})
