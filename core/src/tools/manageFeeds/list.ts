// The action `list`: the recommended feeds and those that the user added, in one list with groups.

import type { UiLanguage } from '../../language.ts'
import { asString, boolArg, isGiven, isoTime, isRsshubRoute, type ToolArgs, type ToolResult } from '../args.ts'
import { listTier } from '../lists.ts'
import { norm } from '../matchByName.ts'
import type { DirectoryFeed, McpFeed, McpFeedFolder } from '../records.ts'
import { joinNotes } from '../resultRows.ts'
import { parseTerms } from '../searchTerms.ts'
import type { AppToolDeps } from '../toolDeps.ts'
import { pick, toolError } from '../toolError.ts'
import {
  feedsIn,
  folderLabel,
  folderOf,
  isSelfAddedFeed,
  loadSubscriptions,
  pickFeedFolder,
  type Subscriptions,
} from './subscriptions.ts'

/**
 * The most rows that a list cut down to titles shows; the note gives the number of those left out.
 */
const COMPACT_CAP = 100
/**
 * Only the limit for full decides anything here: 30 feeds are listed with all their facts, and
 * from 31 on the form depends on the filters.
 */
const LIST_TIERS = { full: 30, compact: COMPACT_CAP }
const SUMMARY_NAMES_PER_GROUP = 5

interface Listed {
  /** The group of the directory, which is not one of the user's categories. */
  group: string
  /**
   * Matched against the query but not returned. It may keep its capitals, since ranked lowers them
   * when it compares.
   */
  searchText: string
  /** The followed feed; undefined if the user does not follow it. */
  feed: McpFeed | undefined
  /**
   * Here category is the user's own category, unlike group above. The full list returns the row
   * whole; the shorter forms pick from it.
   */
  row: { title: string; followed?: true; category?: string; [fact: string]: unknown }
}

/**
 * Merges the directory with the subscriptions, filters by followed and category, ranks by the
 * query, and then chooses a form by the number left: whole rows, titles only, or an overview of
 * the groups.
 */
export async function listDirectoryFeeds(args: ToolArgs, deps: AppToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const [directory, subscriptions] = await Promise.all([deps.listFeedDirectory(), loadSubscriptions(deps)])
  const { folders } = subscriptions
  const query = asString(args.query).trim()
  // Three states: undefined sets no filter, true keeps the followed feeds and false keeps the
  // others. A plain boolean would turn a missing argument into false and hide what the user
  // follows.
  const followed = isGiven(args.followed) ? boolArg(args.followed) : undefined
  const category = asString(args.category).trim()
  if (category && followed === false) {
    throw toolError(lang, {
      zh: 'followed=false 只看没关注的源，而用户的分类里只有已关注的，两个不能一起传。找某方面的新源，把关键词放进 query。',
      en: "followed=false lists feeds that the user does not follow, and the user's categories hold only followed ones, so the two exclude each other. To find new feeds on a subject, put its keywords in query.",
    })
  }
  // Here undefined means no filter, while null stands for the feeds without a category. The filter
  // below compares folders by identity, so this one must come from the same loaded subscriptions.
  const folder = category ? pickFeedFolder(category, subscriptions, lang, 'read') : undefined

  const wanted = everyFeed(directory, subscriptions, lang)
    .filter(({ feed }) => followed === undefined || followed === (feed !== undefined))
    .filter(({ feed }) => folder === undefined || (feed !== undefined && folderOf(feed, folders) === folder))
  // The query is lowered here because ranked lowers only the text it searches; a term with a
  // capital would match nothing.
  const listed = ranked(wanted, parseTerms(query.toLowerCase()))

  // Goes into each of the three forms. The count is that of the filtered list, but category_counts
  // covers all subscriptions, so the numbers per category do not change with the query.
  const overview = {
    filter: { query: query || undefined, followed, category: category ? folderLabel(folder ?? null, lang) : undefined },
    count: listed.length,
    your_categories: folders.map(({ name }) => name),
    category_counts: [...folders, null].map((counted) => ({
      name: folderLabel(counted, lang),
      feeds: feedsIn(counted, subscriptions).length,
    })),
  }
  if (listTier(listed.length, LIST_TIERS) === 'full') {
    return { ...overview, groups: inGroups(listed, ({ row }) => row), note: listNote(listed.length, lang) }
  }
  // A query or category has already narrowed the list, so its titles are worth showing even if
  // they must be cut. With 250 feeds left, a query shows 100 titles, while a call without either
  // shows a few names for each group.
  return { ...overview, ...(query || category ? compactList(listed, lang) : summary(listed, followed === true, lang)) }
}

/**
 * A followed feed that is in the directory appears once, in its directory group with its facts
 * added; the remaining followed feeds come last, in a group of their own. Addresses are compared
 * after norm, so that small differences in writing do not separate a feed from its entry.
 */
function everyFeed(directory: readonly DirectoryFeed[], { feeds, folders }: Subscriptions, lang: UiLanguage): Listed[] {
  const feedsByUrl = new Map(feeds.map((feed) => [norm(feed.url), feed]))
  // The English texts are optional, and each falls back to its counterpart.
  const recommended = directory.map(({ category, categoryEn = category, title, desc, descEn = desc, url }) => {
    const feed = feedsByUrl.get(norm(url))
    // For a feed that is not followed, the spread of undefined adds no keys, so its row has no
    // "followed" at all.
    const row = { title, desc: pick(lang, { zh: desc, en: descEn }), ...(feed && feedFacts(feed, folders, lang)) }
    // The text holds both languages, since the user may search in either.
    const searchText = `${category} ${categoryEn} ${title} ${desc} ${descEn} ${url}`
    return { group: pick(lang, { zh: category, en: categoryEn }), searchText, feed, row }
  })
  // The name is also part of the search text, so passing it as query finds this group, as the
  // summary suggests for every group.
  const ownGroup = pick(lang, { zh: '自己加的', en: 'Self-added' })
  const selfAdded = feeds
    .filter((feed) => isSelfAddedFeed(feed, directory))
    .map((feed) => ({
      group: ownGroup,
      searchText: `${ownGroup} ${feed.title} ${feed.url} ${feed.siteUrl ?? ''}`,
      feed,
      row: { title: feed.title, ...feedFacts(feed, folders, lang), self_added: true },
    }))
  return [...recommended, ...selfAdded]
}

/**
 * Empty, zero or ordinary values become undefined and so drop out when the row is turned into
 * JSON: "paused" appears only for a feed that is switched off.
 */
function feedFacts(feed: McpFeed, folders: readonly McpFeedFolder[], lang: UiLanguage) {
  return {
    followed: true as const,
    category: folderLabel(folderOf(feed, folders), lang),
    site: feed.siteUrl || undefined,
    type: isRsshubRoute(feed.url) ? pick(lang, { zh: 'RSSHub 路由', en: 'RSSHub route' }) : 'RSS',
    interval_min: feed.intervalMin || undefined,
    paused: !feed.enabled || undefined,
    last_fetched_at: isoTime(feed.lastFetchedAt),
    last_error: feed.lastError || undefined,
  }
}

/** Returns the feeds that contain any term. Groups and feeds with more of the terms come first. */
function ranked(listed: readonly Listed[], terms: readonly string[]): Listed[] {
  // Without terms every feed scores 1, so none is filtered out and the order stays. For the terms
  // "ice" and "lake", a text with both scores 2, one with "ice" alone scores 1, and one with
  // neither is dropped.
  const scoreOf = ({ searchText }: Listed) =>
    terms.length === 0 ? 1 : terms.filter((term) => searchText.toLowerCase().includes(term)).length
  const matching = listed.map((entry) => ({ ...entry, score: scoreOf(entry) })).filter(({ score }) => score > 0)
  // The entries are sorted before the groups, because a group is ranked by its first entry, which
  // must by then be its best. Sorting is stable, so equal scores keep the order of the directory.
  return [...Map.groupBy(matching, ({ group }) => group).values()]
    .map((entries) => entries.sort((a, b) => b.score - a.score))
    .sort(([a], [b]) => (b?.score ?? 0) - (a?.score ?? 0))
    .flat()
}

function inGroups<Row>(
  listed: readonly Listed[],
  rowOf: (entry: Listed) => Row,
  groupOf = ({ group }: Listed) => group,
) {
  // A Map keeps the order of insertion, so the groups come out in the order of their first entry,
  // and the ranking survives.
  return [...Map.groupBy(listed, groupOf)].map(([category, entries]) => ({ category, feeds: entries.map(rowOf) }))
}

/**
 * Cuts the list before grouping it, so the last group shown may be incomplete, and groups beyond
 * the cut are missing.
 */
function compactList(listed: readonly Listed[], lang: UiLanguage): ToolResult {
  // Zero or negative if the list fits, in which case the note built from it is dropped below.
  const more = listed.length - COMPACT_CAP
  const moreNote = pick(lang, {
    zh: `返回前 ${COMPACT_CAP} 条，还有 ${more} 条，换个更具体的 query，或加 followed / category 缩小范围。`,
    en: `Showing the first ${COMPACT_CAP}, ${more} more; use a more specific query, or add followed / category to narrow it down.`,
  })
  return {
    mode: 'compact',
    groups: inGroups(listed.slice(0, COMPACT_CAP), ({ row: { title, followed, category } }) => ({
      title,
      followed,
      category,
    })),
    note: joinNotes(more > 0 && moreNote, listNote(listed.length, lang)),
  }
}

function summary(listed: readonly Listed[], byOwnCategory: boolean, lang: UiLanguage): ToolResult {
  // By the user's categories only if the call asked for followed feeds, since the others have
  // none.
  const groupOf = ({ group, row }: Listed) => (byOwnCategory && row.category) || group
  // The count is taken before the names are cut: a group of 12 shows 12 with 5 names. The largest
  // groups come first.
  const groups = inGroups(listed, ({ row }) => row.title, groupOf)
    .map(({ category, feeds }) => ({ category, count: feeds.length, feeds: feeds.slice(0, SUMMARY_NAMES_PER_GROUP) }))
    .sort((a, b) => b.count - a.count)
  const count = listed.length
  // The call suggested must fit the grouping. An own category has to go into category, because the
  // search texts are not built from the names of the user's categories.
  const note = byOwnCategory
    ? {
        zh: `一共 ${count} 个源，太多了不逐个列，下面是按用户自己的分类给的概览（每组前 ${SUMMARY_NAMES_PER_GROUP} 个源名）。要看某一组，照抄 {"action":"list","followed":true,"category":"<分类名>"} 并填上分类名。标已看、删除、取消关注、改设置都能直接传 categories，不用先列出来。`,
        en: `${count} feeds in total — too many to list one by one, so here is an overview by the user's own categories (first ${SUMMARY_NAMES_PER_GROUP} feed names per group). To see one group, copy {"action":"list","followed":true,"category":"<category name>"} with the category name. Marking seen, deleting, unfollowing and changing settings all take categories directly — no need to list first.`,
      }
    : {
        zh: `一共 ${count} 个源，太多了不逐个列，下面是按目录分组给的概览（每组前 ${SUMMARY_NAMES_PER_GROUP} 个源名）。要看某一组，照抄 {"action":"list","query":"<分组名>"} 并填上分组名。分组名是目录的分组，不是用户的分类；用户的分类在 your_categories 里。`,
        en: `${count} feeds in total — too many to list one by one, so here is an overview by directory group (first ${SUMMARY_NAMES_PER_GROUP} feed names per group). To see one group, copy {"action":"list","query":"<group name>"} with the group name. Group names are directory groups, not the user's categories; those are in your_categories.`,
      }
  return { mode: 'summary', groups, note: pick(lang, note) }
}

/**
 * An empty list counts as "full", so this advice then comes with an empty groups.
 */
function listNote(count: number, lang: UiLanguage): string {
  if (count === 0) {
    return pick(lang, {
      zh: '没有匹配的源。把几个相关的词放进同一个 query（空格分隔，命中任意一个就算），别一个词一个词地试；或者把网站链接 / RSS 地址直接传给 follow。',
      en: 'No matching feeds. Put several related words in one query (space-separated; any one matching counts) instead of trying one word at a time, or pass a site link / RSS URL straight to follow.',
    })
  }
  return pick(lang, {
    zh: '要关注，就把名字原样放进 follow 的 targets（一次传几个就关注几个）；标了 followed 的已经关注了。分组名是目录的分组，不是用户的分类：要把源放进分类，从 your_categories 里选。想看它们更新了什么，用 check_feeds。',
    en: "To follow, put the names exactly as shown into follow's targets (pass several at once to follow several); those marked followed are already followed. Group names are directory groups, not the user's categories: to file feeds into a category, pick one from your_categories. For what they have published, use check_feeds.",
  })
}
