// Reads the part of YAML that page headers use: texts, lists of texts and one level of nested keys. It never fails, so
// that a page written by hand always opens: an invalid line becomes a warning.

import { endOfKey, isBlankLine, isListItemLine, parseKeyLine } from './headerLines.ts'

export type NestedValues = Record<string, string | string[]>
export type HeaderValue = string | string[] | NestedValues
export type HeaderData = Record<string, HeaderValue>

/** A "#" inside a word, as in "C#", begins no comment. */
const COMMENT_START = /(?:^|[ \t])#/
const QUOTE_START = /^["']/

/** If a key occurs twice, the last value counts. */
export function parseYamlSubset(lines: readonly string[]): { data: HeaderData; warnings: string[] } {
  // Without a prototype, because "constructor" and "__proto__" are valid keys.
  const data: HeaderData = Object.create(null)
  const warnings: string[] = []
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at] ?? ''
    if (saysNothing(line)) continue
    const keyLine = parseKeyLine(line)
    if (!keyLine || keyLine.isNested) {
      warnings.push(`frontmatter 无法解析的行「${line.trim()}」，已跳过`)
      continue
    }
    const value = withoutComment(keyLine.rawValue)
    if (value !== '') data[keyLine.key] = inlineValue(value)
    else {
      const end = endOfKey(lines, at)
      data[keyLine.key] = blockValue(lines.slice(at + 1, end).filter((inner) => !saysNothing(inner)))
      at = end - 1
    }
  }
  return { data, warnings }
}

/** Returns the value in quotes if it needs them after "key: ". There are no escapes, only two kinds of quotes. */
export function yamlListValue(value: string): string {
  const looksLikeSyntax = QUOTE_START.test(value) || value.startsWith('[') || COMMENT_START.test(value)
  if (value !== '' && value === value.trim() && !looksLikeSyntax) return value
  return value.includes('"') ? `'${value}'` : `"${value}"`
}

function saysNothing(line: string): boolean {
  return isBlankLine(line) || /^[ \t]*#/.test(line)
}

function withoutComment(rawValue: string): string {
  const value = rawValue.trim()
  if (QUOTE_START.test(value)) {
    const closingQuote = value.indexOf(value.charAt(0), 1)
    return closingQuote < 0 ? value : value.slice(0, closingQuote + 1)
  }
  const comment = rawValue.search(COMMENT_START)
  return comment < 0 ? value : rawValue.slice(0, comment).trim()
}

function inlineValue(value: string): string | string[] {
  const isList = value.startsWith('[') && value.endsWith(']')
  return isList ? value.slice(1, -1).split(',').map(unquoted).filter(Boolean) : unquoted(value)
}

function blockValue(lines: readonly string[]): HeaderValue {
  if (lines.length === 0) return ''
  if (lines.every(isListItemLine)) return lines.map(itemOf).filter(Boolean)
  const nested: NestedValues = Object.create(null)
  let openKey: string | null = null
  for (const line of lines) {
    // Keys may be in any script, since code that removes the block must first see everything in it.
    const [, key, rawValue = ''] = (!isListItemLine(line) && /^([^:]+):(.*)$/s.exec(line)) || []
    if (key !== undefined) {
      openKey = key.trim()
      const value = withoutComment(rawValue)
      nested[openKey] = value === '' ? [] : inlineValue(value)
    } else if (openKey !== null && isListItemLine(line) && itemOf(line) !== '') {
      nested[openKey] = [nested[openKey] ?? [], itemOf(line)].flat()
    }
  }
  return nested
}

function itemOf(line: string): string {
  return unquoted(line.trim().slice(1))
}

export function unquoted(text: string): string {
  const value = text.trim()
  const isQuoted = value.length >= 2 && QUOTE_START.test(value) && value.endsWith(value.charAt(0))
  return isQuoted ? value.slice(1, -1).trim() : value
}
