// An interactive module as it stands in a page's markdown: a fenced code block whose info string is
// the tag and one line of JSON, and whose body is the module's source. Whether that JSON holds valid
// attributes is decided in wikiModuleSpec.ts.
import { isRecord } from './isRecord.ts'
import type { ModuleAttrs } from './wikiModuleSpec.ts'

export const MODULE_FENCE_LANG = 'quillmere-module'

export interface LocatedModuleFence {
  /** The offset of the opening line, its indentation included. */
  start: number
  /** The offset just after the closing line, before its line break. */
  end: number
  raw: string
}

/** The members of a fence, unchecked: they may be unknown or hold invalid values. */
export interface ParsedModuleFence {
  attrs: Record<string, unknown>
}

const OPEN_RE = /^(`{3,})quillmere-module(?:[ \t]([^`]*))?$/
const INDENTED_OPEN_RE = /^( *)(`{3,})quillmere-module(?:[ \t][^`]*)?$/
const CODE_OPEN_RE = /^ *(`{3,}(?=[^`]*$)|~{3,})/
const CODE_CLOSE_RE = /^ *(`+|~+)[ \t]*$/
const COUNT_OPEN_RE = /^[ \t>]*(`{3,})quillmere-module(?:[ \t]|$)/
const PREFIXED_CODE_OPEN_RE = /^[ \t>]*(`{3,}(?=[^`]*$)|~{3,})/
const PREFIXED_CODE_CLOSE_RE = /^[ \t>]*(`+|~+)[ \t]*$/

/** Returns the attribute that holds the source of a module of this format. */
export const sourceKey = (format: unknown): 'code' | 'html' => (format === 'react' ? 'code' : 'html')

/** Writes a module as a fence. Never fails: invalid attributes are written as they are. */
export function serializeModuleFence(attrs: Partial<ModuleAttrs>): string {
  const key = sourceKey(attrs.format)
  const otherKey = key === 'code' ? 'html' : 'code'
  const source = textOrEmpty(attrs[key])
  const metadata = JSON.stringify({
    version: attrs.version,
    title: attrs.title,
    format: attrs.format,
    layout: attrs.layout,
    width: attrs.width,
    state: hasMembers(attrs.state) ? attrs.state : undefined,
    texts: hasMembers(attrs.texts) ? attrs.texts : undefined,
    [otherKey]: textOrEmpty(attrs[otherKey]) || undefined,
  })
  const fence = '`'.repeat(Math.max(3, longestBacktickRun(source) + 1))
  // The line that opens a fence may hold no other backtick; the JSON escape reads back as one.
  const opening = `${fence}${MODULE_FENCE_LANG} ${metadata.replaceAll('`', '\\u0060')}`
  return (source === '' ? [opening, fence] : [opening, source, fence]).join('\n')
}

/** Reads a text that is exactly one unindented fence, with at most one line break after it. */
export function parseModuleFence(block: string): ParsedModuleFence | null {
  // In a fence with plain line feeds, a carriage return belongs to the source.
  const lineEnd = /^[^\n]*\r\n/.test(block) ? /\r?\n/ : '\n'
  const [opening = '', ...body] = block.replace(/\r?\n$/, '').split(lineEnd)
  const closing = body.pop()
  const [, fence, info = ''] = OPEN_RE.exec(opening) ?? []
  if (fence === undefined || closing === undefined || !isCloseFence(closing, fence.length)) return null
  if (body.some((line) => isCloseFence(line, fence.length))) return null
  const metadata = parseJsonObject(info)
  if (!metadata) return null
  const key = sourceKey(metadata.format)
  return Object.hasOwn(metadata, key) ? null : { attrs: { ...metadata, [key]: body.join('\n') } }
}

export function parseIndentedModuleFence(raw: string): ParsedModuleFence | null {
  const indent = leadingSpaces(raw)
  return parseModuleFence(indent === 0 ? raw : raw.split('\n').map(withoutIndent(indent)).join('\n'))
}

/** Returns the code that the module runs. It is empty for a malformed fence. */
export function sourceInFence(raw: string): string {
  const attrs = parseIndentedModuleFence(raw)?.attrs
  return attrs ? textOrEmpty(attrs[sourceKey(attrs.format)]) : ''
}

/** Returns the fence at the very start of `src`, which may be indented by spaces. */
export function matchIndentedModuleFence(src: string): string | null {
  const lines = linesOf(src)
  const [, indent, fence] = INDENTED_OPEN_RE.exec(lines.next().value?.text ?? '') ?? []
  if (indent === undefined || fence === undefined) return null
  const unindent = withoutIndent(indent.length)
  for (const { text, start } of lines)
    if (isCloseFence(unindent(text), fence.length)) return src.slice(0, start + text.length)
  return null
}

/** Returns the unindented fence at the very start of `src`. */
export const matchModuleFence = (src: string): string | null =>
  src.startsWith('```') ? matchIndentedModuleFence(src) : null

/** Returns the complete module fences of a page, except those inside code blocks and block quotes. */
export function findModuleFences(markdown: string): LocatedModuleFence[] {
  const fences: LocatedModuleFence[] = []
  let openRun: string | undefined
  let resumeAt = 0
  for (const { text, start } of linesOf(markdown)) {
    if (start < resumeAt) continue
    if (openRun !== undefined) {
      if (closesCodeBlock(CODE_CLOSE_RE, text, openRun)) openRun = undefined
      continue
    }
    const raw = INDENTED_OPEN_RE.test(text) ? matchIndentedModuleFence(markdown.slice(start)) : null
    if (raw === null) {
      openRun = CODE_OPEN_RE.exec(text)?.[1]
    } else {
      resumeAt = start + raw.length
      fences.push({ start, end: resumeAt, raw })
    }
  }
  return fences
}

/**
 * Counts the lines that open a module's fence, also one that is never closed or stands in a block quote. So the counts
 * before and after an edit show whether a module can no longer be found.
 */
export function countModuleFenceOpens(markdown: string): number {
  let count = 0
  let openRun: string | undefined
  for (const line of markdown.split(/\r?\n/)) {
    if (openRun !== undefined) {
      if (closesCodeBlock(PREFIXED_CODE_CLOSE_RE, line, openRun)) openRun = undefined
      continue
    }
    const moduleRun = COUNT_OPEN_RE.exec(line)?.[1]
    if (moduleRun !== undefined) count += 1
    openRun = moduleRun ?? PREFIXED_CODE_OPEN_RE.exec(line)?.[1]
  }
  return count
}

export function longestBacktickRun(text: string): number {
  let longest = 0
  for (const [run] of text.matchAll(/`+/g)) longest = Math.max(longest, run.length)
  return longest
}

const isCloseFence = (line: string, length: number): boolean => (/^(`+)[ \t]*$/.exec(line)?.[1]?.length ?? 0) >= length

/**
 * Returns true if the line closes the block. A run that starts with the opening run has the same character and is at
 * least as long.
 */
const closesCodeBlock = (closing: RegExp, line: string, openRun: string): boolean =>
  closing.exec(line)?.[1]?.startsWith(openRun) ?? false

export const leadingSpaces = (line: string): number => line.search(/[^ ]|$/)

const withoutIndent = (indent: number) => (line: string) => line.slice(Math.min(indent, leadingSpaces(line)))

const textOrEmpty = (value: unknown): string => (typeof value === 'string' ? value : '')

const hasMembers = (value: unknown): boolean => isRecord(value) && Object.keys(value).length > 0

function parseJsonObject(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : null
  } catch {
    return null // Not JSON, so not a module.
  }
}

/** Yields the lines without their line ends, one by one, so that a match at the start does not split a long page. */
function* linesOf(text: string): Generator<{ text: string; start: number }, undefined> {
  for (let start = 0; start <= text.length; ) {
    const lineBreak = text.indexOf('\n', start)
    const end = lineBreak < 0 ? text.length : lineBreak
    yield { text: text.slice(start, text[lineBreak - 1] === '\r' ? end - 1 : end), start }
    start = end + 1
  }
}
