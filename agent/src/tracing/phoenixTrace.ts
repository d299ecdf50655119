// For developers: sends every round of a chat, from a message to the end of its answer, as a tree of spans to a trace
// collector. Loaded only when the environment names one. Errors here must never reach the chat.

import type { SpanNode } from '@quillmere/mcp/eval/otlp.ts'
import { buildSpanTree, exportSpanTreeToPhoenix } from '@quillmere/mcp/eval/phoenix.ts'
import {
  createTraceCollector,
  type RunEvent,
  type RunMessage,
  sumUsage,
  type TraceCollector,
  type TraceRecord,
  textsOf,
  toolCalls,
} from '@quillmere/mcp/eval/trace.ts'
import { clip } from '../content.ts'
import { USER_CONTEXT_TYPE } from '../userContext.ts'
import { callInfoOf, decorateRound } from './decorateRound.ts'
import { createExportBacklog } from './exportBacklog.ts'

export const APP_PHOENIX_PROJECT = 'quillmere-app-agent'
const NAME_MAX_CHARS = 40

export interface TracedSession {
  readonly sessionId: string
  readonly sessionFile: string | undefined
  subscribe(listener: (event: RunEvent) => void): () => void
}

export interface RoundTracer {
  /** Starts a round with a message. One that steers a running round belongs to that round. */
  begin(prompt: string): void
  dispose(): void
}

interface Round {
  number: number
  /** The user's message, without quote and attachments. */
  prompt: string
  startedAt: number
  /**
   * The messages that the events have brought, since a compaction shortens the session's own list in the middle of a
   * round.
   */
  messages: RunMessage[]
  collector: TraceCollector
}

/** The backlog outlives the tracers, so that opening another chat loses no trace. */
const backlog = createExportBacklog()

export function createRoundTracer(
  session: TracedSession,
  { url, model, project = APP_PHOENIX_PROJECT }: { url: string; model(): string; project?: string },
): RoundTracer {
  let rounds = 0
  let open: Round | null = null

  function follow(round: Round, event: RunEvent): void {
    round.collector.onEvent(event)
    if (event.type === 'message_end' && event.message) round.messages.push(event.message)
    if (event.type !== 'agent_settled') return
    open = null
    const root = spansOf(round, session, model(), event.aborted === true)
    backlog.enqueue(() => exportSpanTreeToPhoenix(root, { url, project }))
  }

  const unsubscribe = session.subscribe((event) => {
    try {
      if (open) follow(open, event)
    } catch {
      // An error thrown here would make the runtime fail the turn.
    }
  })

  return {
    begin(prompt) {
      open ??= { number: ++rounds, prompt, startedAt: Date.now(), messages: [], collector: createTraceCollector() }
    },
    dispose() {
      unsubscribe()
      open = null
    },
  }
}

function spansOf(round: Round, session: TracedSession, model: string, stopped: boolean): SpanNode {
  const { number, messages, collector } = round
  if (stopped) collector.markAborted('error', '用户点了停止')
  const root = buildSpanTree(recordOf(round, session.sessionId, model))
  root.name = clip(round.prompt, NAME_MAX_CHARS) || `round ${number}`
  delete root.attributes['eval.layout']
  root.attributes['session.id'] = session.sessionId
  root.attributes.metadata = JSON.stringify({ session: session.sessionFile ?? null, round: number, model, stopped })

  const textOf = (message: RunMessage | undefined) => message && textsOf(message).join('\n')
  decorateRound(
    root,
    messages.flatMap((message) => callInfoOf(message) ?? []),
    {
      fullPrompt: textOf(messages.find(({ role }) => role === 'user')),
      userContext: textOf(messages.find(({ customType }) => customType === USER_CONTEXT_TYPE)),
    },
  )
  return root
}

function recordOf({ number, prompt, startedAt, messages, collector }: Round, runId: string, id: string): TraceRecord {
  const { events, turnsStarted } = collector
  return {
    runId,
    caseId: prompt,
    attempt: number,
    model: { provider: 'deepseek', id },
    lang: 'zh',
    writeMode: 'real',
    layout: 'mcp',
    systemPrompt: '',
    tools: [],
    prompt,
    startedAt,
    endedAt: Date.now(),
    events,
    messages: [],
    usage: { ...sumUsage(messages), turns: turnsStarted, toolCalls: toolCalls(events).length },
    verdict: { pass: true, reasons: [] },
  }
}
