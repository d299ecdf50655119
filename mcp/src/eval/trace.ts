// Records a run of the agent as a flat list of timed events, and answers the questions that evaluations ask about it.

import { isRecord } from '@quillmere/core/isRecord.ts'

export const TOOL_RESULT_MAX_CHARS = 20_000
export const MODEL_CALL_FAILED = '模型调用失败'
const ARG_SUMMARY_CHARS = 24

export type TraceEvent = { t: number } & (
  | { type: 'turn_end'; turn: number }
  | { type: 'assistant_thinking' | 'assistant_text'; text: string }
  | { type: 'tool_call'; toolCallId: string; tool: string; args: unknown }
  | { type: 'tool_result'; toolCallId: string; tool: string; ms: number; isError: boolean; text: string }
  | { type: 'aborted'; reason: string; detail?: string }
)

export interface TraceRecord {
  runId: string
  caseId: string
  attempt: number
  model: { provider: string; id: string }
  lang: string
  writeMode: string
  layout: string
  systemPrompt: string
  tools: readonly unknown[]
  prompt: string
  startedAt: number
  endedAt: number
  events: readonly TraceEvent[]
  messages: readonly RunMessage[]
  usage: { input: number; output: number; turns: number; toolCalls: number }
  verdict: { pass: boolean; reasons: readonly string[] }
}

/** The fields of the runtime's messages that a trace uses. */
export interface RunMessage {
  role: string
  customType?: string
  content?: string | readonly RunBlock[]
  usage?: { input?: number; output?: number; cacheRead?: number }
  stopReason?: string
  errorMessage?: string
}

export interface RunBlock {
  type: string
  text?: string
  thinking?: string
  name?: string
  arguments?: unknown
}

/** The fields of the runtime's events that a trace uses. The event's type decides which are present. */
export interface RunEvent {
  type: string
  message?: RunMessage
  toolCallId?: string
  toolName?: string
  args?: unknown
  result?: unknown
  isError?: boolean
  durationMs?: number
  aborted?: boolean
}

export interface TraceCollector {
  /** The events so far: the list grows while they arrive. */
  readonly events: readonly TraceEvent[]
  readonly turnsStarted: number
  readonly aborted: string | undefined
  onEvent(event: RunEvent): void
  /** Notes why the run was aborted. Only the first reason counts. */
  markAborted(reason: string, detail?: string): void
}

export function createTraceCollector(now: () => number = Date.now): TraceCollector {
  const events: TraceEvent[] = []
  const toolStarts = new Map<string, number>()
  let turnsStarted = 0
  let turnsEnded = 0
  let aborted: string | undefined

  function markAborted(reason: string, detail?: string): void {
    if (aborted !== undefined) return
    aborted = reason
    events.push({ t: now(), type: 'aborted', reason, ...(detail !== undefined && { detail }) })
  }

  function onAnswer(message: RunMessage): void {
    for (const { thinking = '' } of blocksOf(message, 'thinking')) {
      if (thinking.trim()) events.push({ t: now(), type: 'assistant_thinking', text: thinking })
    }
    const text = textsOf(message).join('')
    if (text.trim()) events.push({ t: now(), type: 'assistant_text', text })
    if (message.stopReason === 'error') markAborted('error', message.errorMessage || MODEL_CALL_FAILED)
  }

  function onEvent(event: RunEvent): void {
    const { type, message, toolCallId = '', toolName: tool = '' } = event
    if (type === 'turn_start') turnsStarted++
    else if (type === 'turn_end') events.push({ t: now(), type, turn: ++turnsEnded })
    else if (type === 'message_end' && message?.role === 'assistant') onAnswer(message)
    else if (type === 'tool_execution_start') {
      const t = now()
      toolStarts.set(toolCallId, t)
      events.push({ t, type: 'tool_call', toolCallId, tool, args: event.args })
    } else if (type === 'tool_execution_end') {
      const t = now()
      const ms = Math.round(event.durationMs ?? t - (toolStarts.get(toolCallId) ?? t))
      const text = truncateText(toolResultText(event.result))
      events.push({ t, type: 'tool_result', toolCallId, tool, ms, isError: event.isError === true, text })
    }
  }

  return {
    events,
    onEvent,
    markAborted,
    get turnsStarted() {
      return turnsStarted
    },
    get aborted() {
      return aborted
    },
  }
}

export function blocksOf({ content }: RunMessage, type: string): RunBlock[] {
  return typeof content === 'object' ? content.filter((block) => block.type === type) : []
}

export function textsOf(message: RunMessage): string[] {
  if (typeof message.content === 'string') return [message.content]
  return blocksOf(message, 'text').map(({ text = '' }) => text)
}

export function toolResultText(result: unknown): string {
  if (result === undefined || result === null) return ''
  if (typeof result === 'string') return result
  const { content } = result as { content?: unknown }
  if (!Array.isArray(content)) return JSON.stringify(result)
  return content.map((part) => (part?.type === 'text' ? (part.text ?? '') : JSON.stringify(part))).join('\n')
}

export function truncateText(text: string, max = TOOL_RESULT_MAX_CHARS): string {
  return text.length <= max ? text : `${text.slice(0, max)}\n…（已截断，原文 ${text.length} 字符，只保留前 ${max}）`
}

/**
 * Returns the tokens that the messages have used. `input` leaves out the tokens that were read from the provider's
 * cache.
 */
export function sumUsage(messages: readonly RunMessage[]): { input: number; output: number } {
  const sum = { input: 0, output: 0 }
  for (const { role, usage } of messages) {
    if (role !== 'assistant') continue
    sum.input += usage?.input ?? 0
    sum.output += usage?.output ?? 0
  }
  return sum
}

export function buildTrace(record: Omit<TraceRecord, 'usage' | 'verdict'> & Partial<TraceRecord>): TraceRecord {
  const turns = record.events.filter(({ type }) => type === 'turn_end').length
  return {
    ...record,
    usage: { ...sumUsage(record.messages), turns, toolCalls: toolCalls(record.events).length },
    verdict: record.verdict ?? { pass: true, reasons: [] },
  }
}

export function toolCalls(events: readonly TraceEvent[]): Array<{ tool: string; args: unknown }> {
  return events.filter((event) => event.type === 'tool_call').map(({ tool, args }) => ({ tool, args }))
}

/** Returns the model's last text, which is empty when the run ended on a tool call. */
export function finalText(events: readonly TraceEvent[]): string {
  const last = events.findLast(({ type }) => type === 'assistant_text' || type === 'tool_call')
  return last?.type === 'assistant_text' ? last.text : ''
}

/** Returns a call on one line: `edit_page(create, title=Tides, book_ids=2)` */
export function formatToolCall(tool: string, args: unknown): string {
  const { action, ...others }: Record<string, unknown> = isRecord(args) ? args : {}
  const parts = Object.entries(others).map(([name, value]) => `${name}=${summaryOf(value)}`)
  return `${tool}(${(action === undefined ? parts : [summaryOf(action), ...parts]).join(', ')})`
}

export function toolSeq(events: readonly TraceEvent[]): string {
  const calls = toolCalls(events).map(({ tool, args }) => formatToolCall(tool, args))
  return calls.join(' → ') || '（无工具调用）'
}

function summaryOf(value: unknown): string {
  if (Array.isArray(value)) return String(value.length)
  if (isRecord(value)) return '{…}'
  const text = String(value)
  return text.length > ARG_SUMMARY_CHARS ? `${text.slice(0, ARG_SUMMARY_CHARS)}…` : text
}
