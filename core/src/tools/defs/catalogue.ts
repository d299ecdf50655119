// The catalogue of all tools, which the assistant's process and the interface both use.

import { type BothLanguages, normalizeUiLanguage, type UiLanguage } from '../../language.ts'
import { isGiven, type ToolArgs } from '../args.ts'
import { browseTopicsDefinition } from './browseTopics.ts'
import { checkFeedsDefinition } from './checkFeeds.ts'
import type { Schema, ToolDef, ToolDefinition, ToolTableEntry } from './definition.ts'
import { editPageDefinition } from './editPage.ts'
import { getAppContextDefinition } from './getAppContext.ts'
import { manageFeedsDefinition } from './manageFeeds.ts'
import { manageTopicsDefinition } from './manageTopics.ts'
import type { ToolName } from './toolNames.ts'

const DEFINITIONS: readonly ToolDefinition[] = [
  checkFeedsDefinition,
  manageFeedsDefinition,
  browseTopicsDefinition,
  manageTopicsDefinition,
  editPageDefinition,
  getAppContextDefinition,
]

export const TOOLS = tableIn('zh')
export const TOOLS_EN = tableIn('en')

const builtDefs = new Map<UiLanguage, readonly ToolDef[]>()

export function toolDefSources(lang?: string): readonly ToolTableEntry[] {
  return lang === 'en' ? TOOLS_EN : TOOLS
}

/** All callers get the same list and must not change it. */
export function toolDefs(lang?: string): readonly ToolDef[] {
  const language = normalizeUiLanguage(lang)
  const defs =
    builtDefs.get(language) ??
    toolDefSources(language).map(({ name, summary, rules, inputSchema, annotations }) => ({
      name,
      description: `${summary}\n\n${rules}`,
      inputSchema,
      annotations,
    }))
  builtDefs.set(language, defs)
  return defs
}

/** Returns the names of the arguments that the action uses. */
export function argsOf(tool: ToolName, action: string): string[] {
  const args = Object.entries(argumentsOf(tool))
  return args.filter(([, { actions }]) => actions.includes(action)).map(([name]) => name)
}

/**
 * Returns the call's arguments under the names of the tool's schema: some clients write "newName" for "new_name". Where
 * a call has both, the name of the schema counts.
 */
export function withSchemaNames(tool: ToolName, sent: ToolArgs): ToolArgs {
  const args = { ...sent }
  for (const name of Object.keys(argumentsOf(tool))) {
    const inCamelCase = name.replace(/_(.)/g, (_, letter: string) => letter.toUpperCase())
    if (inCamelCase === name || !(inCamelCase in sent)) continue
    delete args[inCamelCase]
    if (!isGiven(sent[name])) args[name] = sent[inCamelCase]
  }
  return args
}

function argumentsOf(tool: ToolName): ToolDefinition['args'] {
  return DEFINITIONS.find(({ name }) => name === tool)?.args ?? {}
}

function tableIn(lang: UiLanguage): readonly ToolTableEntry[] {
  return DEFINITIONS.map(({ name, summary, rules, args, annotations }) => ({
    name,
    summary: summary[lang],
    rules: rules[lang],
    inputSchema: schemaIn(lang, { type: 'object', properties: args, ...(args.action && { required: ['action'] }) }),
    annotations: { ...annotations, title: annotations.title[lang] },
  }))
}

function schemaIn(lang: UiLanguage, schema: Schema<BothLanguages>): Schema {
  return JSON.parse(JSON.stringify(schema), (key, value) => {
    if (key === 'actions') return undefined
    // An argument may also be named "description". Its value is a schema, not a pair of texts.
    return key === 'description' && lang in value ? value[lang] : value
  })
}
