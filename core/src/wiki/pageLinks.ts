// Finds the links in a page's body, except in code: wiki links, markdown links to pages, and the sources of excerpts.

import { parseDirectiveAttrs } from './directiveAttrs.ts'
import { listedLinkName } from './linkedPages.ts'
import { replaceExcerptAttrs, replaceLinks } from './markdownLinks.ts'
import { parseWikiLinkInner } from './wikiLinks.ts'

/** An address that leads to no page: an anchor of this page, a path from the root, or an address with a scheme. */
const NO_PAGE_ADDRESS = /^(?:[#/]|[a-z][a-z\d+.-]*:)/i

/** Returns each name once, in order of first appearance, including sources and feed items. */
export function extractLinkNames(body: string): string[] {
  return linkNamesOf(extractLinkTargets(body))
}

export function linkNamesOf(targets: readonly string[]): string[] {
  return [...new Set(targets.map(listedLinkName))].filter(Boolean)
}

/** Does what `extractLinkNames` does, but returns the targets as written, without alias and block id. */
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
  // An address with a blank but without angle brackets is not a link on the page either.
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
