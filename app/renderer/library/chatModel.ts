// Asks the chat model for one answer, which is not streamed. Only this file decides which model a task gets.

import { serviceAddress } from '../platform/services.ts'
import { getDeepseekApiKey, NoApiKeyError } from './apiKeys.ts'
import type { ChatCompletionResult, ToolCall } from './chatAnswer.ts'
import { fetchWithRetry, type RetryOptions } from './fetchWithRetry.ts'
import { withoutToolMarkup } from './toolMarkup.ts'

export const MODEL_FLASH = 'deepseek-v4-flash'
export const MODEL_PRO = 'deepseek-v4-pro'

/**
 * The keys are the tasks that `chatCompletion` accepts, so a new task needs its model here before
 * a call with it compiles.
 */
export const LLM_TASKS = {
  chat: MODEL_FLASH,
  research: MODEL_PRO,
  researcher: MODEL_PRO,
  evidenceSufficiencyJudge: MODEL_FLASH,
  answerComposer: MODEL_FLASH,
  category: MODEL_PRO,
  translate: MODEL_FLASH,
  summary: MODEL_FLASH,
  transcriptClean: MODEL_FLASH,
  chunkContext: MODEL_FLASH,
  evalJudge: MODEL_PRO,
  agentResearch: MODEL_FLASH,
} as const

const LABEL = 'DeepSeek'

export interface ChatMessage {
  role: 'system' | 'user'
  content: string
}

/**
 * Callers cannot set `retries`. `chatCompletion` hands the other retry options over by name, so a
 * new one must be added there, too.
 */
export interface LlmRequestOptions extends Omit<RetryOptions, 'retries'> {
  thinking?: boolean
  /** Has no effect with `thinking`. */
  temperature?: number
  maxTokens?: number
  responseFormat?: 'json'
  tools?: readonly unknown[]
  toolChoice?: 'auto' | 'none' | 'required' | { type: 'function'; function: { name: string } }
  parallelToolCalls?: boolean
  /** Used in place of the stored key. */
  apiKey?: string
}

export async function chatCompletion(
  task: keyof typeof LLM_TASKS,
  messages: readonly ChatMessage[],
  options: LlmRequestOptions = {},
): Promise<ChatCompletionResult> {
  const apiKey = options.apiKey ?? (await getDeepseekApiKey())
  if (!apiKey) throw new NoApiKeyError(LABEL)
  const model = LLM_TASKS[task]
  const request = {
    method: 'POST',
    headers: { Authorization: `Bearer ${apiKey}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({ model, messages, ...requestFields(options) }),
  }
  const response = await fetchWithRetry(`${serviceAddress('deepseek')}/chat/completions`, request, {
    timeoutMs: options.timeoutMs,
    signal: options.signal,
    retryOnTimeout: options.retryOnTimeout,
  })
  if (!response.ok) {
    // A body that cannot be read leaves just the status in the message. The key is replaced before
    // the cut to 120 characters, since a cut through the key would leave a part that no longer
    // matches. The check for a missing key matters here as well: with an empty one, `replaceAll`
    // would put a mark between all characters.
    const body = await response.text().catch(() => '')
    // The message is shown and logged; the key never is.
    throw new Error(`${LABEL} ${response.status}: ${body.replaceAll(apiKey, '…').slice(0, 120)}`)
  }
  // The body is read outside `fetchWithRetry`, so an answer that breaks off fails the call without
  // another attempt. `model` is the one that was asked for, not one that the service reports.
  return withoutToolMarkup({ model, ...readAnswer(await response.json()) })
}

/**
 * Fields left undefined vanish in `JSON.stringify`, so the service applies its defaults.
 * `thinking: false` is therefore not the same as leaving it out: it sends `disabled`.
 */
function requestFields({ thinking, toolChoice, ...options }: LlmRequestOptions): Record<string, unknown> {
  const isForced = toolChoice === 'required' || typeof toolChoice === 'object'
  // Thrown while the body is built, before any request. `auto` and `none` may be combined with
  // thinking.
  if (thinking && isForced) throw new Error('DeepSeek 不支持 thinking + 强制 tool_choice 同时使用，请关闭 thinking')
  return {
    thinking: thinking === undefined ? undefined : { type: thinking ? 'enabled' : 'disabled' },
    temperature: thinking ? undefined : options.temperature,
    max_tokens: options.maxTokens,
    response_format: options.responseFormat && { type: 'json_object' },
    tools: options.tools,
    tool_choice: toolChoice,
    parallel_tool_calls: options.parallelToolCalls,
  }
}

/** The answer as the service documents it. Any part may be missing. */
interface ServiceAnswer {
  choices?: Array<{
    finish_reason?: string
    message?: { content?: unknown; tool_calls?: ToolCall[]; reasoning_content?: string }
  }>
  usage?: { prompt_tokens?: number; completion_tokens?: number; total_tokens?: number }
}

/**
 * A response of `null` is valid JSON and gives an empty answer. Missing token counts become 0, but
 * a missing `usage` stays undefined, so that unknown use does not look like none.
 */
function readAnswer(answer: ServiceAnswer | null): Omit<ChatCompletionResult, 'model'> {
  const choice = answer?.choices?.[0]
  const message = choice?.message
  const usage = answer?.usage
  return {
    content: typeof message?.content === 'string' ? message.content : '',
    finishReason: choice?.finish_reason ?? '',
    toolCalls: message?.tool_calls,
    reasoningContent: message?.reasoning_content,
    usage: usage && {
      promptTokens: usage.prompt_tokens ?? 0,
      completionTokens: usage.completion_tokens ?? 0,
      totalTokens: usage.total_tokens ?? 0,
    },
  }
}
