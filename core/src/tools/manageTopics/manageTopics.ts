// The tool `manage_topics`: creates, renames and deletes research topics, sets their status, and files things in them.

import { asString, type ToolArgs, type ToolResult } from '../args.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { toolError } from '../toolError.ts'
import { deleteTopicsAction, renameTopicAction, setTopicStatusAction } from './change.ts'
import { createTopicAction } from './create.ts'
import { moveIntoTopic } from './move.ts'

const TOPIC_ACTIONS = new Map([
  ['create', createTopicAction],
  ['rename', renameTopicAction],
  ['set_status', setTopicStatusAction],
  ['delete', deleteTopicsAction],
  ['move', moveIntoTopic],
])

export async function manageTopics(args: ToolArgs, deps: ToolDeps): Promise<ToolResult> {
  const lang = await deps.uiLanguage()
  const action = asString(args.action).trim().toLowerCase()
  const run = TOPIC_ACTIONS.get(action)
  if (run) return run(args, deps, lang)

  const available = [...TOPIC_ACTIONS.keys()].join(' / ')
  if (!action) {
    throw toolError(lang, {
      zh: `缺少 action 参数，可用的是：${available}。`,
      en: `Missing action parameter. Available: ${available}.`,
    })
  }
  throw toolError(lang, {
    zh: `action「${action}」认不出来，可用的是：${available}。`,
    en: `Unrecognized action "${action}". Available: ${available}.`,
  })
}
