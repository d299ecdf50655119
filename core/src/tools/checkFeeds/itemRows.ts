// Describes feed items in an answer: each in a row, or as counts with a few titles.

import type { UiLanguage } from '../../language.ts'
import { isoTime } from '../args.ts'
import type { McpFeedItem } from '../records.ts'
import { feedItemShortId } from '../shortIds.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick } from '../toolError.ts'
import { categoryLabel } from './categories.ts'
import { publishedDate, STATUS_LABEL } from './feedItems.ts'
import { LATEST_PER_FEED, LATEST_TOTAL } from './limits.ts'

export interface FeedItemView {
  item: string
  title: string | undefined
  feed: string
  category: string
  arrived_at: string | undefined
  summary: string | undefined
  status: string
  link: string | undefined
  old: string | undefined
}

/** The data that the rows of an answer need besides the items' own fields. */
export interface RowContext {
  lang: UiLanguage
  withLinks: boolean
  feedTitle(feedId: string): string
  categoryName(feedId: string): string
  isOld(item: McpFeedItem): boolean
}

export async function itemViews(
  items: readonly McpFeedItem[],
  ctx: RowContext,
  deps: ToolDeps,
): Promise<FeedItemView[]> {
  const topicOf = await topicLookup(items, deps)
  return items.map((item) => ({
    item: feedItemShortId(item.id),
    title: item.title || undefined,
    feed: ctx.feedTitle(item.feedId),
    category: categoryLabel(ctx.categoryName(item.feedId), ctx.lang),
    arrived_at: isoTime(item.fetchedAt),
    summary: item.summary || undefined,
    status: [pick(ctx.lang, STATUS_LABEL[item.status]), topicOf(item)].filter(Boolean).join(' · '),
    link: (ctx.withLinks && item.link) || undefined,
    old: ctx.isOld(item) ? oldText(item, ctx.lang) : undefined,
  }))
}

export function compactView({ item, title, feed, arrived_at, status, old }: FeedItemView) {
  return { item, title, feed, arrived_at, status, old }
}

function oldText(item: McpFeedItem, lang: UiLanguage): string {
  return pick(lang, {
    zh: `发布于 ${publishedDate(item)}，新关注源时补拉进来的老文章，速递不收`,
    en: `published ${publishedDate(item)}; an old article pulled in when the feed was newly followed, briefings skip it`,
  })
}

/** Returns a function that finds the topic of a saved item. Reads the library only if there are saved items. */
async function topicLookup(
  items: readonly McpFeedItem[],
  deps: ToolDeps,
): Promise<(item: McpFeedItem) => string | undefined> {
  const bookIdOf = ({ status, savedBookId }: McpFeedItem) => (status === 'saved' ? savedBookId : null)
  if (!items.some(bookIdOf)) return () => undefined
  // Without the wiki folder, items are listed without their topics.
  const readingPages = deps.listWikiPages?.().catch(() => [])
  const [books, topics, pages = []] = await Promise.all([deps.listBooks(), deps.listTopics(), readingPages])
  const nameByTopic = new Map(topics.map(({ id, name }) => [id, name]))
  const topicByBook = new Map(books.map(({ id, topicId }) => [id, nameByTopic.get(topicId ?? '')]))
  // The topics of the pages replace those of the older table, which does not change when the user moves a source.
  for (const { title, materialBookIds = [] } of pages) for (const id of materialBookIds) topicByBook.set(id, title)
  return (item) => topicByBook.get(bookIdOf(item) ?? '')
}

export function groupByFeed(items: readonly McpFeedItem[]): Map<string, McpFeedItem[]> {
  return Map.groupBy(items, ({ feedId }) => feedId)
}

/** Returns a function that picks the newest titles of a feed, until the limit for the whole answer is reached. */
export function latestAllocator(): (
  items: readonly McpFeedItem[],
) => Array<{ item: string; title: string }> | undefined {
  let budget = LATEST_TOTAL
  return (items) => {
    const latest = items.slice(0, Math.min(LATEST_PER_FEED, budget))
    budget -= latest.length
    return latest.length > 0 ? latest.map(({ id, title }) => ({ item: feedItemShortId(id), title })) : undefined
  }
}

/** Counts the items by category and by feed, those with the most items first. */
export function spreadOf(items: readonly McpFeedItem[], { lang, feedTitle, categoryName }: RowContext) {
  const takeLatest = latestAllocator()
  const byCategory = Map.groupBy(items, ({ feedId }) => categoryName(feedId))
  return largestFirst(byCategory, (name) => name).map(([name, inCategory]) => ({
    category: categoryLabel(name, lang),
    count: inCategory.length,
    feeds: largestFirst(groupByFeed(inCategory), feedTitle).map(([feedId, inFeed]) => ({
      feed: feedTitle(feedId),
      count: inFeed.length,
      latest: takeLatest(inFeed),
    })),
  }))
}

function largestFirst(groups: Map<string, McpFeedItem[]>, nameOf: (key: string) => string) {
  return [...groups].sort(([keyA, a], [keyB, b]) => b.length - a.length || nameOf(keyA).localeCompare(nameOf(keyB)))
}
