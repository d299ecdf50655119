// Runs a tool in the application. The tools' code is the same as in the assistant's process; only their data differs.

import { browseTopics } from '@quillmere/core/tools/browseTopics/browseTopics.ts'
import { checkFeeds } from '@quillmere/core/tools/checkFeeds/checkFeeds.ts'
import { toolDefs, withSchemaNames } from '@quillmere/core/tools/defs/catalogue.ts'
import type { ToolDef } from '@quillmere/core/tools/defs/definition.ts'
import { isToolName, type ToolName, unknownToolText } from '@quillmere/core/tools/defs/toolNames.ts'
import { editPage } from '@quillmere/core/tools/editPage/editPage.ts'
import { manageFeeds } from '@quillmere/core/tools/manageFeeds/manageFeeds.ts'
import { manageTopics } from '@quillmere/core/tools/manageTopics/manageTopics.ts'
import type { ToolDeps } from '@quillmere/core/tools/toolDeps.ts'
import { McpToolError } from '@quillmere/core/tools/toolError.ts'
import { captureAppContext } from './captureAppContext.ts'
import { appToolDeps } from './deps/appToolDeps.ts'
import { deletingUntilStop } from './stopDeletions.ts'

/**
 * The Record over ToolName makes the compiler demand a handler for each name, so once isToolName
 * has let a name through, the lookup finds a function.
 */
const TOOLS: Record<ToolName, (args: Record<string, unknown>, deps: ToolDeps) => Promise<unknown>> = {
  check_feeds: checkFeeds,
  manage_feeds: manageFeeds,
  browse_topics: browseTopics,
  manage_topics: manageTopics,
  edit_page: editPage,
  // Takes neither the arguments nor the deps, so deps that a caller passes in have no effect on
  // this tool.
  get_app_context: () => captureAppContext(),
}

/**
 * The default is evaluated at each call, so deletingUntilStop is applied anew for each run without
 * deps. A caller that passes its own deps replaces that wrapper too, and must apply it itself if
 * it is wanted.
 */
export async function runAppTool(
  tool: string,
  args: Record<string, unknown>,
  deps: ToolDeps = deletingUntilStop(appToolDeps),
): Promise<unknown> {
  if (!isToolName(tool)) throw new McpToolError(unknownToolText(tool))
  return TOOLS[tool](withSchemaNames(tool, args), deps)
}

export async function listAppTools(deps: ToolDeps = appToolDeps): Promise<{ tools: readonly ToolDef[] }> {
  return { tools: toolDefs(await deps.uiLanguage()) }
}
