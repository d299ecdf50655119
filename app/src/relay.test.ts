/*
 * Drives the relay client from start to shutdown against a local relay service and a fake
 * application window. Most steps go through the same commands that the interface uses, and the
 * results are read from the frames the service received, the events the window received and the
 * captured log. The relay module keeps its status, identity, language and link between tests, so
 * the clean-up after each test must bring them back to a known state. Connections run in the
 * background after `startRelay` returns, which is why the tests wait for a state instead of
 * expecting it at once.
 */
import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import manifest from '../package.json' with { type: 'json' }
import './commands/index.ts'
import { runCommand } from './commands/registry.ts'
import { closeDb, dbExecute, openDb } from './db/index.ts'
import { setUiLanguage } from './language.ts'
import { RELAY_TIMINGS } from './relay/connection.ts'
import { type RelayService, startRelayService } from './relay/testing/testRelayService.ts'
import { shutdownRelay, startRelay } from './relay.ts'
import { openTestWindow, type TestWindow } from './testing/testWindow.ts'

/**
 * Waits of 1, 2 and then 4 ms between attempts keep the tests on lost links short.
 */
const PATIENT = { ...RELAY_TIMINGS, retryFromMs: 1, retryUpToMs: 4 }
const DEVICE = { device_id: '0B8F57E4-3c9e-4a55-9d0c-3f1f6a6f7a11', device_secret: 'aB'.repeat(32) }

let folder: string
let identityFile: string
let service: RelayService
let window: TestWindow
let logged: string[]

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillmere-relay-'))
  identityFile = join(folder, 'relay_device.json')
  service = await startRelayService()
  window = openTestWindow()
  vi.stubEnv('QUILLMERE_DATA_DIR', folder)
  vi.stubEnv('QUILLMERE_RELAY_URL', ` ${service.url}/ `)
  logged = []
  for (const level of ['log', 'warn', 'error'] as const) {
    // Only the first argument of a log call is kept, so an error object passed after the message
    // does not appear in `logged`.
    vi.spyOn(console, level).mockImplementation((message) => void logged.push(message))
  }
})
afterEach(async () => {
  shutdownRelay()
  // The loop in `runForever` must see the abort while the service still runs. Otherwise an old
  // connection could reach into the next test, which shares the same module state.
  await vi.waitFor(async () => expect(await runCommand('relay_status')).toMatchObject({ state: 'disconnected' }))
  service.close()
  closeDb()
  setUiLanguage('zh')
  // The link has a language of its own beside that of the interface. `startRelay` can switch it to
  // English but never back, so it is reset here.
  await runCommand('relay_set_lang', { lang: 'zh' })
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

const isConnected = () =>
  vi.waitFor(async () => expect(await runCommand('relay_status')).toMatchObject({ state: 'connected' }))
const isLogged = (line: string) => vi.waitFor(() => expect(logged).toContain(line))

test('the link to the relay opens, reports the language and closes with the application', async () => {
  openDb()
  // `startRelay` looks for this row before it connects, so the very first hello already says `en`.
  await dbExecute("CREATE TABLE settings (key, value); INSERT INTO settings VALUES ('ui_language', 'en')")
  await startRelay(PATIENT)
  await isConnected()
  // Choosing the language that is already set sends nothing. Of these three calls only the first
  // `zh` causes a frame, which makes two hellos with the one sent on opening.
  for (const lang of ['en', 'zh', 'zh'] as const) await runCommand('relay_set_lang', { lang })
  const hello = { type: 'hello', app_version: manifest.version }
  await vi.waitFor(() =>
    expect(service.frames).toEqual([
      { ...hello, lang: 'en' },
      { ...hello, lang: 'zh' },
    ]),
  )
  shutdownRelay()
  await vi.waitFor(() => expect(service.closed).toEqual([[1000, 'app exit']]))
  expect(window.received('relay-status').map(({ state }) => state)).toEqual(['connecting', 'connected', 'disconnected'])
})

test('an outside assistant can call tools, and reads their results and errors', async () => {
  // Plays the interface. For `tools/list` it returns the tool and arguments it was given, which
  // shows that they arrive as '' and {}. The tool `silent` fails without a text, so that the
  // default message is used.
  window = openTestWindow(({ method, tool, args }) => {
    if (method === 'tools/list') return { ok: true, result: { tools: [tool, args] } }
    if (tool === 'silent') return { ok: false }
    return tool === 'unknown' ? { ok: false, error: '未知工具' } : { ok: true, result: args.give }
  })
  await startRelay(PATIENT)
  await isConnected()
  const result = (text: string, failure = {}) => ({
    type: 'result',
    result: { content: [{ type: 'text', text }], ...failure },
  })
  const error = (code: number, message: string) => ({ type: 'error', error: { code, message } })
  const isError = { isError: true }
  // The name is trimmed, and arguments of null count as none. A tool that fails comes back as a
  // result with `isError`, while a malformed call gets the error code -32602 without reaching the
  // window.
  const expected: Array<[params: unknown, answer: unknown]> = [
    [{ name: ' t ', arguments: { give: ['二'] } }, result('["二"]')],
    [{ name: 't', arguments: null }, result('null')],
    [{ name: 'unknown' }, result('未知工具', isError)],
    [{ name: 'silent' }, result('工具执行失败', isError)],
    [{ name: ' ' }, error(-32602, 'Missing tool name')],
    [null, error(-32602, 'Missing tool name')],
    [{ name: 't', arguments: [] }, error(-32602, 'arguments must be an object')],
  ]
  // All calls are sent before any answer is awaited, so they are open at the same time and each
  // answer must find its own call.
  const answers = expected.map(([params]) => service.call('tools/call', params))
  expect(await Promise.all(answers)).toEqual(expected.map(([, answer]) => answer))
  expect(await service.call('tools/list')).toEqual({ type: 'result', result: { tools: ['', {}] } })
  // The object cannot be turned into a string, since its `toString` is no function. It must still
  // get an ordinary answer and not break the log label.
  for (const method of ['resources/list', undefined, { toString: 1 }]) {
    expect(await service.call(method)).toEqual(error(-32601, 'Method not found'))
  }
  window.close()
  expect(await service.call('tools/call', { name: 't' })).toEqual(
    error(-32603, 'Failed to reach the app window: no window'),
  )
})

test('a call without an answer ends with a message in the language of the link', async () => {
  await startRelay(PATIENT)
  await isConnected()
  await runCommand('relay_set_lang', { lang: 'en' })
  // The clock is replaced only after the link is open but before the calls are made, so that their
  // time limits run on the fake clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    const calls = [service.call('tools/list'), service.call('tools/call', { name: 'manage_topics' })]
    // Both calls must have reached the window before the clock jumps. One that arrived later would
    // start its limit after the jump and stay open.
    await vi.waitFor(() => expect(window.received('mcp-tool-call')).toHaveLength(2))
    vi.advanceTimersByTime(225_000)
    // A list that runs out of time is a protocol error, but a tool that does so gives a failed
    // result whose text the assistant can read.
    expect(await Promise.all(calls)).toMatchObject([
      { error: { code: -32603, message: 'tools/list timed out after 20s' } },
      { result: { content: [{ text: expect.stringMatching(/^Import is still running/) }], isError: true } },
    ])
  } finally {
    // The clean-up after the test waits for the link to close and needs the real clock.
    vi.useRealTimers()
  }
})

test('unreadable frames are ignored, and the link stays open', async () => {
  await startRelay(PATIENT)
  await isConnected()
  for (const frame of ['null', '5', '{"type":"news"}', '{', new Uint8Array([1])]) service.send(frame)
  // The answer to a call sent after the bad frames shows that the link still reads what arrives.
  expect(await service.call('any')).toMatchObject({ type: 'error' })
  expect(logged.filter((line) => line.includes('unparseable'))).toHaveLength(2)
  expect(service.closed).toEqual([])
})

test('a lost link is opened again, after longer and longer waits until the relay answers', async () => {
  // The wait goes back to its start only when the relay acknowledges the link. Without that it
  // doubles up to `retryUpToMs`: 1, 2, 4, and then 4 again instead of 8 ms.
  service.omits.add('acknowledgement')
  await startRelay(PATIENT)
  const waits = [0.001, 0.002, 0.004, 0.004]
  for (const index of waits.keys()) {
    // Each connection sends one hello on opening, even if it is never acknowledged, so the number
    // of frames counts the connections.
    await vi.waitFor(() => expect(service.frames).toHaveLength(index + 1))
    service.drop()
  }
  await vi.waitFor(() => expect(service.frames).toHaveLength(waits.length + 1))
  expect(logged.filter((line) => line.includes('retry'))).toEqual(
    waits.map((seconds) => `[relay] disconnected: closed by relay (1006), retry in ${seconds}s`),
  )
  // From here on the relay acknowledges again. The next loss is therefore followed by a wait of 1
  // ms and not of 4.
  service.omits.clear()
  service.drop()
  await isConnected()
  logged = []
  service.drop(4001)
  const replaced = '[relay] warn: connection replaced by another connection of this device (4001)'
  await isLogged(`${replaced}, retry in 0.001s`)
  await isConnected()
})

test.each([
  ['handshake', { connectMs: 30 }, 'connect timed out'],
  ['pong', { pingEveryMs: 20, pongWithinMs: 30 }, 'no pong within 0.03s'],
] as const)(
  'the link to a relay that sends no %s is closed, and quitting cancels the next attempt',
  async (omitted, timings, reason) => {
    service.omits.add(omitted)
    // The usual retry wait of one second is kept, so that its timer is still pending when the
    // timers are counted.
    await startRelay({ ...RELAY_TIMINGS, ...timings })
    await isLogged(`[relay] disconnected: ${reason}, retry in 1s`)
    const timers = () => process.getActiveResourcesInfo().filter((resource) => resource === 'Timeout').length
    const before = timers()
    shutdownRelay()
    // Aborting must remove the timer of the wait at once. If it stayed, it could hold up the end
    // of the process.
    expect(timers()).toBe(before - 1)
  },
)

test('a pong from the relay keeps the link open', async () => {
  // The odd value of 60,001 ms marks the waits for a pong among all other timers, and is too long
  // to run out during the test.
  const timings = { ...RELAY_TIMINGS, pingEveryMs: 10, pongWithinMs: 60_001 }
  const [begin, end] = [vi.spyOn(globalThis, 'setTimeout'), vi.spyOn(globalThis, 'clearTimeout')]
  await startRelay(timings)
  await vi.waitFor(() => {
    const waits = begin.mock.calls.flatMap(([, ms], call) => (ms === timings.pongWithinMs ? call : []))
    // Without a pong, the first wait would go on and no second one would begin.
    expect(waits.length).toBeGreaterThan(1)
    // The timer that the first wait created must be the one that was cleared, which shows that the
    // pong ended it.
    expect(end).toHaveBeenCalledWith(begin.mock.results[waits[0] ?? 0]?.value)
  })
})

test('the user gets the pairing code that the relay sent, or the reason why there is none', async () => {
  const pair = () => runCommand('relay_request_pairing_code')
  await startRelay(PATIENT)
  await isConnected()
  expect(await pair()).toEqual({ code: '7K4M-29QX', expires_at: 1, more: [] })
  // Valid JSON without a usable code and text that is no JSON at all give the same message,
  // although the status is 200.
  for (const body of ['null', '{"code":5}', 'busy']) {
    service.pairing = [200, body]
    await expect(pair()).rejects.toThrow('中转服务返回的配对码看不懂')
  }
  setUiLanguage('en')
  service.pairing = [503, '']
  await expect(pair()).rejects.toThrow("Couldn't get a pairing code (HTTP 503)")
  service.close()
  await expect(pair()).rejects.toThrow("Can't reach the relay service. Check your network and try again.")
})

test('nothing is sent to the default address, which is a placeholder', async () => {
  vi.stubEnv('QUILLMERE_RELAY_URL', '')
  // `startRelay` stops before its first attempt when the host is a placeholder, so the status
  // never changes. The spy shows that asking for a pairing code makes no request either.
  const request = vi.spyOn(globalThis, 'fetch')
  await startRelay(PATIENT)
  await expect(runCommand('relay_request_pairing_code')).rejects.toThrow('连不上中转服务')
  expect(request).not.toHaveBeenCalled()
  expect(await runCommand('relay_status')).toMatchObject({ state: 'disconnected' })
})

test('the relay refuses a device that comes with another secret than before', async () => {
  const startWith = async (identity: object) => {
    await writeFile(identityFile, JSON.stringify(identity))
    await startRelay(PATIENT)
  }
  await startWith(DEVICE)
  await isConnected()
  // The next start puts a new AbortController in place, after which nothing could end the first
  // loop any more.
  shutdownRelay()
  await startWith({ ...DEVICE, device_secret: '0'.repeat(64) })
  // A refused link is never acknowledged, so the wait keeps growing. Reaching 4 ms means that at
  // least three attempts have failed.
  await isLogged('[relay] disconnected: closed by relay (1006), retry in 0.004s')
  await expect(runCommand('relay_request_pairing_code')).rejects.toThrow('中转服务拒绝了本机身份（401）')
})

test('the device identity survives a restart unless it is damaged, and only the user may read its file', async () => {
  const stored = async () => JSON.parse(await readFile(identityFile, 'utf8'))
  await startRelay(PATIENT)
  const made = await stored()
  expect(await readFile(identityFile, 'utf8')).toBe(`${JSON.stringify(made, null, 2)}\n`)
  // The mask leaves only the permission bits. Windows has no such bits for group and others, and
  // Node reports 0o666 for a writable file there.
  expect((await stat(identityFile)).mode & 0o777).toBe(process.platform === 'win32' ? 0o666 : 0o600)
  shutdownRelay()
  await startRelay(PATIENT)
  expect(await stored()).toEqual(made)

  for (const [content, warning] of [
    ['{"device_id"', 'failed to read relay_device.json'],
    ['null', 'relay_device.json is malformed'],
    [JSON.stringify({ ...DEVICE, device_secret: 5 }), 'relay_device.json is malformed'],
  ] as const) {
    await writeFile(identityFile, content)
    shutdownRelay()
    await startRelay(PATIENT)
    expect(logged).toContain(`[relay] ${warning}, generating a new device identity`)
    // The patterns accept lower-case digits only. The id in `DEVICE` has capitals, so the last
    // case also shows that a valid id is not kept beside a damaged secret.
    expect(await stored()).toEqual({
      device_id: expect.stringMatching(/^[0-9a-f-]{36}$/),
      device_secret: expect.stringMatching(/^[0-9a-f]{64}$/),
    })
  }

  shutdownRelay()
  await rm(identityFile)
  await mkdir(identityFile) // stands for any file that cannot be read
  logged = []
  await startRelay(PATIENT)
  // The start neither throws nor replaces what it could not read: a new identity would make this
  // device a stranger to the relay.
  expect(logged).toEqual(['[relay] device identity setup failed, relay not started:'])
  expect((await stat(identityFile)).isDirectory()).toBe(true)
})
