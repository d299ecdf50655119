// The interface's end of the tool bridge: every valid call that the main process forwards gets exactly one reply.
// Calls run side by side; those that write take turns (`core/src/tools/inTurn.ts`). The first screen reads this file, so
// the tools and their data are loaded on first use.

import type { ToolCall } from '@quillmere/core/bridge/events.ts'
import { isRecord } from '@quillmere/core/isRecord.ts'
import { messageOf } from '@quillmere/core/messageOf.ts'
import type { ToolDeps } from '@quillmere/core/tools/toolDeps.ts'
import { invoke, isDesktop, listen } from '../platform/index.ts'

type ToolCallReply = { id: number } & ({ ok: true; result: unknown } | { ok: false; error: string })

let isRegistered = false
let loadingTools: Promise<typeof import('./runAppTool.ts')> | undefined

/**
 * Starts answering tool calls. Each waits for `storesLoaded`: until then a tool would find an empty library, and speak
 * the wrong language.
 */
export async function registerToolCallListener(storesLoaded?: Promise<unknown>): Promise<void> {
  if (isRegistered || !isDesktop()) return
  isRegistered = true
  try {
    await listen('mcp-tool-call', async ({ payload }) => {
      await storesLoaded
      await handleToolCall(payload)
    })
  } catch (error) {
    isRegistered = false
    console.warn('[mcp] Failed to register listener:', error)
  }
}

/** Answers one call. Never fails. */
export async function handleToolCall(payload: unknown, deps?: ToolDeps): Promise<void> {
  const call = parseToolCall(payload)
  if (!call) return console.warn('[mcp] Invalid call payload (missing id or tool); ignored:', payload)
  await reportResult(await answer(call, deps)).catch((error) => console.error('[mcp] Failed to send reply:', error))
}

export function parseToolCall(payload: unknown): ToolCall | null {
  if (!isRecord(payload)) return null
  const { id, method, tool, args } = payload
  if (typeof id !== 'number' || !Number.isFinite(id)) return null
  if (method === 'tools/list') return { id, method, tool: '', args: {} }
  const name = typeof tool === 'string' ? tool.trim() : ''
  return name ? { id, method: 'tools/call', tool: name, args: isRecord(args) ? args : {} } : null
}

async function answer({ id, method, tool, args }: ToolCall, deps?: ToolDeps): Promise<ToolCallReply> {
  const isListing = method === 'tools/list'
  try {
    // All calls wait for the same promise, so that they begin in the order in which they came.
    loadingTools ??= import('./runAppTool.ts')
    const { listAppTools, runAppTool } = await loadingTools
    return { id, ok: true, result: await (isListing ? listAppTools(deps) : runAppTool(tool, args, deps)) }
  } catch (error) {
    console.warn(`[mcp] ${isListing ? method : `Tool "${tool}"`} failed:`, error)
    return { id, ok: false, error: messageOf(error) }
  }
}

async function reportResult(reply: ToolCallReply): Promise<void> {
  const outcome = reply.ok ? { result: reply.result ?? null, error: null } : { result: null, error: reply.error }
  await invoke('mcp_tool_result', { id: reply.id, ok: reply.ok, ...outcome })
}
