// Where a markdown text holds links. The index reads them and a rename rewrites them by this one walk, since a rename
// opens only the pages in which the index saw a link.

import { WIKI_LINK_INNER } from '../wikiMarkup.ts'
import { openFenceAfter } from './codeFences.ts'

const EXCERPT_OPENING = /^([ \t]*:{3,}excerpt[ \t]*)(\{[^}]*\})/
const CODE_SPAN = '(?<!`)`+[^`]+`+'
/** A backslash makes the bracket after it text, unless it is itself behind one. */
const WIKI_LINK = String.raw`(?<!(?<!\\)(?:\\\\)*\\)\[\[(${WIKI_LINK_INNER})\]\]`
const CODE_SPANS = new RegExp(CODE_SPAN, 'g')
/** A bare one may hold pairs of parentheses, and blanks that no title follows. */
const DESTINATION = String.raw`<[^<>]*>|(?:[^()\s]|\([^()]*\)|(?<=[^\s(])[ \t]+(?=[^\s"')])){1,2000}`
/** From the end of the link's text on: that text may hold a picture, or begin on the line before. */
const MARKDOWN_LINK = String.raw`((?<!\\)\]\(\s*)(${DESTINATION})((?:\s+(?:"[^"]*"|'[^']*'))?\s*\))`
/** Whichever begins first wins, so a link inside code is no link. */
const LINK = new RegExp(`${CODE_SPAN}|${WIKI_LINK}|${MARKDOWN_LINK}`, 'g')

/** An answer of null leaves the link as it is. */
export interface LinkVisitor {
  /** Takes what stands between the brackets, and answers the whole link. */
  wikiLink?(inner: string): string | null
  /** Of a link or a picture, with its angle brackets if it has any. */
  destination(href: string): string | null
}

export function replaceLinks(markdown: string, visitor: LinkVisitor): string {
  function replace(whole: string, inner?: string, before?: string, href?: string, after?: string): string {
    if (inner !== undefined) return visitor.wikiLink?.(inner) ?? whole
    return href === undefined ? whole : `${before}${visitor.destination(href) ?? href}${after}`
  }
  return mapLinesOutsideCode(markdown, (line) => (line.includes(']') ? line.replace(LINK, replace) : line))
}

/** `replace` takes and answers the attributes of an excerpt block, with their braces. */
export function replaceExcerptAttrs(markdown: string, replace: (attrs: string) => string): string {
  if (!markdown.includes(':::excerpt')) return markdown
  return mapLinesOutsideCode(markdown, (line) =>
    line.replace(EXCERPT_OPENING, (_, name: string, attrs: string) => name + replace(attrs)),
  )
}

/** Blanks fenced code and removes code spans. The number of lines stays. */
export function withoutCode(markdown: string): string {
  return mapLines(
    markdown,
    (line) => line.replace(CODE_SPANS, ''),
    () => '',
  )
}

export function mapLinesOutsideCode(markdown: string, change: (line: string) => string): string {
  return mapLines(markdown, change, (line) => line)
}

function mapLines(markdown: string, change: (line: string) => string, changeCode: (line: string) => string): string {
  let fence: string | undefined
  return markdown.replace(/[^\r\n]+/g, (line) => {
    const wasInCode = fence !== undefined
    fence = openFenceAfter(fence, line)
    return wasInCode || fence !== undefined ? changeCode(line) : change(line)
  })
}
