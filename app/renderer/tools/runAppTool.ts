// Runs a tool in the application. The tools' code is the same as in the assistant's process; only their data differs.

import type { ToolDef } from '@quillmere/core/tools/defs/definition.ts'
import { isToolName, type ToolName, unknownToolText } from '@quillmere/core/tools/defs/toolNames.ts'
import type { ToolDeps } from '@quillmere/core/tools/toolDeps.ts'
import { McpToolError } from '@quillmere/core/tools/toolError.ts'
import { appToolDeps } from './deps/appToolDeps.ts'
import { withNewNames } from './newNamesText.ts'

type RunTool = (args: Record<string, unknown>, deps: ToolDeps) => Promise<unknown>

/** Each tool's code is loaded on its first call. */
const TOOL_LOADERS: Record<ToolName, () => Promise<RunTool>> = {
  check_feeds: async () => (await import('@quillmere/core/tools/checkFeeds/checkFeeds.ts')).checkFeeds,
  manage_feeds: async () => (await import('@quillmere/core/tools/manageFeeds/manageFeeds.ts')).manageFeeds,
  browse_topics: async () => (await import('@quillmere/core/tools/browseTopics/browseTopics.ts')).browseTopics,
  manage_topics: async () => (await import('@quillmere/core/tools/manageTopics/manageTopics.ts')).manageTopics,
  edit_page: async () => (await import('@quillmere/core/tools/editPage/editPage.ts')).editPage,
  async get_app_context() {
    const { captureAppContext } = await import('./captureAppContext.ts')
    return () => captureAppContext()
  },
}

export async function runAppTool(
  tool: string,
  args: Record<string, unknown>,
  deps: ToolDeps = appToolDeps,
): Promise<unknown> {
  if (!isToolName(tool)) throw new McpToolError(unknownToolText(tool))
  const run = await TOOL_LOADERS[tool]()
  try {
    return await run(args, deps)
  } catch (error) {
    throw error instanceof McpToolError ? new McpToolError(withNewNames(error.message, args)) : error
  }
}

export async function listAppTools(deps: ToolDeps = appToolDeps): Promise<{ tools: readonly ToolDef[] }> {
  const { toolDefs } = await import('@quillmere/core/tools/defs/catalogue.ts')
  return { tools: toolDefs(await deps.uiLanguage()) }
}
