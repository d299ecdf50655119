// Groups feeds by category, which is the name of their folder. The model knows categories and feeds only by name.

import type { UiLanguage } from '../../language.ts'
import { listArg } from '../args.ts'
import { matchByName, type NameUse, norm, unlessOtherIsNamed, unmatchedText } from '../matchByName.ts'
import type { McpFeed, McpFeedFolder } from '../records.ts'
import { joinNames, McpToolError, pick, toolError } from '../toolError.ts'

/** The category of the feeds that are in no folder. */
export const UNCATEGORIZED = '未分类'
export const UNCATEGORIZED_EN = 'Uncategorized'

export interface FeedCategory {
  /** The stored name. The model sees the result of `categoryLabel`. */
  name: string
  feeds: McpFeed[]
}

export function isUncategorized(name: string): boolean {
  return [UNCATEGORIZED, norm(UNCATEGORIZED_EN)].includes(norm(name))
}

export function categoryLabel(name: string, lang: UiLanguage): string {
  return name === UNCATEGORIZED ? pick(lang, { zh: UNCATEGORIZED, en: UNCATEGORIZED_EN }) : name
}

/** Returns the folders in their order, then the uncategorized feeds. `keepEmpty` includes folders without feeds. */
export function feedCategories(
  folders: readonly McpFeedFolder[],
  feeds: readonly McpFeed[],
  keepEmpty = false,
): FeedCategory[] {
  // Feeds in a folder that the user named "Uncategorized" count as uncategorized, since the name cannot mean both.
  const named = folders.filter(({ name }) => !isUncategorized(name)).sort((a, b) => a.position - b.position)
  const nameByFolderId = new Map<string | null, string>(named.map(({ id, name }) => [id, name]))
  const feedsByName = Map.groupBy(feeds, ({ folderId }) => nameByFolderId.get(folderId) ?? UNCATEGORIZED)
  return [...new Set(nameByFolderId.values()), UNCATEGORIZED]
    .map((name) => ({ name, feeds: feedsByName.get(name) ?? [] }))
    .filter(({ name, feeds }) => feeds.length > 0 || (keepEmpty && name !== UNCATEGORIZED))
}

/** Returns a function that finds a category's name by a feed's id. */
export function categoryLookup(categories: readonly FeedCategory[]): (feedId: string) => string {
  const names = new Map(categories.flatMap(({ name, feeds }) => feeds.map(({ id }) => [id, name] as const)))
  return (feedId) => names.get(feedId) ?? UNCATEGORIZED
}

/** Joins the names in an argument for one name and in its twin for several, each name once. */
export function namesOf(one: unknown, many: unknown): string[] {
  return listArg([one, many])
}

export interface FeedSelection {
  /** The categories and feeds that the call names. */
  categories: FeedCategory[]
  named: McpFeed[]
  /** All feeds that the call means, each once. */
  feeds: McpFeed[]
}

/**
 * Returns what the call names. Feeds that are named together with categories mean only these feeds, which must be in
 * the categories. A call that only reads may also add them up: several feeds or categories mean all of them. Throws at
 * the first name that matches nothing.
 */
export function selectFeeds(
  names: { feeds: readonly string[]; categories: readonly string[] },
  allFeeds: readonly McpFeed[],
  allCategories: readonly FeedCategory[],
  lang: UiLanguage,
  use: NameUse,
): FeedSelection {
  const categories = names.categories.map((name) => pickCategory(name, allCategories, lang, use))
  const named = [...new Set(names.feeds.map((name) => pickFeed(name, allFeeds, allCategories, lang, use)))]
  const addsUp = use === 'read' && (named.length > 1 || categories.length > 1)
  if (named.length === 0 || addsUp) {
    return { categories, named, feeds: [...new Set([...categories.flatMap(({ feeds }) => feeds), ...named])] }
  }
  const categoryOf = categoryLookup(allCategories)
  const stray = named.find(({ id }) => !categories.some(({ name }) => name === categoryOf(id)))
  if (categories.length === 0 || !stray) return { categories, named, feeds: named }
  const asked = joinNames(
    lang,
    categories.map(({ name }) => categoryLabel(name, lang)),
  )
  const actual = categoryLabel(categoryOf(stray.id), lang)
  throw toolError(lang, {
    zh: `来源「${stray.title}」不在分类「${asked}」里，它在「${actual}」。只传其中一个，或换成对的分类。`,
    en: `Feed "${stray.title}" is not in category "${asked}"; it is in "${actual}". Pass only one of them, or use the right category.`,
  })
}

export function pickCategory(
  name: string,
  categories: readonly FeedCategory[],
  lang: UiLanguage,
  use: NameUse,
): FeedCategory {
  if (isUncategorized(name)) {
    return categories.find((category) => category.name === UNCATEGORIZED) ?? { name: UNCATEGORIZED, feeds: [] }
  }
  const nameOf = (category: FeedCategory) => category.name
  const feedTitles = categories.flatMap(({ feeds }) => feeds.map(({ title }) => title))
  const found = matchByName(use, name, categories, nameOf)
  const match = use === 'read' ? found : unlessOtherIsNamed(found, name, nameOf, feedTitles)
  if (match.hit) return match.hit

  const labelOf = (category: FeedCategory) => categoryLabel(category.name, lang)
  const why = unmatchedText(lang, pick(lang, { zh: '分类', en: 'category' }), name, match, nameOf, labelOf)
  const labels = joinNames(lang, categories.map(labelOf))
  throw new McpToolError(
    why +
      pick(lang, { zh: `。现有分类：${labels || '还没有'}。`, en: `. Existing categories: ${labels || 'none yet'}.` }),
  )
}

export function pickFeed(
  name: string,
  feeds: readonly McpFeed[],
  categories: readonly FeedCategory[],
  lang: UiLanguage,
  use: NameUse,
): McpFeed {
  const titleOf = (feed: McpFeed) => feed.title
  const found = matchByName(use, name, feeds, titleOf)
  const categoryNames = categories.map((category) => category.name)
  const match = use === 'read' ? found : unlessOtherIsNamed(found, name, titleOf, categoryNames)
  if (match.hit) return match.hit
  const why = unmatchedText(lang, pick(lang, { zh: '来源', en: 'feed' }), name, match, titleOf)
  const isCategory = categoryNames.some((category) => norm(category) === norm(name))
  const hint = {
    zh: '。有一个分类叫这个名字，要指它就传 category。',
    en: '. There is a category of this name; to mean that, pass category.',
  }
  throw new McpToolError(why + (isCategory ? pick(lang, hint) : ''))
}
