// The tool `manage_topics`: creates, renames and deletes research topics, sets their status, and moves things there.

import { readActionName, type ToolArgs, type ToolResult } from '../args.ts'
import { requireApp } from '../requireApp.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { deleteTopicsAction, renameTopicAction, setTopicStatusAction } from './change.ts'
import { createTopicAction } from './create.ts'
import { moveIntoTopic } from './move.ts'

/**
 * The keys are the action names that a call may pass, and every runner takes the same three
 * arguments. An entry added here is therefore accepted, dispatched and named in both error
 * messages with no other change.
 */
const RUNNERS = {
  create: createTopicAction,
  rename: renameTopicAction,
  set_status: setTopicStatusAction,
  delete: deleteTopicsAction,
  move: moveIntoTopic,
}

/**
 * `Object.keys` is typed as `string[]`, so the cast restores the key names that let
 * `RUNNERS[action]` type-check.
 */
export const TOPIC_ACTIONS = Object.keys(RUNNERS) as Array<keyof typeof RUNNERS>
const AVAILABLE = TOPIC_ACTIONS.join(' / ')

export async function manageTopics(args: ToolArgs, deps: ToolDeps): Promise<ToolResult> {
  const lang = await deps.uiLanguage()
  const action = readActionName(args, TOPIC_ACTIONS, lang, {
    missing: {
      zh: `缺少 action 参数，可用的是：${AVAILABLE}。`,
      en: `Missing action parameter. Available: ${AVAILABLE}.`,
    },
    unknown: (written) => ({
      zh: `action「${written.toLowerCase()}」认不出来，可用的是：${AVAILABLE}。`,
      en: `Unrecognized action "${written.toLowerCase()}". Available: ${AVAILABLE}.`,
    }),
  })
  // `requireApp` is evaluated before the runner starts, so a runner gets its dependencies already
  // narrowed to those of the application.
  return RUNNERS[action](args, requireApp(deps, 'manage_topics', action, lang), lang)
}
