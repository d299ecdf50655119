// Parses a wiki link: [[target#^block|alias]]. The target is a page's name or path, a source ("book:") or a feed
// item ("feed:").

import type { EditorNode } from './editorNode.ts'

export interface WikiLinkParts {
  /** The name or path, possibly with an ordinary "#" anchor, which is ignored when the page is looked up. */
  target: string
  alias: string | null
  blockId: string | null
}

export function isBlockId(text: string): boolean {
  return /^[a-z0-9]{4,12}$/.test(text)
}

/** Parses the text between the brackets. In a table the bar before the alias is written "\|". */
export function parseWikiLinkInner(inner: string): WikiLinkParts {
  const [path, alias] = splitAtFirst(inner, /\\?\|/)
  const [target, anchor] = splitAtFirst(path, /#\^/)
  return { target, alias, blockId: anchor !== null && isBlockId(anchor) ? anchor : null }
}

/** Returns the editor's node for a whole link, brackets included. */
export function wikiLinkNode(raw: string): EditorNode {
  const { target, alias, blockId } = parseWikiLinkInner(raw.slice(2, -2))
  return { type: 'wikiLink', attrs: { raw, target, alias, bookId: null, blockId } }
}

/** Returns the id of the feed item that the link cites, or null if the target is an ordinary page name. */
export function feedItemIdOfLink(target: string): string | null {
  return /^feed:\s*([^\s[\]|#?]+)$/.exec(target.trim())?.[1] ?? null
}

/** Decodes percent codes. A text that is not encoded stays unchanged: "100%" is a valid title. */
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
