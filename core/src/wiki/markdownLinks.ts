// Finds the links in a markdown text. The index and the renaming of pages both use this, since a rename opens only the
// pages in which the index has found a link.

import { WIKI_LINK_INNER } from '../wikiMarkup.ts'
import { openFenceAfter } from './codeFences.ts'
import { DIRECTIVE_ATTRS } from './directiveAttrs.ts'

const EXCERPT_OPENING = new RegExp(`^([ \\t]*:{3,}excerpt[ \\t]*)(${DIRECTIVE_ATTRS})`)
const CODE_SPAN = '(?<!`)`+[^`]+`+'
/** A wiki link. After a backslash the brackets are plain text, unless that backslash is itself escaped. */
const WIKI_LINK = String.raw`(?<!(?<!\\)(?:\\\\)*\\)\[\[(${WIKI_LINK_INNER})\]\]`
const CODE_SPANS = new RegExp(CODE_SPAN, 'g')
/** An address without angle brackets may contain pairs of parentheses, and blanks that are not followed by a title. */
const DESTINATION = String.raw`<[^<>]*>|(?:[^()\s]|\([^()]*\)|(?<=[^\s(])[ \t]+(?=[^\s"')])){1,2000}`
/** A markdown link from the end of its text on, since that text may contain a picture or begin on the line before. */
const MARKDOWN_LINK = String.raw`((?<!\\)\]\(\s*)(${DESTINATION})((?:\s+(?:"[^"]*"|'[^']*'))?\s*\))`
/** The match that begins first counts, so a link inside code is ignored. */
const LINK = new RegExp(`${CODE_SPAN}|${WIKI_LINK}|${MARKDOWN_LINK}`, 'g')

/** The functions that replace links. If one returns null, the link stays unchanged. */
export interface LinkVisitor {
  /** Gets the text between the brackets and returns the whole link. */
  wikiLink?(inner: string): string | null
  /** Gets the address of a link or a picture, including angle brackets. */
  destination(href: string): string | null
}

export function replaceLinks(markdown: string, visitor: LinkVisitor): string {
  function replace(whole: string, inner?: string, before?: string, href?: string, after?: string): string {
    if (inner !== undefined) return visitor.wikiLink?.(inner) ?? whole
    return href === undefined ? whole : `${before}${visitor.destination(href) ?? href}${after}`
  }
  return mapLinesOutsideCode(markdown, (line) => (line.includes(']') ? line.replace(LINK, replace) : line))
}

/** `replace` gets and returns the attributes of an excerpt block, with their braces. */
export function replaceExcerptAttrs(markdown: string, replace: (attrs: string) => string): string {
  if (!markdown.includes(':::excerpt')) return markdown
  return mapLinesOutsideCode(markdown, (line) =>
    line.replace(EXCERPT_OPENING, (_, name: string, attrs: string) => name + replace(attrs)),
  )
}

/** Replaces the lines of fenced code by empty ones, and removes code spans. */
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
