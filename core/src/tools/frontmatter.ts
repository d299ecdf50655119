// What the tools read from the frontmatter of a file, in the application and in the assistant's process alike.

import { unwrapLinkName } from '../wiki/linkedPages.ts'

const BLOCK = /^---[ \t]*\r?\n([\s\S]*?)\r?\n(?:---|\.\.\.)[ \t]*(?:\r?\n|$)/

/** The block must begin at the first character and hold a line; else the whole text is the body. */
export function readFrontmatter(text: string): { lines: string[]; body: string } {
  const [block = '', inner] = BLOCK.exec(text) ?? []
  return { lines: inner?.split(/\r?\n/) ?? [], body: text.slice(block.length) }
}

export function unquoted(value: string): string {
  return value
    .trim()
    .replace(/^(["'])(.*)\1$/, '$2')
    .trim()
}

/** The topic that a page names in its `topic` line, else those in the `parent` of its older `relations` block. */
export function parentTopicsOf(text: string): string[] {
  const { lines } = readFrontmatter(text)
  const topicLine = lines.find((line) => /^topic[ \t]*:/.test(line))
  return (topicLine ? [afterColon(topicLine)] : legacyParents(lines))
    .map((name) => unwrapLinkName(unquoted(name)))
    .filter(Boolean)
}

function legacyParents(lines: readonly string[]): string[] {
  const relations = linesBelow(lines, /^relations[ \t]*:[ \t]*$/, /^(?!\S)/)
  const parentKey = /^[ \t]+parent[ \t]*:/
  const value = afterColon(relations.find((line) => parentKey.test(line)) ?? '')
  if (/^\[(?!\[)/.test(value)) return value.replace(/^\[|\]$/g, '').split(',')
  if (value) return [value]
  return linesBelow(relations, parentKey, /^[ \t]+-[ \t]*\S/).map((line) => line.trimStart().slice(1))
}

/** The lines after the first that matches `opening`, for as long as they match `member`. */
function linesBelow(lines: readonly string[], opening: RegExp, member: RegExp): string[] {
  const start = lines.findIndex((line) => opening.test(line))
  const below = start < 0 ? [] : lines.slice(start + 1)
  const end = below.findIndex((line) => !member.test(line))
  return end < 0 ? below : below.slice(0, end)
}

function afterColon(line: string): string {
  return line.slice(line.indexOf(':') + 1).trim()
}
