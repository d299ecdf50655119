// A run as a tree of spans, and its way to a Phoenix trace collector. The attributes are those of OpenInference.

import { encodeTraceRequest, type SpanNode } from './otlp.ts'
import { finalText, type TraceEvent, type TraceRecord, toolSeq } from './trace.ts'

const EXPORT_TIMEOUT_MS = 10_000
const KIND = 'openinference.span.kind'

/**
 * Returns the run's root, with one child for each turn. A turn holds the call of the model, named "llm", and then the
 * tools' calls.
 */
export function buildSpanTree(record: TraceRecord): SpanNode {
  const turns: SpanNode[] = []
  let pending: TraceEvent[] = []
  for (const [index, event] of record.events.entries()) {
    if (event.type !== 'aborted') pending.push(event)
    const endsTurn = event.type === 'turn_end' || index === record.events.length - 1
    if (!endsTurn || pending.length === 0) continue
    turns.push(turnSpan(turns.length + 1, turns.at(-1)?.endedAt ?? record.startedAt, pending))
    pending = []
  }
  const abort = record.events.find((event) => event.type === 'aborted')
  return {
    name: record.caseId,
    startedAt: record.startedAt,
    endedAt: record.endedAt,
    attributes: {
      [KIND]: 'AGENT',
      'input.value': record.prompt,
      'output.value': finalText(record.events),
      'llm.model_name': record.model.id,
      'eval.layout': record.layout,
      'eval.tool_sequence': toolSeq(record.events),
    },
    children: turns,
    error: abort && (abort.detail ?? abort.reason),
  }
}

function turnSpan(turn: number, startedAt: number, events: readonly TraceEvent[]): SpanNode {
  const endedAt = events.at(-1)?.t ?? startedAt
  const said = (kind: TraceEvent['type']) =>
    events.flatMap((event) => (event.type === kind && 'text' in event ? event.text : [])).join('\n\n')
  const llm: SpanNode = {
    name: 'llm',
    startedAt,
    // A turn's first event comes when the model has answered.
    endedAt: events[0]?.t ?? endedAt,
    attributes: {
      [KIND]: 'LLM',
      'output.value': said('assistant_text'),
      metadata: JSON.stringify({ thinking: said('assistant_thinking') }),
    },
    children: [],
  }
  const results = events.filter((event) => event.type === 'tool_result')
  const tools = events
    .filter((event) => event.type === 'tool_call')
    .map(({ t, tool, args, toolCallId }): SpanNode => {
      const result = results.find((event) => event.toolCallId === toolCallId)
      return {
        name: tool,
        startedAt: t,
        endedAt: result?.t ?? endedAt,
        attributes: {
          [KIND]: 'TOOL',
          'tool.name': tool,
          'input.value': JSON.stringify(args ?? null),
          'output.value': result?.text ?? '',
        },
        children: [],
        error: result?.isError ? result.text : undefined,
      }
    })
  return { name: `turn ${turn}`, startedAt, endedAt, attributes: { [KIND]: 'CHAIN' }, children: [llm, ...tools] }
}

/** Resolves to whether the collector accepted the tree. */
export async function exportSpanTreeToPhoenix(
  root: SpanNode,
  { url, project }: { url: string; project: string },
): Promise<boolean> {
  try {
    const response = await fetch(`${url.replace(/\/+$/, '')}/v1/traces`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-protobuf' },
      body: new Uint8Array(encodeTraceRequest(root, { 'openinference.project.name': project })),
      signal: AbortSignal.timeout(EXPORT_TIMEOUT_MS),
    })
    await response.body?.cancel()
    return response.ok
  } catch {
    // Most of the time no collector runs.
    return false
  }
}
