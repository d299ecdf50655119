// For tests: a window that records its events and answers tool calls as the test wants.

import type { Events, ToolCall } from '@quillmere/core/bridge/events.ts'
import { Channels, type Page } from '@quillmere/shell/channels.ts'
import type { Shell } from '@quillmere/shell/shell.ts'
import { runCommand } from '../commands/registry.ts'
import { registerIpc } from '../ipc.ts'

/** Returns the interface's answer to a tool call. Without an answer the call stays open. */
export type AnswerCall = (call: ToolCall) => { ok: unknown; result?: unknown; error?: string } | null

export interface TestWindow {
  /** Returns the payloads of one event, oldest first. */
  received<K extends keyof Events>(name: K): Array<Events[K]>
  close(): void
}

export function openTestWindow(answer: AnswerCall = () => null): TestWindow {
  const events: Array<[name: string, payload: unknown]> = []
  const channels = new Channels()
  const page: Page = {
    alive: true,
    send(_channel, name, payload) {
      events.push([name as string, payload])
      const reply = name === 'mcp-tool-call' && answer(payload as ToolCall)
      if (reply) void runCommand('mcp_tool_result', { id: (payload as ToolCall).id, ...reply } as never)
    },
  }
  channels.addPage(page)
  registerIpc({ channels } as Shell)
  return {
    received: <K extends keyof Events>(name: K) =>
      events.filter(([event]) => event === name).map(([, payload]) => payload as Events[K]),
    close: () => channels.removePage(page),
  }
}
