// Finds what a page's body links to outside its code: wiki links, markdown links to pages, the sources of excerpts.

import { parseDirectiveAttrs } from './directiveAttrs.ts'
import { listedLinkName } from './linkedPages.ts'
import { replaceExcerptAttrs, replaceLinks } from './markdownLinks.ts'
import { parseWikiLinkInner } from './wikiLinks.ts'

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
  const targets = new Set<string>()
  function note(target: string): null {
    if (target !== '') targets.add(target)
    return null
  }
  replaceLinks(body, {
    wikiLink: (inner) => note(parseWikiLinkInner(inner).target),
    destination: (href) => note(pageOfAddress(href)),
  })
  replaceExcerptAttrs(body, (attrs) => note(sourceOfExcerpt(attrs)) ?? attrs)
  return [...targets]
}

function pageOfAddress(href: string): string {
  const bracketed = /^<(.*)>$/.exec(href)?.[1]
  // With a blank in a bare address, the page shows text and no link.
  if (bracketed === undefined && /\s/.test(href)) return ''
  const [path = ''] = (bracketed ?? href).trim().split('#')
  return /\.md$/i.test(path) && !NO_PAGE_ADDRESS.test(path) ? path : ''
}

function sourceOfExcerpt(attrs: string): string {
  const source = parseDirectiveAttrs(attrs).src?.trim() ?? ''
  if (!source.startsWith('book:')) return source
  const [book = ''] = source.split('?')
  return book === 'book:' ? '' : book
}
