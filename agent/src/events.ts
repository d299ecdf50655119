// Translates the runtime's events into those of our protocol, the only ones that the chat panel sees.

import type { AgentSessionEvent } from '@earendil-works/pi-coding-agent'
import type { AgentErrorKind, AgentEvent } from '@quillmere/core/agent/protocol.ts'
import { toPlainText } from '@quillmere/core/tools/plainText.ts'
import { outcomeOf } from './callOutcome.ts'
import { clip, partsIn, str, textParts, textsIn } from './content.ts'
import { cardsOf } from './pageChanges.ts'

/**
 * The kinds of errors, of which the first whose pattern matches counts. For a stream that breaks off, the message says
 * only "terminated", or that it ended without a reason.
 */
const ERROR_KINDS: ReadonlyArray<[AgentErrorKind, RegExp]> = [
  ['missing_key', /no api key|missing api key|api key is required|没有填/],
  ['invalid_key', /\b401\b|unauthori[sz]ed|invalid api key|authentication|incorrect api key|invalid_api_key/],
  ['quota', /\b402\b|insufficient balance|insufficient_quota|余额|payment required/],
  [
    'network',
    /fetch failed|econn|enotfound|network|socket hang up|eai_again|timed? ?out|terminated|ended without|connection error/,
  ],
]

const MESSAGE_MAX = 200
/** The message in a service's JSON, without its quotes: the runtime cuts a long answer off, maybe in its message. */
const JSON_MESSAGE = /"message"\s*:\s*"((?:[^"\\\p{Cc}]|\\(?:["\\/bfnrt]|u[\da-f]{4}))+)/iu

/** The fields of the model's message that tell how it ended. In a stored chat they may hold anything. */
interface ModelAnswer {
  content?: unknown
  stopReason?: unknown
  rawStopReason?: unknown
  errorMessage?: unknown
}

export function translateEvent(event: AgentSessionEvent): AgentEvent[] {
  switch (event.type) {
    case 'message_end': {
      const { message } = event
      if (message.role === 'user') return [{ type: 'message_taken' }]
      // A failed request is reported by "agent_end", since the runtime may still try it again.
      const problem = message.role === 'assistant' && message.stopReason !== 'error' && problemOf(message)
      return problem ? [{ type: 'error', ...problem }] : []
    }
    case 'message_update': {
      const update = event.assistantMessageEvent
      if (update.type === 'text_delta') return [{ type: 'text', delta: update.delta }]
      return update.type === 'thinking_delta' ? [{ type: 'thinking', delta: update.delta }] : []
    }
    case 'tool_execution_start':
      return [{ type: 'tool_start', id: event.toolCallId, tool: event.toolName, args: event.args ?? {} }]
    case 'tool_execution_end': {
      const end = { type: 'tool_end', id: event.toolCallId, tool: event.toolName } as const
      if (event.isError) return [{ ...end, ok: false, error: textOf(event.result) }]
      const cards = cardsOf(event.result?.details).map((change): AgentEvent => ({ type: 'page_change', change }))
      return [{ ...end, ...outcomeOf(event.result?.details) }, ...cards]
    }
    case 'compaction_start':
      return [{ type: 'compaction_start' }]
    case 'compaction_end':
      if (event.errorMessage) return [{ type: 'compaction_end', ok: false, error: event.errorMessage }]
      return [{ type: 'compaction_end', ok: !event.aborted }]
    case 'auto_retry_start':
      return [{ type: 'retry', attempt: event.attempt, maxAttempts: event.maxAttempts, error: event.errorMessage }]
    case 'agent_end': {
      const last = event.messages.findLast((message) => message.role === 'assistant')
      const problem = !event.willRetry && last?.stopReason === 'error' && problemOf(last)
      return problem ? [{ type: 'error', ...problem }] : []
    }
    default:
      return []
  }
}

/**
 * Returns why a live or stored message of the model is no complete answer. Null if it is complete or the user stopped
 * it.
 */
export function problemOf(answer: ModelAnswer): { kind: AgentErrorKind; message: string } | null {
  const { content, stopReason, rawStopReason, errorMessage } = answer
  if (stopReason === 'error') {
    const raw = str(errorMessage) || '模型请求失败'
    return { kind: classifyError(raw), message: serviceMessage(raw) }
  }
  // After a message with tool calls the answer goes on.
  if (partsIn(content, 'toolCall').length > 0) return null
  if (rawStopReason === 'length') return { kind: 'cut', message: '' }
  return stopReason === 'stop' && textParts(content).trim() === '' ? { kind: 'empty', message: '' } : null
}

/** Returns one line for the user. A service answers in JSON, and a gateway before it with a web page. */
function serviceMessage(raw: string): string {
  const [, message] = JSON_MESSAGE.exec(raw) ?? []
  return clip(message ? JSON.parse(`"${message}"`) : toPlainText(raw), MESSAGE_MAX)
}

export function classifyError(message: string): AgentErrorKind {
  const lowered = message.toLowerCase()
  return ERROR_KINDS.find(([, pattern]) => pattern.test(lowered))?.[0] ?? 'other'
}

export function textOf(result: { content?: unknown } | undefined): string {
  return textsIn(result?.content).join('\n')
}
