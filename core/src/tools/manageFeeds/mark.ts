// The action `mark`: marks items as seen, or deletes them. Items that were saved to the library never change.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import { messageOf } from '../../messageOf.ts'
import { asString, asStringArray, boolArg, isGiven, missingArgError, type ToolArgs, type ToolResult } from '../args.ts'
import { parsePeriod, periodError } from '../checkFeeds/period.ts'
import { argsOf } from '../defs/catalogue.ts'
import type { ChangingUse } from '../matchByName.ts'
import type { FeedItemQuery, FeedItemStatus, McpFeedItem } from '../records.ts'
import { refuseUnusedArgs } from '../refuseUnusedArgs.ts'
import { joinNotes } from '../resultRows.ts'
import { FEED_ITEM_SHORT_ID_LENGTH, feedItemShortId } from '../shortIds.ts'
import type { AppToolDeps } from '../toolDeps.ts'
import { pick, toolError } from '../toolError.ts'
import {
  feedScopeArg,
  feedsInScope,
  folderLabel,
  folderOf,
  isEmptyScope,
  loadSubscriptions,
  type Subscriptions,
} from './subscriptions.ts'

/** The least length of a short id in a call that deletes nothing. Any other call must give the whole short id. */
const SHORT_ID_MIN_LENGTH = 4
const MARK_BATCH_SIZE = 2000
const MARK_MAX_BATCHES = 25
/**
 * 2000 × 25 = 50,000 items, the most that the passes over whole feeds change in one call. The
 * count shown before a deletion stops at the same number.
 */
const MARK_MAX_ITEMS = MARK_BATCH_SIZE * MARK_MAX_BATCHES

interface Marking {
  /** Only items with these statuses are changed. */
  eligible: readonly FeedItemStatus[]
  /**
   * Passed on when feeds are matched by name and when short ids are looked up; with `remove` a
   * short id has to be given in full.
   */
  use: ChangingUse
  doneNote(count: number): BothLanguages
}

/**
 * No list of eligible statuses may contain the status that its own marking sets. The passes in
 * `changeAll` rely on changed items dropping out of the query; otherwise they would list the same
 * items again.
 */
const MARKINGS: Record<'seen' | 'deleted', Marking> = {
  seen: {
    eligible: ['unseen'],
    use: 'write',
    doneNote: (count) => ({
      zh: `已把 ${count} 条标成已看（本来就看过、已收录或已归档的不动）。`,
      en: `Marked ${count} item(s) as seen (ones already seen, saved or archived were left alone).`,
    }),
  },
  deleted: {
    eligible: ['unseen', 'seen', 'archived'],
    use: 'remove',
    doneNote: (count) => ({
      zh: `已删除 ${count} 条，它们不会再出现在订阅里；已收录进主题的不受影响。`,
      en: `Deleted ${count} item(s); they will no longer show up in the feeds. Items saved into topics were not affected.`,
    }),
  },
}

/** The id of the feed of each changed item, by the item's id. */
type Tally = Map<string, string>

/**
 * Everything that can be refused is checked before the first write: status, scope, short ids, feed
 * names and period. The errors that say nothing was changed rely on this order. After that, the
 * call either returns a count to be confirmed or makes the changes in batches.
 */
export async function markFeedItems(args: ToolArgs, deps: AppToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const status = statusArg(args, lang)
  const marking = MARKINGS[status]
  const shortIds = asStringArray(args.items)
  const scope = feedScopeArg(args)
  const isScoped = !isEmptyScope(scope)
  if (!isScoped && shortIds.length === 0) {
    throw toolError(lang, {
      zh: 'mark 要说清改哪些：items（条目短 ID）、feed / feeds（整个源）、category / categories（整个分类）、all（订阅里的全部）至少传一个。本次没有改任何东西。',
      en: 'mark needs to know which: pass at least one of items (item short IDs), feed / feeds (whole feeds), category / categories (whole categories), all (everything in the feeds). Nothing was changed.',
    })
  }

  // Looked up one by one, so the first id that is unknown or ambiguous ends the call before any
  // item is touched.
  const named: McpFeedItem[] = []
  for (const shortId of shortIds) named.push(await itemWithShortId(shortId, marking.use, deps, lang))
  const subscriptions = await loadSubscriptions(deps)
  const inScope = feedsInScope(scope, subscriptions, lang, marking.use)
  // Named items mean only these, whatever else the call names.
  const isForWholeFeeds = named.length === 0
  // With named items this stays empty, which makes `list` return nothing without asking the store.
  // The scope's names were still resolved above, but its feeds are dropped.
  const feedIds = isForWholeFeeds ? inScope.map(({ id }) => id) : []
  const isDeleting = status === 'deleted'
  // Skipped only when named items are marked as seen. The deletion takes the returned value as its
  // second argument, so it cannot be called without this step.
  const permit = (isForWholeFeeds || isDeleting) && refuseUnusedArgs(args, argsOf('manage_feeds', 'mark'), lang)
  const store = (itemIds: readonly string[]) =>
    isDeleting && permit ? deps.deleteFeedItems(itemIds, permit) : deps.setFeedItemsStatus(itemIds, 'seen')

  // Built once for all passes: a bad period throws before any change, and a period relative to now
  // keeps the same bounds from the first pass to the last. For named items the period is not read,
  // and spreading `false` adds no fields.
  const query = { feedIds, statuses: marking.eligible, ...(isForWholeFeeds && periodArg(args.period, lang)) }
  const list = async (limit: number) => (feedIds.length > 0 ? deps.listFeedItems({ ...query, limit }) : [])
  // Named items do not come from the query, so their status has to be checked here. The map's keys
  // also merge an item that was named twice, so it is stored and counted once.
  const eligibleOf = (items: readonly McpFeedItem[]): Tally =>
    new Map(items.filter((item) => marking.eligible.includes(item.status)).map(({ id, feedId }) => [id, feedId]))

  // The bare flag decides, even if the call also names feeds or items. With `all` and two named
  // items, for example, the count covers at most those two, because nothing is listed from the
  // feeds.
  if (scope.all && status === 'deleted' && !boolArg(args.confirm)) {
    const listed = await list(MARK_MAX_ITEMS)
    const doomed = eligibleOf([...named, ...listed])
    return {
      action: 'mark',
      status,
      needs_confirm: true,
      would_change: doomed.size,
      by_category: byCategory(doomed, subscriptions, lang),
      note: confirmationNote(doomed.size, listed.length === MARK_MAX_ITEMS, lang),
    }
  }

  // Declared outside the passes so that the error handler below can still tell how much was done
  // before a failure.
  const changed: Tally = new Map()
  async function change(items: readonly McpFeedItem[]): Promise<void> {
    const batch = eligibleOf(items)
    // Stored first and recorded afterwards, so a batch that throws is not counted as changed. An
    // empty batch makes no call.
    if (batch.size > 0) await store([...batch.keys()])
    for (const [id, feedId] of batch) changed.set(id, feedId)
  }
  /** Returns true if items are left. Changed items no longer match the query, so each pass lists the next ones. */
  async function changeAll(): Promise<boolean> {
    await change(named)
    // With 4,500 matching items the passes list 2000, 2000 and 500, and the short third page ends
    // the loop. With exactly 4,000, a third pass lists nothing and ends it. For named items the
    // first pass is already empty.
    for (let pass = 0; pass < MARK_MAX_BATCHES; pass++) {
      const listed = await list(MARK_BATCH_SIZE)
      await change(listed)
      if (listed.length < MARK_BATCH_SIZE) return false
    }
    // Reached only after 25 full pages. Listing a single item tells exactly 50,000 matches, where
    // none is left, from 50,001.
    return (await list(1)).length > 0
  }
  const areSomeLeft = await changeAll().catch((error) => {
    throw toolError(lang, {
      zh: `改状态失败：${messageOf(error)}。在那之前已经改了 ${changed.size} 条，其余的没有改。`,
      en: `Changing the status failed: ${messageOf(error)}. ${changed.size} item(s) had been changed before that; the rest were not.`,
    })
  })

  const leftNote = pick(lang, {
    zh: '还有没改完的（一次最多改这么多），原样再调一次。',
    en: 'Some are still left (this is the most one call changes); call again with the same arguments.',
  })
  // `items` repeats the ids that were asked for, so `changed` can be smaller: duplicates count
  // once, and items whose status is not eligible are not counted.
  return {
    action: 'mark',
    status,
    changed: changed.size,
    by_category: isScoped ? byCategory(changed, subscriptions, lang) : undefined,
    items: shortIds.length > 0 ? shortIds.map(feedItemShortId) : undefined,
    note: joinNotes(pick(lang, marking.doneNote(changed.size)), areSomeLeft && leftNote),
  }
}

function statusArg(args: ToolArgs, lang: UiLanguage): keyof typeof MARKINGS {
  // Case and outer spaces do not matter: " Seen " is read as `seen`. An absent status gets a
  // different error from an unknown one.
  const status = asString(args.status).trim().toLowerCase()
  if (status === 'seen' || status === 'deleted') return status
  const example = '{"action":"mark","status":"seen","categories":["AI科技","投资"]}'
  if (!status) throw missingArgError('mark', 'status', example, lang)
  throw toolError(lang, {
    zh: `status「${status}」认不出来，只能是 seen（标已看）或 deleted（删除）。`,
    en: `Unrecognized status "${status}"; it must be seen (mark as seen) or deleted (delete).`,
  })
}

/**
 * Returns the bounds of the period. Throws even if it is not a text: if it were ignored, all items of the feeds would
 * be changed.
 */
function periodArg(period: unknown, lang: UiLanguage): Pick<FeedItemQuery, 'since' | 'until'> {
  if (!isGiven(period)) return {}
  // Turned into JSON so that the error shows what was passed, such as {"days":7}, and not "[object
  // Object]".
  if (typeof period !== 'string') throw periodError(JSON.stringify(period), lang)
  const { since, until } = parsePeriod(period, Date.now(), lang)
  return { since, until }
}

/** A very short id is refused: "1" most likely means the first article in an answer, not the one whose id begins so. */
async function itemWithShortId(
  shortId: string,
  use: ChangingUse,
  deps: AppToolDeps,
  lang: UiLanguage,
): Promise<McpFeedItem> {
  const isLongEnough = shortId.length >= (use === 'remove' ? FEED_ITEM_SHORT_ID_LENGTH : SHORT_ID_MIN_LENGTH)
  // An id that is too short skips the lookup and ends in the same error as one that matches
  // nothing. Two results are enough to tell a unique match from an ambiguous one.
  const [item, another] = isLongEnough ? await deps.findFeedItemsByIdPrefix(shortId.toLowerCase()) : []
  if (!item) {
    throw toolError(lang, {
      zh: `没有短 ID 为「${shortId}」的条目，用 check_feeds 重新列一次再抄。本次没有改任何东西。`,
      en: `No item has the short ID "${shortId}"; list again with check_feeds and copy it. Nothing was changed.`,
    })
  }
  if (!another) return item
  throw toolError(lang, {
    zh: `短 ID「${shortId}」匹配到多条，照清单里的完整短 ID 再传。本次没有改任何东西。`,
    en: `The short ID "${shortId}" matches several items; pass the full short ID from the list. Nothing was changed.`,
  })
}

/**
 * Counts items per category label, largest first. Two items in "AI" and one in a feed without a
 * folder give "AI" with 2, then the label for uncategorized with 1. A feed id that is not among
 * the subscriptions also falls under that label.
 */
function byCategory(tally: Tally, { feeds, folders }: Subscriptions, lang: UiLanguage) {
  const folderByFeedId = new Map(feeds.map((feed) => [feed.id, folderOf(feed, folders)]))
  return [...Map.groupBy(tally.values(), (feedId) => folderLabel(folderByFeedId.get(feedId) ?? null, lang))]
    .map(([category, { length }]) => ({ category, changed: length }))
    .sort((a, b) => b.changed - a.changed)
}

/**
 * `mayBeMore` is true when the listing came back full at its limit, so the number is then worded
 * as a lower bound.
 */
function confirmationNote(count: number, mayBeMore: boolean, lang: UiLanguage): string {
  return pick(lang, {
    zh: `这会把订阅里${mayBeMore ? '至少' : ''} ${count} 条文章都删掉（已收录进主题的不动），本次没有删。把数量告诉用户，用户确认后带 confirm: true 再调一次。`,
    en: `This would delete ${mayBeMore ? 'at least ' : ''}${count} articles across the feeds (items saved into topics are untouched); nothing was deleted this time. Tell the user the number; once they confirm, call again with confirm: true.`,
  })
}
