// Finds what a page's body links to outside its code: wiki links, markdown links to pages, the sources of excerpts.

import { parseDirectiveAttrs } from '@quillmere/core/wiki/directiveAttrs.ts'
import { parseWikiLinkInner } from '@quillmere/core/wiki/wikiLinks.ts'
import { WIKI_LINK_INNER } from '@quillmere/core/wikiMarkup.ts'
import { listedLinkName } from '../links.ts'

/** Group 1: the inside of a wiki link. Group 2: a markdown link's address in angle brackets; group 3: a bare one. */
const LINK = new RegExp(
  String.raw`\[\[(${WIKI_LINK_INNER})\]\]|\[[^\][]*\]\((?:<([^<>\n]+)>|([^)\s]{1,2000}))(?:[ \t]+"[^"]*")?\)`,
  'g',
)
const EXCERPT_OPENING = /^[ \t]*:{3,}excerpt[ \t]*(\{[^}\n]*\})/gm
const FENCE = /^[ \t]*(`{3,}|~{3,})/
const INLINE_CODE = /(?<!`)`+[^`\n]+`+/g
/** An anchor of this page, a path from the root, or an address with a scheme. */
const NO_PAGE_ADDRESS = /^(?:[#/]|[a-z][a-z\d+.-]*:)/i

/** Each name once, in order of first appearance; those of sources and feed items too. */
export function extractLinkNames(body: string): string[] {
  return linkNamesOf(extractLinkTargets(body))
}

export function linkNamesOf(targets: readonly string[]): string[] {
  return [...new Set(targets.map(listedLinkName))].filter(Boolean)
}

/** As `extractLinkNames`, but as written: only the alias and a block id are taken off. */
export function extractLinkTargets(body: string): string[] {
  const prose = withoutCode(body)
  const links = Array.from(prose.matchAll(LINK), ([, inner, bracketed, bare]) =>
    inner === undefined ? pageOfAddress(bracketed ?? bare ?? '') : parseWikiLinkInner(inner).target,
  )
  const excerpts = Array.from(prose.matchAll(EXCERPT_OPENING), ([, attrs = '']) => sourceOfExcerpt(attrs))
  return [...new Set([...links, ...excerpts])].filter(Boolean)
}

function withoutCode(body: string): string {
  if (!/`|~~~/.test(body)) return body
  let openFence: string | undefined
  const lines = body.split('\n').map((line) => {
    const fence = FENCE.exec(line)?.[1]
    if (openFence === undefined && fence === undefined) return line.replace(INLINE_CODE, '')
    if (openFence === undefined) openFence = fence
    else if (fence?.startsWith(openFence)) openFence = undefined
    return ''
  })
  return lines.join('\n')
}

function pageOfAddress(address: string): string {
  const [path = ''] = address.trim().split('#')
  return /\.md$/i.test(path) && !NO_PAGE_ADDRESS.test(path) ? path : ''
}

function sourceOfExcerpt(attrs: string): string {
  const source = parseDirectiveAttrs(attrs).src?.trim() ?? ''
  if (!source.startsWith('book:')) return source
  const [book = ''] = source.split('?')
  return book === 'book:' ? '' : book
}
