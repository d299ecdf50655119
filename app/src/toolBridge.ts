// Forwards tool calls to the window, where the tools run, and returns the answers to the callers.

import type { ToolCall } from '@quillmere/core/bridge/events.ts'
import { anything } from './arguments.ts'
import { registerCommand } from './commands/registry.ts'
import { emit } from './ipc.ts'
import { isUiEn } from './language.ts'

export interface ToolCallReply {
  ok: boolean
  result: unknown
  error: string | null
}

export class DispatchError extends Error {
  override name = 'DispatchError'
  /** "emit" if no window was open, "timeout" if none answered in time. */
  readonly kind: 'emit' | 'timeout'

  constructor(kind: DispatchError['kind']) {
    super(kind === 'emit' ? 'no window' : 'timeout')
    this.kind = kind
  }
}

const pending = new Map<number, (reply: ToolCallReply) => void>()
let lastId = 0

/** Sends the call to the window and resolves to its answer. Rejects with a `DispatchError` if none comes. */
export function dispatchToFrontend(
  method: ToolCall['method'],
  tool: string,
  args: ToolCall['args'],
  timeoutMs: number,
): Promise<ToolCallReply> {
  return new Promise((resolve, reject) => {
    const id = ++lastId
    const timer = setTimeout(() => fail('timeout'), timeoutMs)
    function fail(kind: DispatchError['kind']): void {
      clearTimeout(timer)
      pending.delete(id)
      reject(new DispatchError(kind))
    }
    pending.set(id, (reply) => {
      clearTimeout(timer)
      resolve(reply)
    })
    if (!emit('mcp-tool-call', { id, method, tool, args })) fail('emit')
  })
}

/** Returns the message for a caller whose call timed out. An import continues in the background. */
export function timeoutMessage(tool: string, timeoutMs: number, en = isUiEn()): string {
  if (tool === 'manage_topics') {
    return en
      ? 'Import is still running in the background; check the topic page later.'
      : '导入仍在后台进行，稍后在主题页查看结果。'
  }
  const seconds = Math.round(timeoutMs / 1000)
  return en
    ? `Tool "${tool}" timed out waiting for Quillmere to reply (over ${seconds} seconds).`
    : `工具「${tool}」等待 Quillmere 应答超时（超过 ${seconds} 秒）。`
}

const errorText = (value: unknown) => (typeof value === 'string' ? value : null)

// Fields of the wrong type are converted, not refused: otherwise the caller would wait for nothing.
registerCommand(
  'mcp_tool_result',
  { id: Number, ok: Boolean, result: anything, error: errorText },
  ({ id, ok, result = null, error = null }) => {
    const answer = pending.get(id)
    if (!answer) {
      console.warn(`[mcp] reply has no receiver (request timed out or already answered): id=${id}`)
      return
    }
    pending.delete(id)
    answer({ ok, result, error })
  },
)
