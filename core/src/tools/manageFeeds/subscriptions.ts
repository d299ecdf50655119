// Shared by the actions of `manage_feeds`: reads the user's feeds and categories, and finds those that a call names.

import type { UiLanguage } from '../../language.ts'
import { boolArg, listArg, type ToolArgs } from '../args.ts'
import {
  categoryLabel,
  type FeedCategory,
  feedCategories,
  isUncategorized,
  pickCategory,
  selectFeeds,
  UNCATEGORIZED,
} from '../checkFeeds/categories.ts'
import { type ChangingUse, type NameUse, norm } from '../matchByName.ts'
import type { DirectoryFeed, McpFeed, McpFeedFolder } from '../records.ts'
import { RESULT_ROWS_MAX } from '../resultRows.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick } from '../toolError.ts'

export interface Subscriptions {
  feeds: readonly McpFeed[]
  folders: readonly McpFeedFolder[]
  categories: readonly FeedCategory[]
}

export interface FeedScope {
  names: readonly string[]
  categories: readonly string[]
  all: boolean
}

export async function loadSubscriptions(deps: ToolDeps): Promise<Subscriptions> {
  const [feeds, folders] = await Promise.all([deps.listFeeds(), deps.listFeedFolders()])
  // As in `check_feeds`, feeds in a folder that the user named "Uncategorized" count as having no folder.
  const named = folders.filter(({ name }) => !isUncategorized(name))
  return { feeds, folders: named, categories: feedCategories(folders, feeds, true) }
}

export const feedNoun = (lang: UiLanguage): string => pick(lang, { zh: '源', en: 'feed' })

export function isSelfAddedFeed(feed: McpFeed, directory: readonly DirectoryFeed[]): boolean {
  return !directory.some(({ url }) => norm(url) === norm(feed.url))
}

/** Returns the feed's folder. Here and in the functions below, null means no folder. */
export function folderOf(feed: McpFeed | undefined, folders: readonly McpFeedFolder[]): McpFeedFolder | null {
  return folders.find(({ id }) => id === feed?.folderId) ?? null
}

export function folderLabel(folder: McpFeedFolder | null, lang: UiLanguage): string {
  return folder?.name ?? categoryLabel(UNCATEGORIZED, lang)
}

export function feedsIn(folder: McpFeedFolder | null, { feeds, folders }: Subscriptions): McpFeed[] {
  return feeds.filter((feed) => folderOf(feed, folders) === folder)
}

export function folderNamed(name: string, folders: readonly McpFeedFolder[]): McpFeedFolder | undefined {
  return folders.find((folder) => norm(folder.name) === norm(name))
}

/** Returns the folder that the name means, or null for "Uncategorized", which means the feeds without a folder. */
export function pickFeedFolder(
  name: string,
  { categories, folders }: Subscriptions,
  lang: UiLanguage,
  use: NameUse,
): McpFeedFolder | null {
  return folderNamed(pickCategory(name, categories, lang, use).name, folders) ?? null
}

export interface EnsuredFolder {
  folder: McpFeedFolder | null
  created: boolean
}

/** Finds or creates the folder with exactly this name: feeds for "AI safety" must not be put into "AI". */
export async function ensureFeedFolder(
  name: string,
  folders: readonly McpFeedFolder[],
  createFolder: (name: string) => Promise<McpFeedFolder>,
): Promise<EnsuredFolder> {
  if (isUncategorized(name)) return { folder: null, created: false }
  const folder = folderNamed(name, folders)
  return folder ? { folder, created: false } : { folder: await createFolder(name), created: true }
}

export function newlyCreatedText(created: boolean, lang: UiLanguage): string {
  return created ? pick(lang, { zh: '（新建的）', en: ' (newly created)' }) : ''
}

export function feedScopeArg(args: ToolArgs): FeedScope {
  return {
    names: listArg(args.feeds, args.feed),
    categories: listArg(args.categories, args.category),
    all: boolArg(args.all),
  }
}

export function isEmptyScope({ names, categories, all }: FeedScope): boolean {
  return names.length === 0 && categories.length === 0 && !all
}

/** Returns the feeds that the call means. `all` means every feed only without names: "all of Rivers" is one feed. */
export function feedsInScope(
  { names, categories, all }: FeedScope,
  subscriptions: Subscriptions,
  lang: UiLanguage,
  use: ChangingUse,
): readonly McpFeed[] {
  if (all && names.length + categories.length === 0) return subscriptions.feeds
  return selectFeeds({ feeds: names, categories }, subscriptions.feeds, subscriptions.categories, lang, use).feeds
}

export function firstTitles(feeds: readonly McpFeed[]): string[] {
  return feeds.slice(0, RESULT_ROWS_MAX).map(({ title }) => title)
}

/** Returns the note after a summary if only some rows are shown, otherwise an empty text. */
export function cappedRowsNote(total: number, lang: UiLanguage): string {
  if (total <= RESULT_ROWS_MAX) return ''
  return pick(lang, {
    zh: `results 只列了前 ${RESULT_ROWS_MAX} 行和失败的，一共 ${total} 行。`,
    en: ` results lists only the first ${RESULT_ROWS_MAX} rows plus failures, out of ${total}.`,
  })
}
