// What the chat model answers.

export interface ToolCall {
  id: string
  type: 'function'
  /** The arguments are JSON. */
  function: { name: string; arguments: string }
}

export interface ChatCompletionResult {
  model: string
  content: string
  /** "length" when the answer was cut at `maxTokens`. */
  finishReason: string
  toolCalls?: ToolCall[] | undefined
  reasoningContent?: string | undefined
  usage?: { promptTokens: number; completionTokens: number; totalTokens: number } | undefined
  /** Whether some of the tool calls were read out of the text. */
  salvaged?: true
}
