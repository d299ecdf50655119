// Adds the data of the model's messages to a round's spans: tokens, tool calls, stop reasons and the prompt.

import type { SpanAttributes, SpanNode } from '@quillmere/mcp/eval/otlp.ts'
import { blocksOf, MODEL_CALL_FAILED, type RunMessage, textsOf } from '@quillmere/mcp/eval/trace.ts'

interface Tokens {
  input: number
  cacheRead: number
  output: number
}

/** One call of the model. */
export interface CallInfo extends Tokens {
  stopReason: string | undefined
  /**
   * Unset when the message's error text is empty, so that `decorateCall` falls back to its own
   * wording.
   */
  error: string | undefined
  text: string
  toolCalls: Array<{ name: string; args: unknown }>
}

/**
 * Returns null for messages of other roles. `spansOf` drops these, which leaves the calls in the
 * order of the model's answers.
 */
export function callInfoOf(message: RunMessage): CallInfo | null {
  if (message.role !== 'assistant') return null
  const tokens = (kind: keyof Tokens) => {
    // A missing or non-finite count becomes 0: one NaN would spoil the sums of the whole round.
    const count = message.usage?.[kind] ?? 0
    return Number.isFinite(count) ? count : 0
  }
  return {
    input: tokens('input'),
    cacheRead: tokens('cacheRead'),
    output: tokens('output'),
    stopReason: message.stopReason,
    error: message.errorMessage || undefined,
    text: textsOf(message).join('\n\n').trim(),
    toolCalls: blocksOf(message, 'toolCall').map((block) => ({
      name: block.name ?? '',
      args: block.arguments ?? null,
    })),
  }
}

export function decorateRound(
  root: SpanNode,
  calls: readonly CallInfo[],
  { fullPrompt, userContext }: { fullPrompt: string | undefined; userContext: string | undefined },
): void {
  // Takes at most one span per turn, the first named `llm`. Spans and calls are then paired by
  // position alone, so both must be in the order in which they happened.
  const llmSpans = root.children.flatMap((turn) => turn.children.find(({ name }) => name === 'llm') ?? [])
  for (const [index, span] of llmSpans.entries()) {
    const call = calls[index]
    if (call) decorateCall(span, call)
  }
  const [first] = llmSpans
  // Undefined texts are dropped before the numbering, which thus has no gap: without a user
  // context the prompt gets index 0 instead of 1.
  for (const [index, content] of [userContext, fullPrompt].filter((text) => text !== undefined).entries()) {
    if (!first) break
    first.attributes[`llm.input_messages.${index}.message.role`] = 'user'
    first.attributes[`llm.input_messages.${index}.message.content`] = content
  }
  if (calls.length > 0) Object.assign(root.attributes, tokenAttributes(calls))
  if (userContext) root.attributes['metadata.user_context'] = userContext
}

function decorateCall(span: SpanNode, call: CallInfo): void {
  const { attributes } = span
  const answer = 'llm.output_messages.0.message'
  // The metadata is a JSON string that may already hold keys, such as `thinking`, so it is
  // extended rather than replaced.
  const metadata = JSON.parse(String(attributes.metadata ?? '{}'))
  Object.assign(attributes, tokenAttributes([call]))
  attributes.metadata = JSON.stringify({ ...metadata, stop_reason: call.stopReason ?? null })
  attributes[`${answer}.role`] = 'assistant'
  if (call.text) attributes[`${answer}.content`] = call.text
  for (const [index, { name, args }] of call.toolCalls.entries()) {
    attributes[`${answer}.tool_calls.${index}.tool_call.function.name`] = name
    attributes[`${answer}.tool_calls.${index}.tool_call.function.arguments`] = JSON.stringify(args)
  }
  if (call.stopReason === 'error') span.error = call.error ?? MODEL_CALL_FAILED
  if (call.stopReason === 'aborted') span.error = call.error ?? '被中止'
}

function tokenAttributes(calls: readonly Tokens[]): SpanAttributes {
  const sum = (kind: keyof Tokens) => calls.reduce((total, call) => total + call[kind], 0)
  // `input` is counted without the cached tokens, so the two are added: inputs of 100 and 20 with
  // 900 cached give a prompt of 1020, and outputs of 7 and 3 a total of 1030.
  const prompt = sum('input') + sum('cacheRead')
  return {
    'llm.token_count.prompt': prompt,
    'llm.token_count.prompt_details.cache_read': sum('cacheRead'),
    'llm.token_count.completion': sum('output'),
    'llm.token_count.total': prompt + sum('output'),
  }
}
