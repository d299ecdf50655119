/*
 * Drives the real loopback server over HTTP, with a test window standing in for the interface. The
 * server starts once, before the first test, and its endpoint is module state that the tests
 * share, so a test that starts it again changes the port, and sometimes the token, for those after
 * it. `ask` sends a request with the current token and returns status and parsed answer, while the
 * window and `logged`, both renewed before every test, show what reached the interface and the
 * console. The checks of the commands without a server have to come before that first start.
 */
import { once } from 'node:events'
import { chmod, mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { createServer, request } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import './commands/index.ts'
import { runCommand } from './commands/registry.ts'
import { setUiLanguage } from './language.ts'
import { localEndpoint, MAX_BODY_BYTES, startLocalServer } from './localServer.ts'
import { type AnswerCall, openTestWindow, type TestWindow } from './testing/testWindow.ts'

/**
 * Eleven characters, with an underscore and a hyphen among them, which the id pattern has to
 * accept.
 */
const VIDEO = 'a_b-C123456'
/**
 * Port 0 lets the system pick a free port, so a run does not collide with an application that is
 * already listening.
 */
const ANY_PORT = [0]

let folder: string
let tokenFile: string
let window: TestWindow
let logged: string[]

/**
 * Read at the time of use, not stored, because a later start of the server replaces the endpoint.
 */
const origin = () => `http://127.0.0.1:${localEndpoint()?.port}`
const token = () => localEndpoint()?.token ?? ''

/**
 * Strings and bytes go out as they are, so that a test can send malformed JSON. Other values are
 * serialised, and undefined stays undefined, which leaves a GET without a body. A header given by
 * the test replaces the right token.
 */
async function ask(method: string, path: string, body?: unknown, headers: Record<string, string> = {}) {
  const response = await fetch(origin() + path, {
    method,
    headers: { 'X-Import-Token': token(), ...headers },
    body: typeof body === 'string' || body instanceof Uint8Array ? (body as string) : JSON.stringify(body),
  })
  return [response.status, await response.json()]
}

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillmere-server-'))
  tokenFile = join(folder, 'data', 'extension_token.txt')
  // Has to be set before the server starts, or the token would not be kept in this temporary
  // folder.
  vi.stubEnv('QUILLMERE_DATA_DIR', join(folder, 'data'))
  // Both commands can fail this way only before the start below: nothing sets the endpoint back to
  // null. The video id is valid, so the second one gets past its id check.
  await expect(runCommand('get_extension_import_token')).rejects.toThrow('插件导入通道未启动')
  await expect(runCommand('get_youtube_player_url', { videoId: VIDEO })).rejects.toThrow('本地播放服务未启动')
  await startLocalServer(ANY_PORT)
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})
beforeEach(() => {
  window = openTestWindow()
  logged = []
  for (const level of ['log', 'warn', 'error'] as const) {
    // Keeps just the first argument of a console call. An error object passed as the second is
    // dropped, so the expected logs are plain strings.
    vi.spyOn(console, level).mockImplementation((message) => void logged.push(message))
  }
})
afterEach(() => {
  // The language is shared state, and most expected messages are the Chinese ones.
  setUiLanguage('zh')
  vi.restoreAllMocks()
})

test('a caller without the token only learns that the application is running', async () => {
  // A token is hexadecimal, so an x in front makes it wrong without changing its length. The
  // comparison therefore gets past the length check to the bytes.
  const stranger = { 'X-Import-Token': token().replace(/./, 'x'), Origin: 'https://example.org' }
  expect(await ask('GET', '/ping?x=1', undefined, stranger)).toEqual([200, { ok: true, app: 'quillmere' }])
  for (const [method, path] of [
    ['GET', '/auth-check'],
    ['GET', '/mcp/lang'],
    ['POST', '/import'],
    ['POST', '/mcp/call'],
  ] as const) {
    expect(await ask(method, path, undefined, stranger)).toEqual([401, { ok: false, error: 'BAD_TOKEN' }])
    // Without the header the server compares the text "undefined", whose 9 characters already
    // differ in length from the token's 64.
    expect((await fetch(origin() + path, { method })).status).toBe(401)
  }
  // The token is right here, so the 404 comes from the method: `/ping` is answered for GET alone.
  expect(await ask('POST', '/ping')).toEqual([404, { ok: false, error: 'NOT_FOUND' }])
  expect(await ask('GET', '/auth-check')).toEqual([200, { ok: true }])
  setUiLanguage('en')
  expect(await ask('GET', '/mcp/lang')).toEqual([200, { ok: true, ui_language: 'en' }])
})

test('a web page may ask which requests are allowed, but not through a host name of its own', async () => {
  // Sent without a token, as a browser's preflight is. The server has to answer it before it looks
  // for one.
  const preflight = await fetch(`${origin()}/import`, { method: 'OPTIONS' })
  expect([preflight.status, await preflight.text(), Object.fromEntries(preflight.headers)]).toMatchObject([
    204,
    '',
    {
      'access-control-allow-origin': '*',
      'access-control-allow-headers': 'Content-Type, X-Import-Token',
      'access-control-allow-methods': 'GET, POST, OPTIONS',
      'access-control-allow-private-network': 'true',
    },
  ])
  // The token is valid and the path exists, so the refusal can only come from the host check. The
  // second name begins with an accepted host and the third ends with one, so the pattern must be
  // anchored at both ends.
  for (const Host of ['example.org', 'localhost.evil.example', 'evil.example:127.0.0.1']) {
    const rebound = request(`${origin()}/auth-check`, { headers: { Host, 'X-Import-Token': token() } })
    const [response] = await once(rebound.end(), 'response')
    expect([response.statusCode, await text(response)]).toEqual([404, '{"ok":false,"error":"NOT_FOUND"}'])
  }
})

test('a captured page reaches the interface unchanged', async () => {
  // The numeric title becomes an empty string and the absent site name null. The video has no HTML
  // and is accepted because its address names a video.
  const page = { url: 'https://example.org/a', title: 5, html: '<p>二</p>', capturedAt: '9' }
  const video = { url: `https://youtu.be/${VIDEO}`, title: 'Film', siteName: 'YouTube' }
  expect(await ask('POST', '/import', page)).toEqual([200, { ok: true }])
  expect(await ask('POST', '/import', video)).toEqual([200, { ok: true }])
  expect(window.received('extension-import')).toEqual([
    { ...page, title: '', siteName: null },
    { ...video, html: '', capturedAt: null },
  ])
  // The first is not JSON. `null` and `[]` parse but are no objects, so they count as empty ones.
  // The last two lack an address, and HTML for a page that is not a video.
  for (const wrong of ['{"url"', 'null', '[]', { url: ' ', html: '<p>' }, { url: page.url, html: ' ' }]) {
    expect(await ask('POST', '/import', wrong)).toEqual([400, { ok: false, error: 'BAD_PAYLOAD' }])
  }
  window.close()
  expect(await ask('POST', '/import', page)).toEqual([500, { ok: false, error: 'EMIT_FAILED' }])
})

test('a request body may have 10 MiB, and a larger one is refused with a readable reason', async () => {
  // Spaces are not valid JSON. A body of exactly the limit is read to its end and then fails in
  // the parser with 400, which shows that the size check let it through; one byte more gives 413.
  const body = (size: number) => new Uint8Array(size).fill(32)
  expect(await ask('POST', '/import', body(MAX_BODY_BYTES))).toEqual([400, { ok: false, error: 'BAD_PAYLOAD' }])
  for (const size of [MAX_BODY_BYTES + 1, 2 * MAX_BODY_BYTES]) {
    expect(await ask('POST', '/mcp/call', body(size))).toEqual([413, { ok: false, error: 'TOO_LARGE' }])
  }
}, 30_000)

test('a caller that disconnects in the middle of its request does no harm', async () => {
  const socket = connect(localEndpoint()?.port ?? 0, '127.0.0.1')
  // Announces 99 bytes but carries one, so the server is still waiting for the body when the
  // socket is destroyed. The write callback delays that until the data has been handed over.
  const head = `POST /import HTTP/1.1\r\nHost: localhost\r\nX-Import-Token: ${token()}\r\nContent-Length: 99\r\n\r\n{`
  socket.write(head, () => socket.destroy())
  await vi.waitFor(() => expect(logged).toEqual(['[extension] request failed:']))
  expect((await ask('GET', '/ping'))[0]).toBe(200)
})

// The first case also shows that the tool name is trimmed, that absent `args` become an empty
// object and that any truthy `ok` counts as success. In the second, a missing result has to arrive
// as null, since JSON would leave out an undefined one.
test.each<[string, unknown, AnswerCall, unknown]>([
  ['a result', { tool: ' t ' }, ({ tool, args }) => ({ ok: 1, result: { tool, args } }), { tool: 't', args: {} }],
  ['no result', { tool: 't', args: null }, () => ({ ok: true }), null],
])('the answer to a tool call can hold %s', async (_kind, call, answer, result) => {
  window = openTestWindow(answer)
  expect(await ask('POST', '/mcp/call', call)).toEqual([200, { ok: true, result }])
})

test('a tool call that fails says why in the language of the interface', async () => {
  // Spreading `false` adds nothing, so the reply for any tool but `told` has no `error` and the
  // server must supply its own text.
  const answer: AnswerCall = ({ tool }) => ({ ok: false, ...(tool === 'told' && { error: '未知工具「told」' }) })
  const failure = async (body: unknown) => {
    const [status, { ok, error }] = await ask('POST', '/mcp/call', body)
    return [status, ok, error]
  }
  window = openTestWindow(answer)
  expect(await failure({ tool: 'told' })).toEqual([200, false, '未知工具「told」'])
  expect(await failure({ tool: 'silent' })).toEqual([200, false, '工具执行失败'])
  // The words after the colon are the JSON parser's own, so the test asks only that there are
  // some.
  expect(await failure('{')).toEqual([400, false, expect.stringMatching(/^JSON 不合法: \S/)])
  for (const missing of ['null', '"t"', {}, { tool: 5 }, { tool: ' ' }]) {
    expect(await failure(missing)).toEqual([400, false, '缺少 tool'])
  }
  setUiLanguage('en')
  // Only null and undefined are replaced by an empty object. Even the falsy 0 is refused.
  for (const args of [[], 'text', 0]) {
    expect(await failure({ tool: 't', args })).toEqual([400, false, 'args must be a JSON object'])
  }
  window.close()
  expect(await failure({ tool: 'told' })).toEqual([500, false, 'EMIT_FAILED'])
})

test('a tool call without an answer ends after its time limit', async () => {
  // Faking just these two leaves the rest of the event loop running, which the real HTTP requests
  // need.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    const calls = ['edit_page', 'manage_topics'].map((tool) => ask('POST', '/mcp/call', { tool }))
    // Both calls must have reached the window before the clock moves: a time limit that starts
    // later would not run out.
    await vi.waitFor(() => expect(window.received('mcp-tool-call')).toHaveLength(2))
    vi.advanceTimersByTime(120_000)
    expect(await calls[0]).toEqual([
      200,
      { ok: false, error: '工具「edit_page」等待 Quillmere 应答超时（超过 120 秒）。' },
    ])
    // Brings the second call to 225 seconds. Its message differs because the import goes on after
    // the wait has ended.
    vi.advanceTimersByTime(105_000)
    expect(await calls[1]).toEqual([200, { ok: false, error: '导入仍在后台进行，稍后在主题页查看结果。' }])
  } finally {
    vi.useRealTimers()
  }
})

test('the player page shows one video, runs no script and does not contain the token', async () => {
  // The address holds no token, and the plain fetch below sends none: the player route is answered
  // before the token check.
  const address = await runCommand('get_youtube_player_url', { videoId: VIDEO })
  expect(address).toBe(`${origin()}/youtube/${VIDEO}`)
  const response = await fetch(address)
  const page = await response.text()
  expect(response.headers.get('content-security-policy')).toBe(
    "default-src 'none'; style-src 'unsafe-inline'; frame-src https://www.youtube.com",
  )
  expect(page).toContain(`title="YouTube 视频" src="https://www.youtube.com/embed/${VIDEO}"`)
  expect(page).not.toContain(token())
  // The command gets these strings as they stand, but fetch rewrites the address first: the quote
  // arrives as `%22`, and the dots are resolved, which leaves `/youtube/` with an empty id.
  for (const id of [VIDEO.slice(1), `${VIDEO}"`, `${VIDEO}/..`, '']) {
    const refused = await fetch(`${origin()}/youtube/${id}`)
    expect([refused.status, await refused.text()]).toEqual([400, 'Invalid video id'])
    await expect(runCommand('get_youtube_player_url', { videoId: id })).rejects.toThrow('无效的 YouTube 视频 ID')
  }
})

test('the video site says which videos may be embedded', async () => {
  const site = createServer(({ url }, response) => {
    const asked = new URL(url ?? '', 'http://site')
    const video = new URL(asked.searchParams.get('url') ?? '').searchParams.get('v') ?? ''
    const isQuestion = asked.pathname === '/oembed' && asked.searchParams.get('format') === 'json'
    response.writeHead(isQuestion ? Number(video.slice(0, 3)) : 500).end('{}')
  })
  await once(site.listen(0, '127.0.0.1'), 'listening')
  vi.stubEnv('QUILLMERE_YOUTUBE_URL', `http://127.0.0.1:${(site.address() as AddressInfo).port}`)
  const check = (videoId: string) => runCommand('check_youtube_embeddable', { videoId })
  try {
    expect([await check('200________'), await check('401________')]).toEqual([true, false])
    await expect(check('404________')).rejects.toThrow('探测嵌入权限返回 404')
    await expect(check('short')).rejects.toThrow('不合法的视频 id: short')
  } finally {
    site.close()
    // Removes this one variable. Undoing all stubs would also take away the data folder that later
    // tests need.
    vi.stubEnv('QUILLMERE_YOUTUBE_URL', undefined)
  }
  vi.stubEnv('QUILLMERE_YOUTUBE_URL', 'http://127.0.0.1:1')
  // A request without any response must reject, not count as a video that may not be embedded.
  await expect(check('200________')).rejects.toThrow('fetch failed')
  vi.stubEnv('QUILLMERE_YOUTUBE_URL', undefined)
})

test('if a port is taken the server uses the next one, and the interface learns which', async () => {
  // The port is held by the server that earlier tests used, so the first candidate below fails and
  // the second, 0, is taken.
  const taken = localEndpoint()?.port ?? 0
  await startLocalServer([taken, 0])
  const endpoint = JSON.parse(await runCommand('get_extension_import_token'))
  expect(endpoint).toEqual({ token: token(), port: expect.any(Number) })
  expect(endpoint.port).not.toBe(taken)
  // With no candidate left, the start logs one line and returns without throwing. The exact list
  // also shows that the fallback above logged nothing.
  await startLocalServer([taken, taken])
  expect(logged).toEqual([
    `[extension] all candidate ports ${taken},${taken} unavailable, extension import channel not started`,
  ])
})

test('the token survives a restart unless it is damaged, and only the user may read its file', async () => {
  const startWith = async (content: string) => {
    await writeFile(tokenFile, content)
    // Readable by everyone at first, so that the mode returned below shows whether the start
    // narrowed it.
    await chmod(tokenFile, 0o644)
    await startLocalServer(ANY_PORT)
    return [token(), await readFile(tokenFile, 'utf8'), (await stat(tokenFile)).mode & 0o777]
  }
  // Windows has no separate permissions for group and others, so Node reports 666 for a writable
  // file.
  const onlyMine = process.platform === 'win32' ? 0o666 : 0o600
  // 64 hexadecimal digits in capitals, which are valid too. The line break is trimmed from the
  // token but stays in the file, so a good file is not rewritten.
  const old = 'AB'.repeat(32)
  expect(await startWith(`${old}\n`)).toEqual([old, `${old}\n`, onlyMine])
  // With 63 digits the token counts as damaged, and a new one replaces it in the file.
  const [fresh, ...stored] = await startWith(old.slice(1))
  expect([fresh, ...stored]).toEqual([expect.stringMatching(/^[0-9a-f]{64}$/), fresh, onlyMine])

  await rm(tokenFile)
  await mkdir(tokenFile) // stands for any file that cannot be read
  logged = []
  await startLocalServer(ANY_PORT)
  expect(logged).toEqual(['[extension] token setup failed, extension import channel not started:'])
  // A failed read must not lead to a new token: what lies at the path stays as it was.
  expect((await stat(tokenFile)).isDirectory()).toBe(true)
})
