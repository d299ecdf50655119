// Decides where a tool call runs: in the application whenever that answers, so that its screens follow. While it is
// closed, calls that only read, and the writing of a briefing, run here on the database and the wiki folder.

import { headlessAppContext } from '@quillmere/core/tools/appContext.ts'
import { asString, type ToolArgs } from '@quillmere/core/tools/args.ts'
import { withSchemaNames } from '@quillmere/core/tools/defs/catalogue.ts'
import { isToolName, LOCAL_MCP_TOOLS, pendingToolError, unknownToolText } from '@quillmere/core/tools/defs/toolNames.ts'
import { isDigestKind } from '@quillmere/core/tools/editPage/pageKinds.ts'
import type { ToolDeps } from '@quillmere/core/tools/toolDeps.ts'
import { AppBridgeError, appNotRunning } from './appBridge.ts'

/** The ways by which a tool call runs: in this process, or in the application. */
export interface ToolPorts {
  /** The data for calls that run in this process. */
  deps: ToolDeps
  isAppRunning(): Promise<boolean>
  callApp(tool: string, args: ToolArgs): Promise<unknown>
}

/** Runs a tool call. One that fails in the application is not tried again here. */
export async function execute(tool: string, args: ToolArgs, ports: ToolPorts): Promise<unknown> {
  if (!isToolName(tool)) throw new Error(unknownToolText(tool))
  const canRunHere = LOCAL_MCP_TOOLS.includes(tool) || isDigestCreate(tool, args)
  if (canRunHere && !(await ports.isAppRunning())) return runLocally(tool, withSchemaNames(tool, args), ports.deps)
  return ports.callApp(tool, args)
}

export function isDigestCreate(tool: string, { action, kind }: ToolArgs): boolean {
  return tool === 'edit_page' && asString(action).trim().toLowerCase() === 'create' && isDigestKind(kind)
}

/** The tools are loaded on first use: they are seldom needed here, and every first chat would wait for them. */
export async function runLocally(tool: string, args: ToolArgs, deps: ToolDeps): Promise<unknown> {
  if (tool === 'edit_page' && !isDigestCreate(tool, args)) throw new AppBridgeError(appNotRunning(tool))
  switch (tool) {
    case 'check_feeds':
      return (await import('@quillmere/core/tools/checkFeeds/checkFeeds.ts')).checkFeeds(args, deps)
    case 'browse_topics':
      return (await import('@quillmere/core/tools/browseTopics/browseTopics.ts')).browseTopics(args, deps)
    case 'edit_page':
      return (await import('@quillmere/core/tools/editPage/editPage.ts')).editPage(args, deps)
    case 'get_app_context':
      return headlessAppContext(await deps.uiLanguage())
    default:
      throw pendingToolError(tool)
  }
}
