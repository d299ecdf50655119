// The markdown renderer knows no wiki links. They are turned into ordinary links with addresses of our own before it
// runs, and each address is told apart again when its link is drawn.

import { bookIdOfTarget, bookPositionOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { mapLinesOutsideCode, replaceLinks } from '@quillmere/core/wiki/markdownLinks.ts'
import { feedItemIdOfLink, parseWikiLinkInner, percentDecoded } from '@quillmere/core/wiki/wikiLinks.ts'
import { BLOCK_ID_TAIL } from '@quillmere/core/wikiMarkup.ts'
import { blockIdTexts, isParagraphLine, stripBlockId } from '../../../wiki/format/blockIds.ts'
import { linkNameOf, resolveWikiLink, type TitleIndex } from '../../../wiki/links.ts'
import type { WikiPageType } from '../../../wiki/wikiIndex.ts'

export type WikiHref =
  | { kind: 'feed'; itemId: string }
  | { kind: 'book'; bookId: string; position?: string }
  | { kind: 'page'; rel: string; blockId?: string }
  | { kind: 'dangling'; blockId?: string }
  | { kind: 'external' }

const OWN_ADDRESS = /^(wiki|wiki-dangling):(.*?)(?:#\^(.*))?$/s

export function isWikiAddress(href: string): boolean {
  return OWN_ADDRESS.test(href)
}

/** Turns wiki links into ordinary ones, and takes the block ids off the ends of lines. Code stays as it is. */
export function wikilinksToLinks(body: string, names: TitleIndex, fromType?: WikiPageType): string {
  const listIds = blockIdTexts(body)
  let blockCitations = 0
  let feedCitations = 0

  function toLink(inner: string): string {
    const { target, alias, blockId } = parseWikiLinkInner(inner)
    if (!alias && feedItemIdOfLink(target)) return `[${++feedCitations}](wiki:${encoded(target)})`
    const isBook = bookIdOfTarget(target) !== null
    const rel = isBook ? target : resolveWikiLink(names, target, fromType)?.rel
    const page = rel ? `wiki:${encoded(rel)}` : `wiki-dangling:${encoded(linkNameOf(target))}`
    const address = blockId ? `${page}#^${blockId}` : page
    if (isBook && !alias) return `[](${address})`
    return `[${blockId ? ++blockCitations : (alias || inner.trim()).replace(/[[\]]/g, '\\$&')}](${address})`
  }

  const withoutIds = mapLinesOutsideCode(body.replaceAll('\r\n', '\n'), (line) => {
    const hasId = isParagraphLine(line) || listIds.has(BLOCK_ID_TAIL.exec(line)?.[1] ?? '')
    return hasId ? stripBlockId(line) : line
  })
  return replaceLinks(withoutIds, { wikiLink: toLink, destination: () => null })
}

export function classifyWikiHref(href: string, names: TitleIndex, fromType?: WikiPageType): WikiHref {
  // The renderer encodes the "^" of an anchor.
  const address = href.trim().replace(/#%5E/i, '#^')
  const [, scheme, value = '', blockId] = OWN_ADDRESS.exec(address) ?? []
  const block = blockId ? { blockId } : {}
  if (scheme === 'wiki-dangling') return { kind: 'dangling', ...block }
  if (scheme === 'wiki') {
    const target = percentDecoded(value)
    const [itemId, bookId, position] = [feedItemIdOfLink(target), bookIdOfTarget(target), bookPositionOfTarget(target)]
    if (itemId) return { kind: 'feed', itemId }
    return bookId ? { kind: 'book', bookId, ...(position && { position }) } : { kind: 'page', rel: target, ...block }
  }

  const [path = ''] = address.split('#')
  if (/^(?:\/|[a-z][a-z\d+.-]*:)/i.test(path) || !/\.md$/i.test(path)) return { kind: 'external' }
  const page = resolveWikiLink(names, path, fromType)
  return page ? { kind: 'page', rel: page.rel } : { kind: 'dangling' }
}

/** Parentheses are encoded too: an unpaired one would end the link. */
function encoded(value: string): string {
  return encodeURIComponent(value.toWellFormed()).replaceAll('(', '%28').replaceAll(')', '%29')
}
