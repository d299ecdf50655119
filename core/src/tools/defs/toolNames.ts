// The names of the six tools, in a file without their long descriptions.

import { McpToolError } from '../toolError.ts'

/** The tools in the order in which the model sees them. */
export const MCP_TOOLS = [
  'check_feeds',
  'manage_feeds',
  'browse_topics',
  'manage_topics',
  'edit_page',
  'get_app_context',
] as const

export type ToolName = (typeof MCP_TOOLS)[number]

/** The tools that only read. They run beside other calls, and also while the application is closed. */
export const LOCAL_MCP_TOOLS: readonly string[] = ['check_feeds', 'browse_topics', 'get_app_context']

/** Tools that are listed but not built yet, with the number of the planned batch. */
export const PENDING_TOOLS: ReadonlyMap<string, number> = new Map()

export function isToolName(name: string): name is ToolName {
  return MCP_TOOLS.some((tool) => tool === name)
}

export function unknownToolText(tool: string): string {
  return `未知工具「${tool}」，可用工具：${MCP_TOOLS.join(' / ')}。`
}

export function pendingToolError(tool: string): McpToolError {
  return new McpToolError(
    `工具「${tool}」还在开发中（MCP 工具面 V2 · 批 ${PENDING_TOOLS.get(tool) ?? 0}），本版本暂不可用；请如实告诉用户，不要改用别的工具替代。`,
  )
}
