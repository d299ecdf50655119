// Lists the items that a filter finds. The more there are, the shorter is the answer: full rows, compact rows, or only
// counts. With an offset, the model gets full rows page by page.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import type { ToolResult } from '../args.ts'
import { isBackfill } from '../briefing/digestWindow.ts'
import { listTier } from '../lists.ts'
import type { McpFeedItem } from '../records.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick } from '../toolError.ts'
import { categoryLookup, feedCategories } from './categories.ts'
import { feedTitleLookup } from './feedItems.ts'
import { compactView, itemViews, type RowContext, spreadOf } from './itemRows.ts'
import { LATEST_TOTAL, LIST_CAP, LIST_COMPACT, LIST_FULL } from './limits.ts'
import { type ListInput, resolveListFilter } from './listFilter.ts'
import { pullDueFeeds } from './pullDueFeeds.ts'

/**
 * The pieces of the note are joined without a separator, so each English text that another may
 * follow ends with a space. `LIST_NOTE` comes last and needs none.
 */
const CAPPED = {
  zh: `命中至少 ${LIST_CAP} 条（只取了最新的 ${LIST_CAP} 条，count 不是精确总数）。`,
  en: `At least ${LIST_CAP} items matched (only the newest ${LIST_CAP} were fetched, so count is not exact). `,
}
const SUMMARY_ADVICE = {
  zh: '先把分布告诉用户，按用户关心的分类展开。',
  en: 'Tell the user the spread first, then expand the categories they care about. ',
}
const COMPACT_ADVICE = {
  zh: `精简清单不带摘要和链接；要带摘要逐页看，传 offset（从 0 开始，每页 ${LIST_FULL} 条）。`,
  en: `The compact list carries no summaries or links; to page through with summaries, pass offset (from 0, ${LIST_FULL} per page). `,
}
const LIST_NOTE = {
  zh: '列清单不改状态。要读某一篇的全文，把它的 item 短 ID 传回 check_feeds（action=read）；要把它收进主题，把短 ID 交给 manage_topics 的 move；要标已看或删除，直接把范围交给 manage_feeds 的 mark，不用先列清单。',
  en: 'Listing does not change status. To read one in full, pass its item short ID back to check_feeds (action=read); to save it into a topic, give the short ID to manage_topics move; to mark seen or delete, pass the scope straight to manage_feeds mark — no need to list first.',
}

/** The main fields of an answer, and a note on what the model should do next. */
interface Shape {
  /**
   * Spread into the answer after `filter` and `count`, so a field with one of those names would
   * replace it.
   */
  fields: ToolResult
  advice?: BothLanguages
}

/**
 * Narrows in a fixed order: the query is resolved against the current feeds and folders, old
 * articles are dropped from what it finds, and only the remaining number decides the shape of the
 * answer.
 */
export async function listItems(input: ListInput, deps: ToolDeps, lang: UiLanguage): Promise<ToolResult> {
  // Awaited before the reads below, so that they see whatever the pull has stored.
  const dataNote = await pullDueFeeds(deps, lang)
  const [feeds, folders] = await Promise.all([deps.listFeeds(), deps.listFeedFolders()])
  // Empty folders are kept so that naming one gives an empty list instead of an error about an
  // unknown category.
  const categories = feedCategories(folders, feeds, true)
  const { itemQuery, range, statusLabel, failingFeeds, echo } = resolveListFilter(input, feeds, categories, lang)
  const ctx: RowContext = {
    lang,
    withLinks: input.withLinks,
    feedTitle: feedTitleLookup(feeds, lang),
    categoryName: categoryLookup(categories),
    // Without a period there is no window to compare with, so no item is old and nothing is
    // skipped.
    isOld: (item) => range !== null && isBackfill(item, { start: range.since, end: range.until }),
  }

  // The cap applies before old articles are removed. If 2000 are found and 150 of them are old,
  // `count` is 1850 and `count_capped` is still true.
  const found = await deps.listFeedItems({ ...itemQuery, limit: LIST_CAP })
  const isCapped = found.length >= LIST_CAP
  const items = input.includeOld ? found : found.filter((item) => !ctx.isOld(item))
  // These are functions so that only the chosen shape is built; the full and compact ones may read
  // the library for topics.
  const shapes = {
    full: () => fullShape(items, input.offset, ctx, deps),
    compact: () => compactShape(items, ctx, deps),
    summary: () => summaryShape(items, input, statusLabel, ctx),
  }
  // Any offset, even 0, forces full rows: 500 items give a summary without an offset, but the
  // first 30 rows with `offset=0`.
  const tier = input.offset === null ? listTier(items.length, { full: LIST_FULL, compact: LIST_COMPACT }) : 'full'
  const { fields, advice } = await shapes[tier]()
  // A search without results gets only the advice on searching again. An empty list without a
  // query keeps the usual note, and absent pieces turn into empty texts below.
  const note = input.query && items.length === 0 ? [noMatchText(input.query)] : [isCapped && CAPPED, advice, LIST_NOTE]

  return {
    filter: echo,
    count: items.length,
    count_capped: isCapped || undefined,
    ...fields,
    old_skipped: oldSkippedText(found.length - items.length, lang),
    failing_feeds:
      failingFeeds.length > 0
        ? failingFeeds.map(({ title, lastError }) => ({ feed: title, reason: lastError }))
        : undefined,
    data_note: dataNote,
    note: note.map((piece) => (piece ? pick(lang, piece) : '')).join(''),
  }
}

async function fullShape(
  items: readonly McpFeedItem[],
  offset: number | null,
  ctx: RowContext,
  deps: ToolDeps,
): Promise<Shape> {
  // With 75 items, offset 30 gives the rows 30 to 59 and `next_offset` 60; offset 60 gives the
  // last 15 and no `next_offset`. An offset past the end gives an empty page. Each call queries
  // again, so offsets count within the list as it is at that time.
  const next = (offset ?? 0) + LIST_FULL
  const page = { offset: offset ?? undefined, items: await itemViews(items.slice(offset ?? 0, next), ctx, deps) }
  if (next >= items.length) return { fields: page }
  return {
    fields: { ...page, next_offset: next },
    advice: {
      zh: `还没列完，把 next_offset=${next} 填进 offset 接着看。`,
      en: `Not done yet; pass next_offset=${next} as offset to continue. `,
    },
  }
}

/**
 * Category counts stand beside the rows because `compactView` drops each row's category, along
 * with its summary and link.
 */
async function compactShape(items: readonly McpFeedItem[], ctx: RowContext, deps: ToolDeps): Promise<Shape> {
  const fields = {
    mode: 'compact',
    by_category: spreadOf(items, ctx).map(({ category, count }) => ({ category, count })),
    items: (await itemViews(items, ctx, deps)).map(compactView),
  }
  return { fields, advice: COMPACT_ADVICE }
}

function summaryShape(items: readonly McpFeedItem[], input: ListInput, statusLabel: string, ctx: RowContext): Shape {
  const groups = spreadOf(items, ctx)
  // If all items are in one category, expanding by category would return the same list, so the
  // advice goes one level down to feeds.
  const [unit, unitZh] = groups.length === 1 ? ['feed', '源'] : ['category', '分类']
  // `JSON.stringify` omits undefined fields, so the call repeats only what the model gave. A
  // search for "ai" with all matches in one category gives
  // `{"action":"list","query":"ai","feed":"<feed name>"}` in English. An omitted status stays
  // omitted, since the same period and query lead to the same default.
  const call = JSON.stringify({
    action: 'list',
    status: input.status ? statusLabel : undefined,
    period: input.period || undefined,
    query: input.query || undefined,
    [unit]: pick(ctx.lang, { zh: `<${unitZh}名>`, en: `<${unit} name>` }),
  })
  const expand = pick(ctx.lang, {
    zh: `条目太多不平铺，这里是按分类 → 源的分布，每个源附最新几条标题（全部最多 ${LATEST_TOTAL} 条）。要看某个${unitZh}的清单照抄 ${call}，换上${unitZh}名；要逐条过完就按${unitZh}展开，再用 offset 翻页（每页 ${LIST_FULL} 条，带摘要）。`,
    en: `Too many items to list flat; here is the spread by category → feed, each feed with its newest few titles (at most ${LATEST_TOTAL} in all). To list one ${unit}, copy ${call} with the ${unit} name filled in; to go through every item, expand by ${unit} and page with offset (${LIST_FULL} per page, with summaries).`,
  })
  return { fields: { mode: 'summary', groups, expand }, advice: SUMMARY_ADVICE }
}

/**
 * The count is the difference between the found and the listed items, so it is 0 whenever
 * `include_old` is set.
 */
function oldSkippedText(count: number, lang: UiLanguage): string | undefined {
  if (count === 0) return undefined
  return pick(lang, {
    zh: `另有 ${count} 条是新关注源补拉的旧文章，没列也没算进条数（速递不收）；确实要看传 include_old: true`,
    en: `${count} more are old articles pulled in by newly followed feeds; not listed or counted (briefings skip them). Pass include_old: true if you really need them`,
  })
}

/**
 * Returns both languages, like the constant pieces of the note, so that `listItems` can pick the
 * language for all of them in one place.
 */
function noMatchText(query: string): BothLanguages {
  return {
    zh: `订阅里没找到「${query}」（按词匹配：每个词都要出现在标题或摘要里）。换个说法（同义词、更短的词）再搜一次，或者去掉 category / feed / period 限定放宽范围；已经收进主题的文章用 browse_topics 的 search 找。不要直接回用户「没有」。`,
    en: `Nothing in feeds matched "${query}" (every word must appear in the title or summary). Search again with different wording (synonyms, shorter words), or drop the category / feed / period filter; for articles already saved into a topic, use browse_topics search. Do not just tell the user there is nothing.`,
  }
}
