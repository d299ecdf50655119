// The action `unfollow`. This also deletes a feed's items, so what is hard to restore needs the user's confirmation: a
// call for a whole category or all feeds, and a feed that is not in the directory.

import type { UiLanguage } from '../../language.ts'
import { boolArg, missingArgError, type ToolArgs, type ToolResult } from '../args.ts'
import { pickFeed } from '../checkFeeds/categories.ts'
import { argsOf } from '../defs/catalogue.ts'
import type { McpFeed } from '../records.ts'
import { refuseUnusedArgs } from '../refuseUnusedArgs.ts'
import { capResultRows, countStatus, type FailedRow, failure, joinNotes, RESULT_ROWS_MAX } from '../resultRows.ts'
import type { AppToolDeps } from '../toolDeps.ts'
import { McpToolError, pick } from '../toolError.ts'
import {
  cappedRowsNote,
  feedScopeArg,
  feedsInScope,
  firstTitles,
  isEmptyScope,
  isSelfAddedFeed,
  loadSubscriptions,
} from './subscriptions.ts'

/**
 * Unfollows feeds along one of two paths and reports a row for each feed or unmatched name. A call
 * with categories or `all` resolves its whole scope first, and without confirmation it returns
 * just the impact. A call with names alone resolves them one by one, so that an unmatched name
 * becomes a failed row while the others go on. Both paths use the same inner function, which
 * counts items, deletes the feeds and builds the rows. The receipts then turn the rows into a
 * result: one name gets a flat result or an error, anything else a summary with rows.
 */
type UnfollowRow =
  | { feed: string; status: 'unfollowed'; removed_items: number; kept_books: number }
  | { feed: string; status: 'needs_confirm'; self_added: true }
  | ({ feed: string } & FailedRow)

export async function unfollowFeeds(args: ToolArgs, deps: AppToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const scope = feedScopeArg(args)
  if (isEmptyScope(scope)) {
    const wanted = pick(lang, { zh: 'feeds（或 categories / all）', en: 'feeds (or categories / all)' })
    throw missingArgError('unfollow', wanted, '{"action":"unfollow","feeds":["Quanta Magazine"]}', lang)
  }
  // Obtained before anything is loaded, because the deletion further down requires it as an
  // argument.
  const permit = refuseUnusedArgs(args, argsOf('manage_feeds', 'unfollow'), lang)
  const [subscriptions, directory] = await Promise.all([loadSubscriptions(deps), deps.listFeedDirectory()])
  const isConfirmed = boolArg(args.confirm)

  /** Deletes all feeds in one call, since the screens reload their lists after each. */
  async function unfollow(feeds: readonly McpFeed[]): Promise<UnfollowRow[]> {
    // On the path for categories and `all` the call is already confirmed, so every feed passes.
    // The directory check matters only for feeds given by name.
    const leaving = feeds.filter((feed) => isConfirmed || !isSelfAddedFeed(feed, directory)).map(({ id }) => id)
    // Counted before the deletion, since the feeds' items are deleted along with them and the
    // receipt still has to give their number.
    const counts = new Map(await Promise.all(leaving.map(async (id) => [id, await deps.countFeedItems(id)] as const)))
    const errors = await deps.unfollowFeeds(leaving, permit)
    return feeds.map(({ id, title: feed }) => {
      const count = counts.get(id)
      // No count means that the feed was held back above. The test is on the object and not on its
      // numbers, so a feed with 0 items still counts as unfollowed.
      if (!count) return { feed, status: 'needs_confirm', self_added: true }
      if (errors.has(id)) return { feed, ...failure(errors.get(id)) }
      return { feed, status: 'unfollowed', removed_items: count.total, kept_books: count.saved }
    })
  }

  // Names given next to categories or `all` also take this path, so they need confirmation too,
  // even for feeds in the directory.
  if (scope.all || scope.categories.length > 0) {
    const selected = feedsInScope(scope, subscriptions, lang, 'remove')
    if (selected.length === 0) return emptyScopeReceipt(lang)
    if (!isConfirmed) return impactReceipt(selected, deps, lang)
    // `unmatched` is 0 because this path makes no rows for unknown names. Any failed row here is
    // therefore a feed that could not be unfollowed.
    return unfollowReceipt(await unfollow(selected), { asked: selected.length, unmatched: 0 }, lang)
  }

  // A set, so two names that lead to the same feed give one deletion and one row. The summary
  // still counts both names as asked for.
  const named = new Set<McpFeed>()
  const unmatched: Array<{ place: number; row: UnfollowRow }> = []
  for (const name of scope.names) {
    try {
      named.add(pickFeed(name, subscriptions.feeds, subscriptions.categories, lang, 'remove'))
    } catch (error) {
      // `place` is the number of rows due before this one. For the names A, x, B with x unknown it
      // is 1, so the rows A, B later become A, x, B.
      unmatched.push({ place: named.size + unmatched.length, row: { feed: name, ...failure(error) } })
    }
  }
  const rows = await unfollow([...named])
  // The places count earlier unmatched rows as well, so the rows must go in from first to last.
  // For x, A, y with only A known, the places are 0 and 2, and y fits at 2 only once x is in.
  for (const { place, row } of unmatched) rows.splice(place, 0, row)
  if (scope.names.length === 1 && rows[0]) return singleReceipt(rows[0], lang)
  return unfollowReceipt(rows, { asked: scope.names.length, unmatched: unmatched.length }, lang)
}

function emptyScopeReceipt(lang: UiLanguage): ToolResult {
  const note = pick(lang, {
    zh: '这个范围里没有已关注的源，没有可取消的。',
    en: 'There are no followed feeds in this scope; nothing to unfollow.',
  })
  return { action: 'unfollow', feeds: [], feed_count: 0, note }
}

/**
 * Only counts and reports; nothing is deleted on this way out. The sums cover all selected feeds,
 * although the titles are cut to the row limit.
 */
async function impactReceipt(feeds: readonly McpFeed[], deps: AppToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const counts = await Promise.all(feeds.map(({ id }) => deps.countFeedItems(id)))
  const items = counts.reduce((sum, { total }) => sum + total, 0)
  const kept = counts.reduce((sum, { saved }) => sum + saved, 0)
  const rest = feeds.length - RESULT_ROWS_MAX
  const restText = pick(lang, {
    zh: `（feeds 只列了前 ${RESULT_ROWS_MAX} 个，还有 ${rest} 个）`,
    en: ` (feeds lists the first ${RESULT_ROWS_MAX}; ${rest} more)`,
  })
  // `rest` is zero or negative when all titles fit, and the text built from it is then dropped.
  const more = rest > 0 ? restText : ''
  return {
    action: 'unfollow',
    needs_confirm: true,
    feeds: firstTitles(feeds),
    feed_count: feeds.length,
    removed_items: items,
    kept_books: kept,
    note: pick(lang, {
      zh: `这会取消关注 ${feeds.length} 个源${more}，连带删掉 ${items} 条条目；已经收录进主题的 ${kept} 份资料保留。本次一个都没有取消。把影响面告诉用户，用户确认后原样带 confirm: true 再调一次。分类本身不会删，要删分类用 update 的 delete_category。`,
      en: `This would unfollow ${feeds.length} feed(s)${more} and delete their ${items} items; the ${kept} sources already saved into topics would be kept. Nothing was unfollowed this time. Tell the user the impact; once they confirm, call again with the same arguments plus confirm: true. Categories themselves are not deleted; to delete a category use update with delete_category.`,
    }),
  }
}

function singleReceipt(outcome: UnfollowRow, lang: UiLanguage): ToolResult {
  // With a single name there are no other rows to report, so the failure becomes the error of the
  // whole call. It also leaves only the two other row kinds for the code below.
  if (outcome.status === 'failed') throw new McpToolError(outcome.reason)
  const note =
    outcome.status === 'needs_confirm'
      ? selfAddedUnfollowNote([outcome.feed], lang)
      : pick(lang, {
          zh: `已取消关注「${outcome.feed}」，删掉了它的 ${outcome.removed_items} 条条目；已经收录进主题的 ${outcome.kept_books} 份资料原样保留。`,
          en: `Unfollowed "${outcome.feed}" and deleted its ${outcome.removed_items} items; the ${outcome.kept_books} sources already saved into topics were kept untouched.`,
        })
  return { action: 'unfollow', ...outcome, note }
}

/** `unmatched` is the number of names without a feed. Other failed rows are feeds that could not be deleted. */
function unfollowReceipt(
  rows: readonly UnfollowRow[],
  { asked, unmatched }: { asked: number; unmatched: number },
  lang: UiLanguage,
): ToolResult {
  const unfollowed = rows.filter((row) => row.status === 'unfollowed')
  const removed = unfollowed.reduce((sum, row) => sum + row.removed_items, 0)
  const waiting = rows.filter(({ status }) => status === 'needs_confirm').map(({ feed }) => feed)
  const failed = countStatus(rows, 'failed')
  const summary = pick(lang, {
    zh: `${asked} 个里取消了 ${unfollowed.length} 个（删掉 ${removed} 条条目）；等用户确认 ${waiting.length} 个、失败 ${failed} 个。`,
    en: `Of ${asked}: ${unfollowed.length} unfollowed (${removed} items deleted); ${waiting.length} waiting for the user to confirm, ${failed} failed.`,
  })
  const unfollowedNote = {
    zh: '取消关注的源，条目已一并删掉；已经收录进主题的资料原样保留。',
    en: 'Unfollowed feeds had their items deleted; sources already saved into topics were kept untouched.',
  }
  // Equal numbers mean that every failed row is a name without a feed, so the note can point to
  // similar names. With 2 failed and 1 unmatched, one feed was found but not unfollowed, and the
  // general wording is used. When both are 0, the note is not shown.
  const failedNote =
    failed === unmatched
      ? {
          zh: '标 failed 的没有找到，reason 里有相近的名字，照着问用户。',
          en: 'Rows marked failed were not found; their reason lists close names — ask the user.',
        }
      : {
          zh: '标 failed 的没有取消，原因见 reason，请告诉用户。',
          en: 'Rows marked failed were not unfollowed; tell the user their reason.',
        }
  // The summary's numbers were taken from all rows, so cutting the list here does not change them.
  return {
    action: 'unfollow',
    results: capResultRows(rows),
    summary: summary + cappedRowsNote(rows.length, lang),
    note: joinNotes(
      unfollowed.length > 0 && pick(lang, unfollowedNote),
      waiting.length > 0 && selfAddedUnfollowNote(waiting, lang),
      failed > 0 && pick(lang, failedNote),
    ),
  }
}

/**
 * Used for a single feed and for a list alike; the number of names picks between singular and
 * plural wording.
 */
function selfAddedUnfollowNote(names: readonly string[], lang: UiLanguage): string {
  const isOne = names.length === 1
  return pick(lang, {
    zh: `${names.map((name) => `「${name}」`).join('、')}是用户自己导入的源，内置目录里没有${isOne ? '它' : '它们'}：取消后想恢复，只能重新贴一次链接。这几个本次没有取消。把这句提醒告诉用户，用户确认要取消，再把它们带 confirm: true 调一次。`,
    en: `${names.map((name) => `"${name}"`).join(', ')} ${isOne ? 'is a feed' : 'are feeds'} the user imported themselves and not in the built-in directory: once unfollowed, getting it back means pasting the link again. These were not unfollowed this time. Pass this reminder on to the user; if they confirm, call again for them with confirm: true.`,
  })
}
