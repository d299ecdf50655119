// The type of a tool's description. Each is written once, with every text in both languages, so that the two
// catalogues have the same structure.

import type { BothLanguages } from '../../language.ts'
import type { ToolName } from './toolNames.ts'

/** The part of JSON Schema that our tools use. Fields reach the model in the order in which they are written. */
export interface Schema<Text = string> {
  type: 'string' | 'boolean' | 'number' | 'integer' | 'array' | 'object'
  /** The accepted values. They are the same in both languages, Chinese ones included. */
  enum?: readonly string[]
  items?: Schema<Text>
  minimum?: number
  maximum?: number
  properties?: Readonly<Record<string, Schema<Text>>>
  required?: readonly string[]
  description?: Text
}

/** The hints are those of the Model Context Protocol. */
export interface ToolAnnotations<Text = string> {
  title: Text
  readOnlyHint: boolean
  destructiveHint: boolean
  idempotentHint: boolean
  openWorldHint: boolean
}

export interface ToolTableEntry<Text = string> {
  name: ToolName
  /** Markdown: a first paragraph that also names the tools for similar tasks, then a numbered outline. */
  summary: Text
  /** Markdown: paragraphs that each open with a bold heading. */
  rules: Text
  inputSchema: Schema<Text>
  annotations: ToolAnnotations<Text>
}

/** An argument of a call, with the actions that use it. */
export interface ToolArgument extends Schema<BothLanguages> {
  actions: readonly string[]
}

export interface ToolDefinition extends Omit<ToolTableEntry<BothLanguages>, 'inputSchema'> {
  args: Readonly<Record<string, ToolArgument>>
}

/** The description in one language, as the model and outside clients receive it. */
export interface ToolDef {
  name: ToolName
  description: string
  inputSchema: Schema
  annotations: ToolAnnotations
}

type ArgumentOf = (actions: readonly string[], zh: string, en: string) => ToolArgument

const argumentOf =
  (schema: Schema<BothLanguages>): ArgumentOf =>
  (actions, zh, en) => ({ ...schema, description: { zh, en }, actions })

export const text = argumentOf({ type: 'string' })
export const texts = argumentOf({ type: 'array', items: { type: 'string' } })
export const flag = argumentOf({ type: 'boolean' })
export const number = argumentOf({ type: 'number' })

export function oneOf(values: readonly string[], ...rest: Parameters<ArgumentOf>): ToolArgument {
  return argumentOf({ type: 'string', enum: values })(...rest)
}

export function actionArg(actions: readonly string[], zh: string, en: string): ToolArgument {
  return oneOf(actions, actions, zh, en)
}
