// Reads the part of YAML that page headers use: texts, lists of texts and one level of nested keys. It never fails, so
// that a page written by hand always opens: an invalid line becomes a warning.

import { endOfKey, isBlankLine, isListItemLine, parseKeyLine } from './headerLines.ts'

export type NestedValues = Record<string, string | string[]>
export type HeaderValue = string | string[] | NestedValues
export type HeaderData = Record<string, HeaderValue>

/** A "#" inside a word, as in "C#", begins no comment. */
const COMMENT_START = /(?:^|[ \t])#/
const QUOTE_START = /^["']/
/** The quote ends the value where nothing or a comment follows, or else at its next one. */
const QUOTED_VALUE = /^(["']).*?\1(?=\s*$|\s+#)|^(["']).*?\2/s
/** An item that is a link or stands in quotes as a whole: the "'" in "Bob's" is no quote. */
const WHOLE_ITEM = /(?<=[[,]\s*)(?:(["'])(?:(?!\1).)*\1|\[\[[^[\]]+\]\])(?=\s*[,\]])/g
/**
 * The bracket that ends a list, with nothing or a comment after it. Any other "#" belongs to a name, or the names
 * behind it would be lost.
 */
const LIST_END = /\](?=[ \t]+#|$)/
/** Links without quotes, which look like a list in a list. */
const BARE_LINKS = /^\[\[[^[\]]+\]\](?:\s*,\s*\[\[[^[\]]+\]\])*$/

/** Reads the lines of a header. If a key occurs twice, the last value counts. */
export function parseYamlSubset(lines: readonly string[]): { data: HeaderData; warnings: string[] } {
  // The object has no prototype, because "constructor" and "__proto__" are valid keys.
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

/**
 * Returns the value in quotes if it needs them after "key: ", or in an inline list. There are no escapes, only two kinds
 * of quotes.
 */
export function yamlListValue(value: string, isInList = false): string {
  const endsItem = isInList && /[,\]]/.test(value)
  const looksLikeSyntax = endsItem || QUOTE_START.test(value) || value.startsWith('[') || COMMENT_START.test(value)
  if (value !== '' && value === value.trim() && !looksLikeSyntax) return value
  return value.includes('"') ? `'${value}'` : `"${value}"`
}

function saysNothing(line: string): boolean {
  return isBlankLine(line) || /^[ \t]*#/.test(line)
}

function withoutComment(rawValue: string): string {
  const value = rawValue.trim()
  if (QUOTE_START.test(value)) return QUOTED_VALUE.exec(value)?.[0] ?? value
  const listEnd = value.startsWith('[') ? withMaskedItems(value).search(LIST_END) : -1
  if (listEnd >= 0) return value.slice(0, listEnd + 1)
  const comment = rawValue.search(COMMENT_START)
  return comment < 0 ? value : rawValue.slice(0, comment).trim()
}

function inlineValue(value: string): string | string[] {
  if (!value.startsWith('[') || !value.endsWith(']')) return unquoted(value)
  return listItems(BARE_LINKS.test(value) ? `[${value}]` : value)
    .map(unquoted)
    .filter(Boolean)
}

/** Splits an inline list, brackets included, at its commas. Blanks and quotes stay. */
export function listItems(list: string): string[] {
  let start = 1
  return withMaskedItems(list)
    .slice(1, -1)
    .split(',')
    .map(({ length }) => {
      const item = list.slice(start, start + length)
      start += length + 1
      return item
    })
}

/** Replaces the items by as many quotes, since a comma or a bracket inside an item has no meaning for the list. */
function withMaskedItems(list: string): string {
  return list.replace(WHOLE_ITEM, (item) => '"'.repeat(item.length))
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
