// Runs real processes: the assistant's, and a stand-in that records its requests and fails when asked to.

import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setApiKey } from '@quillmere/core/keychain/keychain.ts'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { isAgentRunning, setHostEntry, shutdownAgent } from './agentHost.ts'
import './commands/agent.ts'
import { runCommand } from './commands/registry.ts'
import { setUiLanguage } from './language.ts'
import { openTestWindow, type TestWindow } from './testing/testWindow.ts'

/**
 * A script for the child process. `setModel` picks a reaction by the model's name, `list` returns
 * what was recorded, and other requests succeed with null. `wait` never replies, which keeps a
 * request open while another one ends the process. `ready` is sent last, when the message handler
 * is in place.
 */
const NOTING_HOST = `
  const requests = []
  const reply = (reqId, rest) => process.send({ type: 'reply', reqId, ...rest })
  const notes = () => ({ requests, pid: process.pid, argv: process.argv, env: process.env })
  const models = {
    'no key': (reqId) => reply(reqId, { ok: false, error: '还没有填', code: 'missing_key' }),
    talk(reqId) {
      console.log('说话')
      process.send({ type: 'event', event: { type: 'text', delta: '你好' } })
      reply(reqId, { ok: true, result: null })
    },
    crash: () => process.exit(3),
    leave: () => process.exit(0),
    wait: () => {},
  }
  process.on('message', ({ reqId, request }) => {
    requests.push(request)
    if (request.op === 'setModel') models[request.model](reqId)
    else reply(reqId, { ok: true, result: request.op === 'list' ? notes() : null })
  })
  process.send({ type: 'ready' })
`
/**
 * Distinctive enough to be searched for in arguments, environment and output.
 */
const SPOKEN_KEY = 'sk-never-to-be-seen'

let folder: string
let page: TestWindow

const setModel = (model: string) => runCommand('agent_set_model', { model })
/** Returns everything that the stand-in has recorded so far. */
async function notes() {
  // The script records a request before it replies, so the list ends with this very `list`
  // request. Where no process is running, the call starts one.
  const answer: unknown = await runCommand('agent_list_sessions')
  return answer as { requests: Array<Record<string, unknown>>; pid: number; argv: string[]; env: NodeJS.ProcessEnv }
}

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillmere-agent-'))
  await writeFile(join(folder, 'host.mjs'), NOTING_HOST)
  // This one exits before it can send `ready`.
  await writeFile(join(folder, 'broken.mjs'), 'process.exit(1)')
})
beforeEach(() => {
  page = openTestWindow()
  // Set before each test, because some tests switch to another entry.
  setHostEntry(join(folder, 'host.mjs'))
  vi.stubEnv('QUILLMERE_KEYRING_SERVICE', 'quillmere-agent-test')
})
afterEach(() => {
  page.close()
  // Each test needs a process of its own: the script's record would otherwise carry over, and a
  // running process keeps the environment it was started with.
  shutdownAgent()
  setUiLanguage('zh')
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})
afterAll(() => rm(folder, { recursive: true }))

test('requests made together start one process and reach it in their order', async () => {
  // Stopping and closing without a process succeed and do not start one; the elements are
  // evaluated in order, so `isAgentRunning` looks after both.
  expect([await runCommand('agent_stop'), await runCommand('agent_close'), isAgentRunning()]).toEqual([
    null,
    null,
    false,
  ])
  const quote = { text: '光', source: { kind: 'page', title: '光', path: 'a.md' } } as const
  // The four are sent without waiting for one another, while the process is still starting.
  // Finding them all in one record shows that they shared it.
  const [, , , { requests }] = await Promise.all([
    runCommand('agent_start', { open: '', model: 'deepseek-flash' }),
    runCommand('agent_send', { text: '这是什么？', quote }),
    runCommand('agent_answer', { id: 'q1' }),
    notes(),
  ])
  // The command fills in what the caller left out: `allowBash` is false, `attachments` is an empty
  // list and `value` is null.
  expect(requests).toEqual([
    { op: 'start', options: { session: 'new', model: 'deepseek-flash', keys: {}, allowBash: false } },
    { op: 'send', text: '这是什么？', attachments: [], quote },
    { op: 'answer', id: 'q1', value: null },
    { op: 'list' },
  ])
})

test('the API keys reach the assistant only through its message channel', async () => {
  const printed = vi.spyOn(process.stdout, 'write')
  await setApiKey('deepseek', SPOKEN_KEY)
  await setApiKey('siliconflow-proxy', 'older-key')
  try {
    await runCommand('agent_start', { open: '/chat.jsonl', allowBash: true })
    const { requests, argv, env } = await notes()
    // The key stored for `siliconflow-proxy` arrives under `siliconflow`. The DeepSeek key is sent
    // twice, as `apiKey` and among `keys`.
    expect(requests[0]?.options).toEqual({
      session: { open: '/chat.jsonl' },
      apiKey: SPOKEN_KEY,
      keys: { deepseek: SPOKEN_KEY, siliconflow: 'older-key' },
      allowBash: true,
    })
    // The recorded requests do hold the key, so they are left out of the search.
    expect(JSON.stringify([argv, env, printed.mock.calls])).not.toContain(SPOKEN_KEY)
  } finally {
    // No hook resets these accounts, and the first test expects `keys` to be empty, so this must
    // run even when a check fails.
    for (const account of ['deepseek', 'siliconflow-proxy']) await setApiKey(account, '')
  }
})

test("the assistant's events reach the window before the answer to the request, and its output the log", async () => {
  const printed = vi.spyOn(process.stdout, 'write').mockReturnValue(true)
  expect(await setModel('talk')).toBeNull()
  // No waiting is needed here: the event and the reply use the same channel, which keeps their
  // order, and the script sends the event first.
  expect(page.received('agent-event')).toEqual([{ type: 'text', delta: '你好' }])
  // Printed output travels through a pipe of its own and may arrive after the reply.
  await vi.waitFor(() => expect(printed).toHaveBeenCalledWith('[agent] 说话\n'))
  // The error's code is put before its text with a colon, so that it survives where only the
  // message does.
  await expect(setModel('no key')).rejects.toThrow(/^missing_key:还没有填$/)
})

test.each([
  ['a crash', 'crash', 3],
  ['an end that nobody here asked for', 'leave', 0],
])(
  '%s fails the waiting requests and ends the turn, and the next request starts a new process',
  async (_name, end, code) => {
    const logged = vi.spyOn(console, 'error').mockReturnValue()
    setUiLanguage('en')
    const { pid } = await notes()
    const message = 'The assistant process exited unexpectedly. Please try again.'
    // The first request is already waiting when the second ends the process, and the third comes
    // behind it. None gets a reply, so all three must fail with the same message.
    const outcomes = await Promise.allSettled([setModel('wait'), setModel(end), setModel('wait')])
    expect(outcomes.map((outcome) => outcome.status === 'rejected' && outcome.reason.message)).toEqual(
      Array(3).fill(message),
    )
    // The window hears of the end once, not once for each failed request. `done` follows the
    // error, so that the turn does not stay open.
    expect(page.received('agent-event')).toEqual([
      { type: 'error', kind: 'other', message },
      { type: 'done', aborted: true, tokens: 0, cost: 0 },
    ])
    // Code 0 is logged like a crash, since nobody here asked the process to leave.
    expect(logged).toHaveBeenCalledWith(`[agent] host exited with code ${code}`)
    expect((await notes()).pid).not.toBe(pid)
  },
)

test('if the process never gets ready, every waiting request fails, and the error is logged once', async () => {
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  setHostEntry(join(folder, 'broken.mjs'))
  const outcomes = await Promise.allSettled([setModel('talk'), notes()])
  expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  // Unlike an exit after `ready`, this sends the window no events: the callers learn of it through
  // their failed requests.
  expect([page.received('agent-event'), logged.mock.calls.length]).toEqual([[], 1])
})

test.each([
  ['the application proper', [], { VELTO_SKILLS_DIR: expect.stringMatching(/agent.skills$/) }],
  ['a development build', ['--dev'], { VELTO_PHOENIX_URL: 'http://127.0.0.1:6006' }],
])('%s tells the assistant its folders and addresses', async (_build, flags, expected) => {
  const { argv } = process
  // The flag must be there before `notes` starts the process, whose environment is made at that
  // moment. A new array is assigned, so the original stays intact for the way back.
  process.argv = [...argv, ...flags]
  const { env } = await notes().finally(() => {
    process.argv = argv
  })
  const { VELTO_SKILLS_DIR, VELTO_PHOENIX_URL } = env
  // `toEqual` ignores undefined properties but not extra values, so each row also checks that the
  // other variable is not set.
  expect({ VELTO_SKILLS_DIR, VELTO_PHOENIX_URL }).toEqual(expected)
})

test('the real assistant process answers, and refuses a message before a chat has started', async () => {
  // Without an argument the real entry is used again. The data folder is set before the first
  // command, because that command starts the process.
  setHostEntry()
  vi.stubEnv('QUILLMERE_DATA_DIR', folder)
  expect(await runCommand('agent_list_sessions')).toEqual([])
  await expect(runCommand('agent_send', { text: '你好' })).rejects.toThrow('助手还没开始')
  // Unlike sending, stopping and closing are no errors before a chat has started.
  expect([await runCommand('agent_stop'), await runCommand('agent_close')]).toEqual([null, null])
})
