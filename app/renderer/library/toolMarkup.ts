// The chat model sometimes writes a tool call into its text, in markup that is meant for the service itself. Such
// markup is never shown, and the calls in it are read back.

import type { ChatCompletionResult, ToolCall } from './chatAnswer.ts'

// <|DSML|, with one or two bars of either width
const OPENING = '<[|｜]{1,2}DSML[|｜]{1,2}'
const TAG = new RegExp(OPENING.replace('<', '</?'))
const INVOKE = new RegExp(String.raw`${OPENING}invoke\s+name="([^"]+)"\s*>`, 'g')
const PARAMETER = new RegExp(String.raw`${OPENING}parameter\s+name="([^"]+)"[^>]*>([^<]*)`, 'g')

export function withoutToolMarkup(answer: ChatCompletionResult): ChatCompletionResult {
  const start = answer.content.search(TAG)
  if (start < 0) return answer
  console.warn('[llm] DSML tool markup leaked into content; blocked', answer.content.slice(0, 200))
  const content = answer.content.slice(0, start).trimEnd()
  const salvaged = salvageDsmlToolCalls(answer.content)
  if (salvaged.length === 0) return { ...answer, content }
  return {
    ...answer,
    content,
    finishReason: 'tool_calls',
    toolCalls: [...(answer.toolCalls ?? []), ...salvaged],
    salvaged: true,
  }
}

function salvageDsmlToolCalls(text: string): ToolCall[] {
  const invokes = [...text.matchAll(INVOKE)]
  return invokes.map((invoke, i) => {
    const body = text.slice(invoke.index + invoke[0].length, invokes[i + 1]?.index)
    const parameters = [...body.matchAll(PARAMETER)].map(([, name, value = '']) => [name, unquoted(value.trim())])
    return {
      id: `dsml-salvaged-${i + 1}`,
      type: 'function',
      function: { name: invoke[1] ?? '', arguments: JSON.stringify(Object.fromEntries(parameters)) },
    }
  })
}

function unquoted(value: string): string {
  return /^".*"$/s.test(value) ? value.slice(1, -1) : value
}
