// Converts the short ids of sources and feed items, which the model knows, into the full ids with which pages cite them.

import type { UiLanguage } from '../../language.ts'
import { bookCitationText, bookPositionOfTarget } from '../../wiki/bookLinks.ts'
import { extractLinkTargets } from '../../wiki/pageLinks.ts'
import { percentDecoded } from '../../wiki/wikiLinks.ts'
import { bookLinkIds } from '../browseTopics/pageText.ts'
import { matchByName, unmatchedText } from '../matchByName.ts'
import type { McpBook } from '../records.ts'
import { bookShortId } from '../shortIds.ts'
import { joinNames, McpToolError, pick, toolError } from '../toolError.ts'
import type { PageCall } from './pageCall.ts'

/** Matches a link, or the attribute of an excerpt block. In a table, a backslash stands before the bar of a label. */
const BOOK_REF = /(\[\[\s*book:|\bsrc=book:)([^\s?|#\]}\\]+)/gi
const FEED_REF = /\[\[\s*feed:\s*([^\s?|#\]\\]+)(?:\s*\\?\|\s*([^[\]\n]*)(?=\]\]))?/gi
const SHORT_ID = /^b_/i

export function resolveBook(ref: string, books: readonly McpBook[], lang: UiLanguage): McpBook {
  if (SHORT_ID.test(ref)) return bookOfShortId(ref, books, lang)
  const titleOf = ({ title }: McpBook) => title
  const match = matchByName('write', ref, books, titleOf)
  if (match.hit) return match.hit
  throw new McpToolError(unmatchedText(lang, pick(lang, { zh: '资料', en: 'source' }), ref, match, titleOf))
}

function bookOfShortId(ref: string, books: readonly McpBook[], lang: UiLanguage): McpBook {
  const prefix = ref.replace(SHORT_ID, '').toLowerCase()
  const found = books.filter(({ id }) => id.toLowerCase().startsWith(prefix))
  const [book] = found
  if (!book) {
    throw toolError(lang, {
      zh: `没有短 ID 为「${ref}」的资料。用 browse_topics 重新列一次，照清单里的 book_id 再传。`,
      en: `No source with short ID "${ref}". List again with browse_topics and pass the book_id from that list.`,
    })
  }
  if (found.length === 1) return book
  const list = joinNames(
    lang,
    found.map(({ id, title }) =>
      pick(lang, { zh: `${bookShortId(id)}（${title}）`, en: `${bookShortId(id)} (${title})` }),
    ),
  )
  throw toolError(lang, {
    zh: `短 ID「${ref}」匹配到多份资料：${list}。照清单里的完整短 ID 再传一次。`,
    en: `Short ID "${ref}" matches several sources: ${list}. Pass the full short ID from the list again.`,
  })
}

/** Returns the text with full ids. Throws for a citation that would lead nowhere, unless `current` has it already. */
export async function expandRefs(text: string, call: PageCall, current = ''): Promise<string> {
  const expanded = expandBookRefs(text, call.world.books, call.lang, current)
  checkPositions(expanded, call, current)
  return expandFeedRefs(expanded, call, current)
}

async function expandFeedRefs(text: string, { app, lang }: PageCall, current: string): Promise<string> {
  const ids = new Map<string, string>()
  for (const [, ref = ''] of text.matchAll(FEED_REF)) {
    const [item, another] = await app.findFeedItemsByIdPrefix(ref.toLowerCase())
    if (item && !another) ids.set(ref, item.id)
    else if (!current.includes(`feed:${ref}`)) {
      throw toolError(lang, {
        zh: `正文里引的「feed:${ref}」不是任何一条订阅条目的短 ID。照 check_feeds 清单里的短 ID 原样抄。`,
        en: `The body cites "feed:${ref}", which is not the short ID of any feed item. Copy the short ID from the check_feeds list.`,
      })
    }
  }
  // Pages show the citation of a feed item as a number, so its label goes before it. Within, it would be a dead link.
  return text.replace(
    FEED_REF,
    (_written, ref: string, label = '') => `${label && `${label.trimEnd()} `}[[feed:${ids.get(ref) ?? ref}`,
  )
}

/** With a position that was made up, a click would open the source where it was last read. */
function checkPositions(text: string, { world, lang }: PageCall, current: string): void {
  const places = (targets: readonly string[]) =>
    targets.filter((target) => bookPositionOfTarget(target) !== null).map(percentDecoded)
  const cited = places(extractLinkTargets(text))
  if (cited.length === 0) return
  const known = new Set(
    places([...extractLinkTargets(current), ...world.pages.flatMap(({ linkTargets = [] }) => linkTargets)]),
  )
  const unknown = cited.find((place) => !known.has(place))
  if (unknown === undefined) return
  throw toolError(lang, {
    zh: `正文里的「${unknown}」带了位置（pos），但没有哪张页面里有这个位置，它不能自己编。去掉 ?pos=…，或者用 browse_topics 读这份原文的摘录页，把那一段末尾的链接整个照抄。`,
    en: `"${unknown}" in the body has a position (pos) that is on no page, and positions cannot be made up. Leave out ?pos=…, or read the excerpt page of this source with browse_topics and copy the whole link at the end of the passage.`,
  })
}

/**
 * Citations in `current` stay valid, even if the source was deleted. Writes "book:" in lower case, the only form
 * that pages recognise.
 */
function expandBookRefs(text: string, books: readonly McpBook[], lang: UiLanguage, current = ''): string {
  const validIds = new Set([...books.map(({ id }) => id), ...[...current.matchAll(BOOK_REF)].map(([, , ref]) => ref)])
  return text.replace(BOOK_REF, (_written, opening: string, ref: string) => {
    if (validIds.has(ref)) return opening.toLowerCase() + ref
    if (SHORT_ID.test(ref)) return opening.toLowerCase() + bookOfShortId(ref, books, lang).id
    throw toolError(lang, {
      zh: `正文里引的原文「book:${ref}」不是任何一份资料的 ID。写成 browse_topics 给的短 ID，例如 \`[[book:b_xxxxxx]]\`。`,
      en: `The body cites "book:${ref}", which is not the ID of any source. Use the short ID browse_topics gives, e.g. \`[[book:b_xxxxxx]]\`.`,
    })
  })
}

/** Adds a line above the body with links to those of the sources that the body does not cite yet. */
export function withBookLinks(body: string, bookIds: readonly string[]): string {
  const missing = new Set(bookIds).difference(new Set(bookLinkIds(body)))
  if (missing.size === 0) return body
  const line = `${[...missing].map((id) => bookCitationText(id)).join(' ')}\n`
  return body.trim() ? `${line}\n${body.trim()}` : line
}
