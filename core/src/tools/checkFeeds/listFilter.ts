// Turns the arguments of `list` into a query for feed items.

import type { UiLanguage } from '../../language.ts'
import { asString, boolArg, formatArg, spanArg, type ToolArgs, type ToolResult } from '../args.ts'
import { norm } from '../matchByName.ts'
import { FEED_ITEM_STATUSES, type FeedItemQuery, type FeedItemStatus, type McpFeed } from '../records.ts'
import { toolError } from '../toolError.ts'
import { categoryLabel, type FeedCategory, namesOf, selectFeeds } from './categories.ts'
import { type PeriodRange, parsePeriod } from './period.ts'

/** The arguments of `list`. Texts are trimmed, and a missing one is empty. */
export interface ListInput {
  categoryNames: string[]
  feedNames: string[]
  period: string
  query: string
  status: string
  /** Null unless the model asks for a page of a longer list. */
  offset: number | null
  includeOld: boolean
  withLinks: boolean
}

export interface StatusFilter {
  /** The statuses to list; undefined means every status. */
  statuses?: FeedItemStatus[]
  label: FeedItemStatus | 'all'
}

export interface ListFilter {
  itemQuery: FeedItemQuery
  range: PeriodRange | null
  statusLabel: StatusFilter['label']
  /** The feeds whose failed fetch the answer mentions. */
  failingFeeds: McpFeed[]
  /** The feeds and categories that were found for the model's names. */
  echo: ToolResult
}

export function readListInput(args: ToolArgs): ListInput {
  return {
    categoryNames: namesOf(args.category, args.categories),
    feedNames: namesOf(args.feed, args.feeds),
    period: asString(args.period).trim(),
    query: asString(args.query).trim(),
    status: asString(args.status).trim(),
    offset: hasOffset(args) ? spanArg(args.offset, 0, Number.MAX_SAFE_INTEGER) : null,
    includeOld: boolArg(args.include_old),
    withLinks: formatArg(args) === 'detailed',
  }
}

function hasOffset({ offset }: ToolArgs): boolean {
  return typeof offset === 'number' || asString(offset).trim() !== ''
}

export function asksForOverview({ categoryNames, feedNames, period, query, status, offset }: ListInput): boolean {
  const isNarrowed = categoryNames.length > 0 || feedNames.length > 0 || period || query || offset !== null
  return !isNarrowed && ['', 'unseen'].includes(norm(status))
}

export function resolveListFilter(
  input: ListInput,
  allFeeds: readonly McpFeed[],
  allCategories: readonly FeedCategory[],
  lang: UiLanguage,
): ListFilter {
  const names = { feeds: input.feedNames, categories: input.categoryNames }
  const { categories, named, feeds } = selectFeeds(names, allFeeds, allCategories, lang, 'read')
  const range = input.period ? parsePeriod(input.period, Date.now(), lang) : null
  const { statuses, label } = statusesArg(input.status, Boolean(input.period || input.query), lang)

  const isNarrowed = categories.length + named.length > 0
  const feedIds = new Set(feeds.map(({ id }) => id))
  const namesOnlyFeeds = named.length > 0 && categories.length === 0
  const categoryLabels = categories.map(({ name }) => categoryLabel(name, lang))
  const feedTitles = named.map(({ title }) => title)
  const query = input.query || undefined
  return {
    itemQuery: {
      feedIds: isNarrowed ? [...feedIds] : undefined,
      statuses,
      since: range?.since,
      until: range?.until,
      query,
    },
    range,
    statusLabel: label,
    failingFeeds: namesOnlyFeeds
      ? []
      : allFeeds.filter(({ id, lastError }) => lastError && (!isNarrowed || feedIds.has(id))),
    echo: {
      ...(categoryLabels.length > 1 ? { categories: categoryLabels } : { category: categoryLabels[0] }),
      ...(feedTitles.length > 1 ? { feeds: feedTitles } : { feed: feedTitles[0] }),
      period: range?.label,
      query,
      status: label,
    },
  }
}

/**
 * Returns the statuses to list. If the call gives none, one with a period or a search (`isLookingBack`) means all
 * items, and any other only the unseen ones.
 */
export function statusesArg(raw: string, isLookingBack: boolean, lang: UiLanguage): StatusFilter {
  const asked = norm(raw) || (isLookingBack ? 'all' : 'unseen')
  if (asked === 'all') return { label: 'all' }
  const status = FEED_ITEM_STATUSES.find((known) => known === asked)
  if (status) return { statuses: [status], label: status }
  throw toolError(lang, {
    zh: `status「${raw}」认不出来。接受的写法：unseen（默认）、seen、saved、all（含已归档）。`,
    en: `Unrecognized status "${raw}". Accepted values: unseen (default), seen, saved, all (includes archived).`,
  })
}
