// The model writes a call's arguments itself, so each may be missing or of any type. These functions convert them into
// what a tool needs, and tell the model which are missing or had no effect.

import type { BothLanguages, UiLanguage } from '../language.ts'
import { joinNames, type McpToolError, pick, toolError } from './toolError.ts'

export type ToolArgs = Readonly<Record<string, unknown>>

/** Field names are in snake_case. Fields with the value `undefined` are not sent to the model. */
export type ToolResult = Record<string, unknown>

export interface ToolAction<Name extends string = string> {
  action: Name
  /** What the action does and which arguments it takes, in a few words. */
  usage: BothLanguages
}

/** Our own assistant adds `generator` to every call of `edit_page`. */
const ARGS_OF_EVERY_ACTION = ['action', 'format', 'generator']

export function asString(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

/**
 * Returns the trimmed texts of a list, without empty ones. A single value counts as a list of one. A value of another
 * type becomes a text, too: if it were left out, a call for one article of a category would mean the whole category.
 */
export function asStringArray(value: unknown): string[] {
  return [value]
    .flat(Number.POSITIVE_INFINITY)
    .map((element) => (typeof element === 'string' ? element.trim() : element ? JSON.stringify(element) : ''))
    .filter(Boolean)
}

/** Joins an argument for several texts and its twin for one. Texts that differ only in case count as the same. */
export function listArg(many: unknown, one?: unknown): string[] {
  const byKey = Map.groupBy(asStringArray([many, one]), (text) => text.toLowerCase())
  return [...byKey.values()].flatMap((spellings) => spellings.slice(0, 1))
}

export const isHttpUrl = (text: string): boolean => /^https?:\/\//i.test(text)

export const isRsshubRoute = (text: string): boolean => /^rsshub:\/\//i.test(text)

/** Reads a count from 1 to `max`. */
export function countArg(value: unknown, fallback: number, max: number): number {
  return wholeNumberWithin(value, 1, max) ?? fallback
}

/** Reads an offset or a length from 0 to `max`. */
export function spanArg(value: unknown, fallback: number, max: number): number {
  return wholeNumberWithin(value, 0, max) ?? fallback
}

function wholeNumberWithin(value: unknown, min: number, max: number): number | null {
  const number = typeof value === 'number' ? value : Number(asString(value).trim() || Number.NaN)
  return Number.isFinite(number) ? Math.min(max, Math.max(min, Math.floor(number))) : null
}

export function boolArg(value: unknown): boolean {
  return value === true || value === 1 || ['true', '1', 'yes'].includes(asString(value).trim().toLowerCase())
}

export function formatArg(args: ToolArgs): 'detailed' | 'concise' {
  return asString(args.format).trim().toLowerCase() === 'detailed' ? 'detailed' : 'concise'
}

/** Returns undefined for 0 and for an impossible date, since a feed may contain any number. */
export function isoTime(ms: number | null | undefined): string | undefined {
  return (typeof ms === 'number' && ms !== 0 && new Date(ms).toJSON()) || undefined
}

export function readActionArg<Name extends string>(
  tool: string,
  args: ToolArgs,
  actions: readonly ToolAction<Name>[],
  lang: UiLanguage = 'zh',
): Name {
  const names = actions.map(({ action }) => action)
  const table = actionTable(actions, lang)
  return readActionName(args, names, lang, {
    missing: {
      zh: `${tool} 缺少 action 参数（必传），可选：${table}。`,
      en: `${tool} is missing the action parameter (required); options: ${table}.`,
    },
    unknown: (written) => ({
      zh: `${tool} 的 action「${written}」认不出来。action 必传，可选：${table}。`,
      en: `Unrecognized ${tool} action "${written}". action is required; options: ${table}.`,
    }),
  })
}

/** Does what `readActionArg` does, for a tool with its own texts for a missing and an unknown action. */
export function readActionName<Name extends string>(
  args: ToolArgs,
  names: readonly Name[],
  lang: UiLanguage,
  refusals: { missing: BothLanguages; unknown(written: string): BothLanguages },
): Name {
  const written = asString(args.action).trim()
  const known = names.find((name) => name === written.toLowerCase())
  if (known !== undefined) return known
  throw toolError(lang, written ? refusals.unknown(written) : refusals.missing)
}

export function actionTable(actions: readonly ToolAction[], lang: UiLanguage = 'zh'): string {
  return pick(lang, {
    zh: actions.map(({ action, usage }) => `${action}（${usage.zh}）`).join('；'),
    en: actions.map(({ action, usage }) => `${action} (${usage.en})`).join('; '),
  })
}

/** `example` is a call's arguments as one line of JSON. */
export function missingArgError(action: string, name: string, example = '', lang: UiLanguage = 'zh'): McpToolError {
  return toolError(lang, {
    zh: `action=${action} 要传 ${name}${example && `，例如 ${example}`}。`,
    en: `action=${action} needs ${name}${example && `, for example ${example}`}.`,
  })
}

export function requiredArg(args: ToolArgs, name: string, lang: UiLanguage = 'zh'): string {
  const text = asString(args[name]).trim()
  if (!text) throw toolError(lang, { zh: `缺少 ${name} 参数`, en: `Missing the ${name} argument` })
  return text
}

/**
 * Returns whether the model gave the argument. False, 0 and an empty list count as given; null and an empty text do
 * not.
 */
export function isGiven(value: unknown): boolean {
  return value !== undefined && value !== null && value !== ''
}

export function unusedArgs(args: ToolArgs, used: readonly string[]): string[] {
  return Object.keys(args).filter(
    (name) => isGiven(args[name]) && !ARGS_OF_EVERY_ACTION.includes(name) && !used.includes(name),
  )
}

/** Does what `unusedArgs` does, but leaves out empty values, since some models fill in every parameter of a tool. */
export function unusedArgsWithValue(args: ToolArgs, used: readonly string[]): string[] {
  return unusedArgs(args, used).filter((name) => asStringArray(args[name]).length > 0)
}

export function ignoredArgsText(action: string, names: readonly string[], lang: UiLanguage = 'zh'): string | undefined {
  if (names.length === 0) return undefined
  return pick(lang, {
    zh: `action=${action} 用不上这些参数，这次忽略了：${joinNames(lang, names)}。`,
    en: `action=${action} does not use these parameters; ignored this time: ${joinNames(lang, names)}.`,
  })
}

/** Adds the text of `ignoredArgsText` to a result. Errors are passed on unchanged. */
export async function withIgnored<Result>(
  pending: Result | Promise<Result>,
  note: string | undefined,
): Promise<Result> {
  const result = await pending
  return note && typeof result === 'object' && result !== null ? { ...result, ignored: note } : result
}
