// A feed's category is the name of its folder. The model knows categories and feeds by name only.

import type { UiLanguage } from '../../language.ts'
import { asStringArray, listArg } from '../args.ts'
import { matchByName, norm, unmatchedText } from '../matchByName.ts'
import type { McpFeed, McpFeedFolder } from '../records.ts'
import { joinNames, McpToolError, pick } from '../toolError.ts'

/** The category of the feeds that are in no folder. */
export const UNCATEGORIZED = '未分类'
export const UNCATEGORIZED_EN = 'Uncategorized'

export interface FeedCategory {
  /** As stored; `categoryLabel` is what the model is shown. */
  name: string
  feeds: McpFeed[]
}

export function isUncategorized(name: string): boolean {
  return [UNCATEGORIZED, norm(UNCATEGORIZED_EN)].includes(norm(name))
}

export function categoryLabel(name: string, lang: UiLanguage): string {
  return name === UNCATEGORIZED ? pick(lang, { zh: UNCATEGORIZED, en: UNCATEGORIZED_EN }) : name
}

/** In the folders' order, the uncategorized feeds last. `keepEmpty` keeps the folders that hold no feed. */
export function feedCategories(
  folders: readonly McpFeedFolder[],
  feeds: readonly McpFeed[],
  keepEmpty = false,
): FeedCategory[] {
  // A folder that the user called "Uncategorized" joins the bucket, as that name picks nothing else.
  const named = folders.filter(({ name }) => !isUncategorized(name)).sort((a, b) => a.position - b.position)
  const nameByFolderId = new Map<string | null, string>(named.map(({ id, name }) => [id, name]))
  const feedsByName = Map.groupBy(feeds, ({ folderId }) => nameByFolderId.get(folderId) ?? UNCATEGORIZED)
  return [...new Set(nameByFolderId.values()), UNCATEGORIZED]
    .map((name) => ({ name, feeds: feedsByName.get(name) ?? [] }))
    .filter(({ name, feeds }) => feeds.length > 0 || (keepEmpty && name !== UNCATEGORIZED))
}

/** From a feed's id to the name of its category. */
export function categoryLookup(categories: readonly FeedCategory[]): (feedId: string) => string {
  const names = new Map(categories.flatMap(({ name, feeds }) => feeds.map(({ id }) => [id, name] as const)))
  return (feedId) => names.get(feedId) ?? UNCATEGORIZED
}

/** The names of an argument that takes one and of its twin that takes several, each name once. */
export function namesOf(one: unknown, many: unknown): string[] {
  return listArg([one, ...asStringArray(many)])
}

export function pickCategory(name: string, categories: readonly FeedCategory[], lang: UiLanguage): FeedCategory {
  if (isUncategorized(name)) {
    return categories.find((category) => category.name === UNCATEGORIZED) ?? { name: UNCATEGORIZED, feeds: [] }
  }
  const nameOf = (category: FeedCategory) => category.name
  const match = matchByName('read', name, categories, nameOf)
  if (match.hit) return match.hit

  const labelOf = (category: FeedCategory) => categoryLabel(category.name, lang)
  const why = unmatchedText(lang, pick(lang, { zh: '分类', en: 'category' }), name, match, nameOf, labelOf)
  const labels = joinNames(lang, categories.map(labelOf))
  throw new McpToolError(
    why +
      pick(lang, { zh: `。现有分类：${labels || '还没有'}。`, en: `. Existing categories: ${labels || 'none yet'}.` }),
  )
}

export function pickFeed(name: string, feeds: readonly McpFeed[], lang: UiLanguage): McpFeed {
  const titleOf = (feed: McpFeed) => feed.title
  const match = matchByName('read', name, feeds, titleOf)
  if (match.hit) return match.hit
  throw new McpToolError(unmatchedText(lang, pick(lang, { zh: '来源', en: 'feed' }), name, match, titleOf))
}
