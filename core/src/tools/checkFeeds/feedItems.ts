// Finds feed items by their short ids, and describes them to the model.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import { isoTime } from '../args.ts'
import type { FeedItemStatus, McpFeed, McpFeedItem } from '../records.ts'
import { feedItemShortId } from '../shortIds.ts'
import type { FeedReadingDeps } from '../toolDeps.ts'
import { joinNames, pick, toolError } from '../toolError.ts'

/** The most items that an error lists, since one character of an id may match thousands. */
export const MATCHES_NAMED_MAX = 30

export const STATUS_LABEL: Record<FeedItemStatus, BothLanguages> = {
  unseen: { zh: '未看', en: 'Unseen' },
  seen: { zh: '已看', en: 'Seen' },
  saved: { zh: '已收录', en: 'Saved' },
  ignored: { zh: '已忽略', en: 'Ignored' },
  archived: { zh: '已归档', en: 'Archived' },
}

/** Returns the only item whose id begins with `shortId`, whatever its status. */
export async function pickItem(
  shortId: string,
  deps: Pick<FeedReadingDeps, 'findFeedItemsByIdPrefix'>,
  lang: UiLanguage,
): Promise<McpFeedItem> {
  const asked = shortId.trim()
  const items = await deps.findFeedItemsByIdPrefix(asked.toLowerCase())
  const [item] = items
  if (!item) {
    throw toolError(lang, {
      zh: `没有短 ID 为「${asked}」的条目，它可能已经归档或不存在。用 status=all 重新列一次，再从清单里抄短 ID。`,
      en: `No item has the short ID "${asked}"; it may be archived or not exist. List again with status=all and copy the short ID from the list.`,
    })
  }
  if (items.length === 1) return item
  const matches = itemMatchesText(items, lang)
  throw toolError(lang, {
    zh: `短 ID「${asked}」匹配到多条：${matches}。请照清单里的完整短 ID 再传一次。`,
    en: `The short ID "${asked}" matches several items: ${matches}. Pass the full short ID from the list again.`,
  })
}

/** Lists items with the same prefix by short id and title, with an ellipsis after the limit. */
export function itemMatchesText(items: readonly McpFeedItem[], lang: UiLanguage): string {
  const named = items
    .slice(0, MATCHES_NAMED_MAX)
    .map(({ id, title }) => feedItemShortId(id) + pick(lang, { zh: `（${title}）`, en: ` (${title})` }))
  return joinNames(lang, items.length > MATCHES_NAMED_MAX ? [...named, '…'] : named)
}

/** Returns a function that finds a feed's title by its id. */
export function feedTitleLookup(feeds: readonly McpFeed[], lang: UiLanguage): (feedId: string) => string {
  const titles = new Map(feeds.map(({ id, title }) => [id, title]))
  return (feedId) => titles.get(feedId) ?? pick(lang, { zh: '未知来源', en: 'Unknown feed' })
}

/** Returns the item's date in UTC as YYYY-MM-DD. */
export function publishedDate({ publishedAt }: McpFeedItem): string {
  return (isoTime(publishedAt) ?? new Date(0).toISOString()).replace(/T.*/, '')
}
