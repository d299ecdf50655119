// What tells one wiki page from another of the same name: what it belongs to and what it links to.

import type { UiLanguage } from '../language.ts'
import { bookIdOfTarget } from '../wiki/bookLinks.ts'
import { groupByTitle, linkNameOf, resolveWikiLink, type TitleIndex } from '../wiki/linkedPages.ts'
import { extractLinkTargets } from '../wiki/pageLinks.ts'
import { feedItemIdOfLink } from '../wiki/wikiLinks.ts'
import { norm } from './matchByName.ts'
import type { PickFacts } from './pickNamed.ts'
import type { McpBook, WikiPageInfo, WikiPageType } from './records.ts'
import { joinNames, pick } from './toolError.ts'

/** One for each snapshot of the pages: a call asks several times. */
const titleIndexes = new WeakMap<readonly WikiPageInfo[], TitleIndex<WikiPageInfo>>()

/** A page that cannot be read is described without its body. */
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

export function ownedByTopic({ type }: Pick<WikiPageInfo, 'type'>): boolean {
  return type === 'output' || type === 'concept' || type === 'entity'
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
  /** As written, without label and block id. */
  target: string
  /** Null for a link that the application shows as dead. */
  page: WikiPageInfo | null
}

/** The links of a body to pages, each target once. Those to sources and feed items are left out. */
export function linksIn(body: string, pages: readonly WikiPageInfo[], fromType?: WikiPageType): PageLink[] {
  const titles = titleIndexes.get(pages) ?? groupByTitle(new Map(pages.map((page) => [page.rel, page])))
  titleIndexes.set(pages, titles)
  return extractLinkTargets(body)
    .filter((target) => !bookIdOfTarget(target) && !feedItemIdOfLink(target))
    .map((target) => ({ target, page: resolveWikiLink(titles, target, fromType) }))
}
