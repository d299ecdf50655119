// Answers the calls that the relay service forwards from an outside assistant, through the tool bridge.

import type { ToolCall } from '@quillmere/core/bridge/events.ts'
import type { UiLanguage } from '@quillmere/core/language.ts'
import { callTimeoutMs } from '@quillmere/core/localServer.ts'
import { DispatchError, dispatchToFrontend, type ToolCallReply, timeoutMessage } from '../toolBridge.ts'

/** A frame as it arrived. Only its `type` has been checked. */
export interface CallFrame {
  type: 'call'
  /** The call's id, which the answer returns unchanged. */
  id?: unknown
  /**
   * May be any JSON value, since the outside assistant chooses it. `planCall` compares it with the
   * known names, and the log label uses it only if it is a string.
   */
  method?: unknown
  params?: unknown
}

/**
 * What goes back over the link. The `type` also lets `handleCall` tell a finished answer from a
 * `Dispatch`, which must therefore never get a field of that name.
 */
type AnswerFrame =
  | { type: 'result'; id: unknown; result: unknown }
  | { type: 'error'; id: unknown; error: { code: number; message: string } }

interface Dispatch {
  method: ToolCall['method']
  /**
   * Empty for `tools/list`, which concerns no single tool.
   */
  tool: string
  args: ToolCall['args']
  timeoutMs: number
}

const LIST_TIMEOUT_MS = 20_000

// The error codes of JSON-RPC 2.0.
const METHOD_NOT_FOUND = -32601
const INVALID_PARAMS = -32602
const INTERNAL_ERROR = -32603

/**
 * Plans the call, sends it to the interface if needed, and answers over the socket it came from.
 * The language is a function because it may change during the wait; it is read when the answer is
 * written.
 */
export async function handleCall(call: CallFrame, socket: WebSocket, language: () => UiLanguage): Promise<void> {
  const plan = planCall(call)
  let answer: AnswerFrame
  let label = textOr(call.method, '')
  if ('type' in plan) answer = plan
  else {
    const { method, tool, args, timeoutMs } = plan
    if (tool) label += ` ${tool}`
    // A rejection becomes a value here, so that a failed dispatch is also turned into an answer.
    const outcome = await dispatchToFrontend(method, tool, args, timeoutMs).catch((error: Error) => error)
    answer = outcomeFrame(call.id, plan, outcome, language())
  }
  // The link may have closed while the tool ran. The answer is then dropped and only logged.
  if (socket.readyState === WebSocket.OPEN) socket.send(JSON.stringify(answer))
  else console.warn(`[relay] ${label}: connection dropped before the reply could be sent`)
}

/** Returns the request for the interface, or the answer if the call needs none. */
function planCall({ id, method, params }: CallFrame): Dispatch | AnswerFrame {
  if (method === 'tools/list') return { method, tool: '', args: {}, timeoutMs: LIST_TIMEOUT_MS }
  if (method !== 'tools/call') return errorFrame(id, METHOD_NOT_FOUND, 'Method not found')
  // Missing or null `params` count as an empty object, which leads to 'Missing tool name' below.
  const { name, arguments: given } = (params ?? {}) as Record<string, unknown>
  const tool = textOr(name, '').trim()
  if (!tool) return errorFrame(id, INVALID_PARAMS, 'Missing tool name')
  const args = given ?? {}
  // Only null and undefined became {} above, so values such as 0 or false are refused here. Arrays
  // need their own check because their type is also 'object'.
  if (typeof args !== 'object' || Array.isArray(args)) {
    return errorFrame(id, INVALID_PARAMS, 'arguments must be an object')
  }
  return { method, tool, args: args as ToolCall['args'], timeoutMs: callTimeoutMs(tool) }
}

/** An error in the tool is sent as a result, so that the outside assistant reads it. */
function outcomeFrame(
  id: unknown,
  { method, tool, timeoutMs }: Dispatch,
  outcome: ToolCallReply | Error,
  language: UiLanguage,
): AnswerFrame {
  const isList = method === 'tools/list'
  const isEnglish = language === 'en'
  // Timeouts are handled before other errors, which are all reported as a window that cannot be
  // reached.
  if (outcome instanceof DispatchError && outcome.kind === 'timeout') {
    return isList
      ? errorFrame(id, INTERNAL_ERROR, `tools/list timed out after ${timeoutMs / 1000}s`)
      : failureFrame(id, timeoutMessage(tool, timeoutMs, isEnglish))
  }
  if (outcome instanceof Error) {
    return errorFrame(id, INTERNAL_ERROR, `Failed to reach the app window: ${outcome.message}`)
  }
  const { ok, result, error } = outcome
  // A list goes out as the interface gave it, but a tool's result is packed as JSON text: ['a']
  // becomes the text `["a"]`.
  if (ok) return { type: 'result', id, result: isList ? (result ?? { tools: [] }) : textResult(JSON.stringify(result)) }
  // An empty error text is replaced by the default message too.
  return isList
    ? errorFrame(id, INTERNAL_ERROR, error || 'tools/list failed')
    : failureFrame(id, error || (isEnglish ? 'Tool execution failed' : '工具执行失败'))
}

function textResult(text: string): object {
  return { content: [{ type: 'text', text }] }
}

function failureFrame(id: unknown, text: string): AnswerFrame {
  return { type: 'result', id, result: { ...textResult(text), isError: true } }
}

function errorFrame(id: unknown, code: number, message: string): AnswerFrame {
  return { type: 'error', id, error: { code, message } }
}

function textOr(value: unknown, fallback: string): string {
  return typeof value === 'string' ? value : fallback
}
