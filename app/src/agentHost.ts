// Runs the assistant's process: starts it on first use, sends it requests and forwards its events.

import { type ChildProcess, fork } from 'node:child_process'
import { join } from 'node:path'
import type { HostMessage, HostOperation, HostOperations } from '@quillmere/core/agent/protocol.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { emit } from './ipc.ts'
import { tr } from './language.ts'
import { localEndpoint } from './localServer.ts'

type Fields<Op extends HostOperation> = HostOperations[Op]['fields']
type Result<Op extends HostOperation> = HostOperations[Op]['result']

interface Host {
  process: ChildProcess
  ready: Promise<void>
  ask(op: HostOperation, fields: object): Promise<unknown>
}

const AGENT_DIR = join(import.meta.dirname, '..', '..', 'agent')
const HOST_ENTRY = join(AGENT_DIR, 'src', 'main.ts')
/** A development build sends a trace of each answer to this address, if a collector listens there. */
const TRACE_COLLECTOR = 'http://127.0.0.1:6006'

const inOrder = serialQueue()
let entry = HOST_ENTRY
let host: Host | null = null
let lastRequestId = 0

export function isAgentRunning(): boolean {
  return host !== null
}

/** Requests arrive in the order of the calls, even if the fields of one take a while to gather. */
export async function call<Op extends HostOperation>(
  op: Op,
  fields: Fields<Op> | (() => Promise<Fields<Op>>),
): Promise<Result<Op>> {
  host ??= spawn()
  const { ready, ask } = host
  const { reply } = await inOrder(async () => {
    await ready
    return { reply: ask(op, typeof fields === 'function' ? await fields() : fields) }
  })
  return reply as Promise<Result<Op>>
}

export function shutdownAgent(): void {
  const running = host
  host = null // the ended process then does not count as crashed
  // Windows has no signal that the process could handle. Disconnecting tells it to end its running command and exit.
  if (process.platform === 'win32' && running?.process.connected) running.process.disconnect()
  else running?.process.kill()
}

/** For tests: runs another program in place of the assistant. Without a path, the assistant runs again. */
export function setHostEntry(path?: string): void {
  entry = path ?? HOST_ENTRY
}

function spawn(): Host {
  const child = fork(entry, {
    env: hostEnvironment(process.argv.includes('--dev')),
    execArgv: [],
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  })
  const ready = Promise.withResolvers<void>()
  ready.promise.catch(() => {}) // the callers that wait for it handle the error
  const waiting = new Map<number, PromiseWithResolvers<unknown>>()
  let isReady = false

  child.stdout?.setEncoding('utf8').on('data', (text) => process.stdout.write(`[agent] ${text}`))
  child.stderr?.setEncoding('utf8').on('data', (text) => process.stderr.write(`[agent] ${text}`))
  child.on('message', (message: HostMessage) => {
    switch (message.type) {
      case 'ready':
        isReady = true
        return ready.resolve()
      case 'event':
        return emit('agent-event', message.event)
      case 'reply': {
        const asked = waiting.get(message.reqId)
        waiting.delete(message.reqId)
        if (message.ok) asked?.resolve(message.result)
        // Only an error's message crosses the bridge, and the interface recognises a missing key by the code.
        else asked?.reject(new Error(message.code ? `${message.code}:${message.error}` : message.error))
      }
    }
  })
  child.once('error', (error) => ended(error.message))
  child.once('exit', (code, signal) => ended(code ?? signal))

  return {
    process: child,
    ready: ready.promise,
    ask(op, fields) {
      const reqId = ++lastRequestId
      const reply = Promise.withResolvers<unknown>()
      child.send({ reqId, request: { ...fields, op } }, (error) => error && reply.reject(exitError()))
      waiting.set(reqId, reply)
      return reply.promise
    },
  }

  function ended(code: unknown): void {
    const isCurrent = host?.process === child
    if (isCurrent) host = null
    const error = exitError()
    ready.reject(error)
    for (const { reject } of waiting.values()) reject(error)
    if (!isCurrent) return
    // Code 0 counts too: the process ends with it when a signal asks it to, and the chat would wait for its turn forever.
    console.error(`[agent] host exited with code ${code}`)
    if (!isReady) return // no answer was under way
    emit('agent-event', { type: 'error', kind: 'other', message: error.message })
    emit('agent-event', { type: 'done', aborted: true, tokens: 0, cost: 0 })
  }
}

function hostEnvironment(isDev: boolean): NodeJS.ProcessEnv {
  const port = localEndpoint()?.port
  return {
    ...process.env,
    ...(isDev ? {} : { VELTO_SKILLS_DIR: join(AGENT_DIR, 'skills') }),
    ...(port ? { VELTO_APP_PORT: String(port) } : {}),
    ...(isDev ? { VELTO_PHOENIX_URL: process.env.VELTO_PHOENIX_URL ?? TRACE_COLLECTOR } : {}),
  }
}

function exitError(): Error {
  return new Error(tr('助手进程意外退出，请重试', 'The assistant process exited unexpectedly. Please try again.'))
}
