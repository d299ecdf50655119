// Blocks between lines of colons: ":::note" … ":::". They can be nested, and blocks of unknown kinds stay raw text.

import { DIRECTIVE_ATTRS } from './directiveAttrs.ts'

export const WIKI_CONTAINER_NAMES = ['grid', 'card', 'note', 'excerpt'] as const
export type WikiContainerName = (typeof WIKI_CONTAINER_NAMES)[number]

export const GRID_DEFAULT_COLS = 2
export const GRID_MAX_COLS = 4

const OPENING = /^:{3,}[^\s:]/
const CLOSING = /^:{3,}[ \t]*$/
const KNOWN_OPENING = new RegExp(`^(:{3,})(${WIKI_CONTAINER_NAMES.join('|')})(${DIRECTIVE_ATTRS})?[ \\t]*$`)

export interface ContainerParts {
  fence: string
  name: WikiContainerName
  /** The attributes with their braces, or an empty text. */
  attrsRaw: string
  inner: string
}

export function isWikiContainerName(name: string): name is WikiContainerName {
  return WIKI_CONTAINER_NAMES.some((known) => known === name)
}

/** Returns the ":::" block at the very start of the text, including its closing line. Null if it is never closed. */
export function matchColonBlock(text: string): string | null {
  if (!OPENING.test(text)) return null
  let depth = 0
  for (const { 0: line, index } of text.matchAll(/(?<=^|\n):::.*/g)) {
    if (OPENING.test(line)) depth++
    else if (CLOSING.test(line) && --depth === 0) return text.slice(0, index + line.length)
  }
  return null
}

/**
 * Returns the parts of a block that `matchColonBlock` has found, or null unless the opening line is exactly that of a
 * known container.
 */
export function parseContainer(block: string): ContainerParts | null {
  const lines = block.split(/\r?\n/)
  const [, fence, name, attrsRaw = ''] = KNOWN_OPENING.exec(lines[0] ?? '') ?? []
  if (!fence || !name || !isWikiContainerName(name)) return null
  return { fence, name, attrsRaw, inner: lines.slice(1, -1).join('\n') }
}

export function gridColumnCount(value: string | null | undefined): number {
  const count = Number.parseInt(value ?? '', 10)
  return Number.isNaN(count) ? GRID_DEFAULT_COLS : Math.min(Math.max(count, 1), GRID_MAX_COLS)
}
