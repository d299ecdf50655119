// Reads from one page's text what the index needs.

import { bookIdOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { extractLinkTargets, linkNamesOf } from '@quillmere/core/wiki/pageLinks.ts'
import { parseWikiLinkInner } from '@quillmere/core/wiki/wikiLinks.ts'
import { wikiLinkRegExp } from '@quillmere/core/wikiMarkup.ts'
import { findModuleFences, MODULE_FENCE_LANG, parseIndentedModuleFence } from '@quillmere/core/wikiModuleFence.ts'
import { i18n } from '../../i18n/index.ts'
import { stripBlockId } from '../format/blockIds.ts'
import { parseMarkdownPage } from '../format/frontmatter.ts'
import { parseNativeTopicDoc } from '../format/nativeTopicDoc.ts'
import { parseNativePage } from '../format/parsePage.ts'
import { titleOfRel } from '../paths.ts'
import { pageTypeOfRelWithSources, type UnlinkedPageEntry } from '../wikiIndex.ts'

export const SUMMARY_MAX = 80

/**
 * The start of a line that is no prose: an empty paragraph, a heading, a list item, a container, a fence, a rule or a
 * picture.
 */
const NO_PROSE = /^(?:&nbsp;$|(?:#{1,6}|[-*+]|\d+[.)])(?:[ \t]|$)|:::|```|---|!\[)/

/** Returns the page's entry. Throws for a damaged native document, and for a path outside the page folders. */
export function pageEntryFromText(rel: string, text: string, mtimeMs: number | null): UnlinkedPageEntry {
  const type = pageTypeOfRelWithSources(rel)
  if (type === null) throw new Error(`Not the path of a page: ${rel}`)
  const native = parseNativeTopicDoc(text)
  const { meta, body, warnings } = native ? parseNativePage(native) : parseMarkdownPage(text)
  const { legacyRelations, ...fields } = meta
  const linkTargets = extractLinkTargets(body)
  return {
    rel,
    type,
    title: titleOfRel(rel),
    mtimeMs,
    ...fields,
    ...(legacyRelations && { legacyRelations }),
    ...(native?.noResearchNote === true && { noResearchNote: true }),
    referenceBooks: native ? citedPlacesByBook(linkTargets) : new Map(),
    summary: summaryOf(body),
    linkNames: linkNamesOf(linkTargets),
    linkTargets,
    parseWarnings: warnings,
  }
}

/** Returns a text that is equal for two versions of a page with the same title, links, topic and sources. */
export function indexFingerprint({ title, linkTargets, topic, bookId, bookIds }: UnlinkedPageEntry): string {
  return JSON.stringify([title, linkTargets, topic, bookId, bookIds])
}

function citedPlacesByBook(linkTargets: readonly string[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const bookId of linkTargets.map(bookIdOfTarget)) if (bookId) counts.set(bookId, (counts.get(bookId) ?? 0) + 1)
  return counts
}

function summaryOf(body: string): string {
  for (const [written] of withModulePlaceholders(body).matchAll(/[^\n]+/g)) {
    const line = stripBlockId(written.trim()).trim()
    if (NO_PROSE.test(line)) continue
    const words = line.replace(wikiLinkRegExp(), linkLabel).replace(/[*`]/g, '').trim()
    // The pattern removes half an emoji, which the cut may have left.
    if (words !== '') return words.slice(0, SUMMARY_MAX).replace(/[\uD800-\uDBFF]$/, '')
  }
  return ''
}

function linkLabel(_link: string, inner: string): string {
  const { target, alias } = parseWikiLinkInner(inner)
  // A "#" beside a blank or at the end is no anchor, but part of a title like "F# records".
  return alias ?? target.replace(/(?<=\S)#(?=\S).*/, '').trim()
}

function withModulePlaceholders(body: string): string {
  if (!body.includes(MODULE_FENCE_LANG)) return body
  const fences = findModuleFences(body)
  const upToEach = fences.map(({ start, raw }, at) => body.slice(fences[at - 1]?.end, start) + modulePlaceholder(raw))
  return upToEach.join('') + body.slice(fences.at(-1)?.end)
}

function modulePlaceholder(fence: string): string {
  const title = parseIndentedModuleFence(fence)?.attrs.title
  return typeof title === 'string' && title.trim() !== ''
    ? i18n.t('editor:module.placeholderWithTitle', { title: title.trim() })
    : i18n.t('editor:module.placeholder')
}
