// The catalogue of all tools, which the assistant's process and the interface both use.

import { type BothLanguages, normalizeUiLanguage, type UiLanguage } from '../../language.ts'
import { browseTopicsDefinition } from './browseTopics.ts'
import { checkFeedsDefinition } from './checkFeeds.ts'
import type { Schema, ToolDef, ToolDefinition, ToolTableEntry } from './definition.ts'
import { editPageDefinition } from './editPage.ts'
import { getAppContextDefinition } from './getAppContext.ts'
import { manageFeedsDefinition } from './manageFeeds.ts'
import { manageTopicsDefinition } from './manageTopics.ts'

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

function tableIn(lang: UiLanguage): readonly ToolTableEntry[] {
  return DEFINITIONS.map(({ name, summary, rules, inputSchema, annotations }) => ({
    name,
    summary: summary[lang],
    rules: rules[lang],
    inputSchema: schemaIn(lang, inputSchema),
    annotations: { ...annotations, title: annotations.title[lang] },
  }))
}

function schemaIn(lang: UiLanguage, schema: Schema<BothLanguages>): Schema {
  return JSON.parse(JSON.stringify(schema), (key, value) =>
    // An argument may also be named "description". Its value is a schema, not a pair of texts.
    key === 'description' && lang in value ? value[lang] : value,
  )
}
