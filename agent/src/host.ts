// Answers the main process's requests, each as it arrives, and forwards the events of the one open chat.

import type {
  AgentEvent,
  AgentSession,
  HostEnvelope,
  HostMessage,
  HostRequest,
  HostStartOptions,
  SessionSummary,
} from '@quillmere/core/agent/protocol.ts'
import { setHandedKeys } from '@quillmere/core/keychain/keychain.ts'
import { messageOf } from '@quillmere/core/messageOf.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { createVeltoAgent, type VeltoAgent } from './agent.ts'
import { historyOf } from './history.ts'
import { MissingApiKeyError } from './models.ts'
import { loadAgentRuntime } from './runtime.ts'
import { deleteSession, listSessions, renameSession } from './sessions.ts'
import type { RoundTracer } from './tracing/phoenixTrace.ts'

/** The host's connection to the main process. */
export interface HostPort {
  post(message: HostMessage): void
  onMessage(listener: (envelope: HostEnvelope) => void): void
}

/** Returns the function that closes the open chat and ends its running command at once. */
export function runHost(port: HostPort): () => Promise<void> {
  // Keys come with each start, so this process never reads the key ring.
  setHandedKeys({})
  let agent: VeltoAgent | null = null
  let tracer: RoundTracer | null = null
  let closed = Promise.resolve()
  /** A window that is reloaded may ask for a start while another is under way. */
  const oneStartAtATime = serialQueue()

  const postEvent = (event: AgentEvent) => port.post({ type: 'event', event })

  function startedAgent(): VeltoAgent {
    if (!agent) throw new Error('助手还没开始')
    return agent
  }

  function close(): Promise<void> {
    tracer?.dispose()
    tracer = null
    if (agent) closed = agent.dispose().catch((error) => console.error('closing the chat failed:', error))
    agent = null
    return closed
  }

  async function start({ keys, ...options }: HostStartOptions): Promise<AgentSession> {
    await close()
    setHandedKeys(keys ?? {})
    const started = await createVeltoAgent(options)
    tracer = await tracerFor(started)
    agent = started
    agent.subscribe(postEvent)
    const { session, model, lang } = agent
    return { sessionPath: session.sessionFile ?? null, model, history: historyOf(session.messages, lang) }
  }

  function send({ text, attachments, quote }: Extract<HostRequest, { op: 'send' }>): void {
    const addressed = startedAgent()
    tracer?.begin(text)
    addressed.send(text, attachments, quote).catch((error) => {
      if (agent !== addressed) return
      postEvent({ type: 'error', kind: 'other', message: messageOf(error) })
      postEvent({ type: 'done', aborted: true, tokens: 0, cost: 0 })
    })
  }

  async function list(): Promise<SessionSummary[]> {
    const sessions = await listSessions(undefined, agent?.lang)
    return sessions
      .filter(({ messageCount }) => messageCount > 0)
      .map(({ path, title, modified }) => ({ path, title, modified: modified.getTime() }))
  }

  async function answer(request: HostRequest): Promise<unknown> {
    switch (request.op) {
      case 'prepare':
        return loadAgentRuntime().then(() => null)
      case 'start':
        // The former chat closes before the start gets its turn, so that no later message reaches the former chat.
        void close()
        return oneStartAtATime(() => start(request.options))
      case 'send':
        return send(request)
      case 'stop':
        return agent?.stop()
      case 'answer':
        return agent?.answer(request.id, request.value)
      case 'setModel':
        return startedAgent().setModel(request.model)
      case 'close':
        return close()
      case 'list':
        return list()
      case 'rename':
        return renameSession(request.path, request.name)
      case 'delete':
        // A chat that is still closing would write its file again.
        await (agent?.session.sessionFile === request.path ? close() : closed)
        return deleteSession(request.path, request.sources)
    }
  }

  port.onMessage(async ({ reqId, request }) => {
    try {
      port.post({ type: 'reply', reqId, ok: true, result: (await answer(request)) ?? null })
    } catch (error) {
      const code = error instanceof MissingApiKeyError ? error.code : undefined
      port.post({ type: 'reply', reqId, ok: false, error: messageOf(error), code })
    }
  })
  port.post({ type: 'ready' })
  return close
}

/** Returns null if the environment names no collector, or if the tracer fails to load: the chat works without it. */
async function tracerFor(agent: VeltoAgent): Promise<RoundTracer | null> {
  const url = process.env.VELTO_PHOENIX_URL?.trim()
  if (!url) return null
  return import('./tracing/phoenixTrace.ts')
    .then(({ createRoundTracer }) => createRoundTracer(agent.session, { url, model: () => agent.model }))
    .catch(() => null)
}
