// Describes a wiki page so that the user can tell it from others with the same name: its owner and its links.

import type { UiLanguage } from '../language.ts'
import { bookIdOfTarget } from '../wiki/bookLinks.ts'
import { groupByTitle, linkNameOf, resolveWikiLink, type TitleIndex } from '../wiki/linkedPages.ts'
import { extractLinkTargets } from '../wiki/pageLinks.ts'
import { ownedByTopic } from '../wiki/pageTypes.ts'
import { feedItemIdOfLink } from '../wiki/wikiLinks.ts'
import { norm } from './matchByName.ts'
import type { PickFacts } from './pickNamed.ts'
import type { McpBook, WikiPageInfo, WikiPageType } from './records.ts'
import { joinNames, pick } from './toolError.ts'

/** The index for each snapshot of the pages, cached since a call needs it several times. */
const titleIndexes = new WeakMap<readonly WikiPageInfo[], TitleIndex<WikiPageInfo>>()

/** If the page cannot be read, its description has no body. */
export async function wikiPageFacts(
  page: WikiPageInfo,
  { books, pages = [] }: { books: readonly McpBook[]; pages?: readonly WikiPageInfo[] | undefined },
  readBody: ((page: WikiPageInfo) => Promise<string>) | undefined,
  lang: UiLanguage = 'zh',
): Promise<PickFacts> {
  const body = await readBody?.(page).catch(() => undefined)
  const seen = new Set(['', norm(page.title)])
  const related = linksIn(body ?? '', pages, page.type)
    .map((link) => link.page?.title ?? linkNameOf(link.target))
    .filter((name) => !seen.has(norm(name)) && seen.add(norm(name)))
  return { owner: ownerOf(page, books, lang), related, updatedAt: page.updatedAt, body }
}

function ownerOf(
  page: WikiPageInfo,
  books: ReadonlyArray<{ id: string; title: string }>,
  lang: UiLanguage,
): string | undefined {
  if (ownedByTopic(page)) return topicOwnerText(page.topicNames ?? [], lang)
  if (page.type === 'question') return undefined
  const bookIds = new Set([page.bookId, ...(page.bookIds ?? [])])
  const titles = [...bookIds].flatMap((bookId) => books.find(({ id }) => id === bookId)?.title ?? [])
  return bookOwnerText(titles, lang)
}

export function topicOwnerText(topics: readonly string[], lang: UiLanguage = 'zh'): string {
  if (topics.length === 0) return pick(lang, { zh: '不属于任何主题', en: 'not in any topic' })
  return pick(lang, { zh: `属于 ${joinNames(lang, topics)} 主题`, en: `in topic ${joinNames(lang, topics)}` })
}

export function bookOwnerText(titles: readonly string[], lang: UiLanguage = 'zh'): string {
  if (titles.length === 0) return pick(lang, { zh: '没挂原文', en: 'not attached to any source' })
  return pick(lang, {
    zh: `挂在${titles.map((title) => `《${title}》`).join('')}上`,
    en: `attached to ${titles.map((title) => `"${title}"`).join(', ')}`,
  })
}

export interface PageLink {
  /** The target as written, without alias and block id. */
  target: string
  /** The page to which the link leads; null if the application shows the link as dead. */
  page: WikiPageInfo | null
}

/** Returns the links to pages in a body, each target once. Leaves out links to sources and feed items. */
export function linksIn(body: string, pages: readonly WikiPageInfo[], fromType?: WikiPageType): PageLink[] {
  const titles = titleIndexes.get(pages) ?? groupByTitle(new Map(pages.map((page) => [page.rel, page])))
  titleIndexes.set(pages, titles)
  return extractLinkTargets(body)
    .filter((target) => !bookIdOfTarget(target) && !feedItemIdOfLink(target))
    .map((target) => ({ target, page: resolveWikiLink(titles, target, fromType) }))
}
