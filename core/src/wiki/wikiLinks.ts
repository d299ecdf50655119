// Parses a wiki link: [[target#^block|alias]]. The target is a page's name or path, a source ("book:") or a feed
// item ("feed:").

import type { EditorNode } from './editorNode.ts'

export interface WikiLinkParts {
  /** May include an ordinary "#" anchor, which is ignored when the page is looked up. */
  target: string
  alias: string | null
  blockId: string | null
}

export function isBlockId(text: string): boolean {
  return /^[a-z0-9]{4,12}$/.test(text)
}

/** Takes the text between the brackets. In a table the bar before the alias is written "\|". */
export function parseWikiLinkInner(inner: string): WikiLinkParts {
  const [path, alias] = splitAtFirst(inner, /\\?\|/)
  const [target, anchor] = splitAtFirst(path, /#\^/)
  return { target, alias, blockId: anchor !== null && isBlockId(anchor) ? anchor : null }
}

/** Takes the whole link, brackets included. */
export function wikiLinkNode(raw: string): EditorNode {
  const { target, alias, blockId } = parseWikiLinkInner(raw.slice(2, -2))
  return { type: 'wikiLink', attrs: { raw, target, alias, bookId: null, blockId } }
}

/** Returns null if the target is not a feed item but an ordinary page name. */
export function feedItemIdOfLink(target: string): string | null {
  return /^feed:\s*([^\s[\]|#?]+)$/.exec(target.trim())?.[1] ?? null
}

/** Returns text unchanged if it is not encoded: "100%" is a valid title. */
export function percentDecoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

function splitAtFirst(text: string, separator: RegExp): [before: string, after: string | null] {
  const found = separator.exec(text)
  if (!found) return [text.trim(), null]
  return [text.slice(0, found.index).trim(), text.slice(found.index + found[0].length).trim()]
}
