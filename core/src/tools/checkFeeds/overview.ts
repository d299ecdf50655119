// The answer to "what is new?": for each category, the feeds that have something unseen or could not be fetched.

import type { UiLanguage } from '../../language.ts'
import { isoTime, type ToolResult } from '../args.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick } from '../toolError.ts'
import { categoryLabel, feedCategories } from './categories.ts'
import { groupByFeed, latestAllocator } from './itemRows.ts'
import { LATEST_TOTAL, LIST_CAP } from './limits.ts'
import { parsePeriod } from './period.ts'
import { pullDueFeeds } from './pullDueFeeds.ts'

/**
 * Tells the model which feeds the filter in `overview` leaves out and which arguments lead
 * further, so this text has to change together with that filter and those arguments.
 */
const NOTE = {
  zh: `没有未看也没拉取失败的源这里不列（total_feeds 是全部源数）；latest 是每个源最新几条未看的标题，全部最多 ${LATEST_TOTAL} 条。要看某个分类更新了什么，action=list 传 category（几个一起看传 categories），某个源传 feed（几个传 feeds），某段时间传 period。站点、拉取间隔、是否暂停这些管理信息在 manage_feeds。`,
  en: `Feeds with nothing unseen and no fetch failure are left out here (total_feeds counts every feed); latest is the newest few unseen titles per feed, at most ${LATEST_TOTAL} in all. To see what a category has, use action=list with category (several: categories); for one feed, pass feed (several: feeds); for a time span, pass period. Management details such as site, fetch interval and paused state are in manage_feeds.`,
}

export async function overview(deps: ToolDeps, lang: UiLanguage): Promise<ToolResult> {
  // This has to finish before the reads below start, or the counts and titles would miss the items
  // that the fetch stores. A failed fetch does not throw: it comes back as a note, and the answer
  // is built from the stored items.
  const dataNote = await pullDueFeeds(deps, lang)
  // Only the two bounds are used, so it does not matter that the label is made in the default
  // language.
  const today = parsePeriod('today')
  // These reads do not depend on one another, so they run together. The items serve only for the
  // titles and stop at LIST_CAP. The numbers come from the counts, so a feed can have a right
  // `unseen` and few or no titles.
  const [feeds, folders, counts, unseenItems] = await Promise.all([
    deps.listFeeds(),
    deps.listFeedFolders(),
    deps.countFeedUpdates(today.since, today.until),
    deps.listFeedItems({ statuses: ['unseen'], limit: LIST_CAP }),
  ])
  const countByFeed = new Map(counts.map((count) => [count.feedId, count]))
  const unseenByFeed = groupByFeed(unseenItems)
  // One allocator serves all categories, because the limit on titles is for the whole answer. It
  // is called after the filter and the sort, so feeds that are left out ask for nothing and the
  // feeds with the most unseen items in a category ask first.
  const takeLatest = latestAllocator()

  const categories = feedCategories(folders, feeds).flatMap((category) => {
    // The zeros stand before the spread of the counts, so a feed without a count row sorts as 0
    // and not as undefined. A feed with 0 unseen items and a `lastError` stays in, below those
    // that have unseen items.
    const rows = category.feeds
      .map((feed) => ({ ...feed, unseen: 0, today: 0, ...countByFeed.get(feed.id) }))
      .filter(({ unseen, lastError }) => unseen > 0 || lastError)
      .sort((a, b) => b.unseen - a.unseen || b.today - a.today || a.title.localeCompare(b.title))
      .map(({ id, title, unseen, today, lastError }) => ({
        feed: title,
        unseen,
        today_new: today,
        latest: takeLatest(unseenByFeed.get(id) ?? []),
        failing: lastError
          ? pick(lang, { zh: `最近一次拉取失败：${lastError}`, en: `Last fetch failed: ${lastError}` })
          : undefined,
      }))
    // An empty array makes flatMap drop a category that has no rows left.
    return rows.length > 0 ? { category: categoryLabel(category.name, lang), feeds: rows } : []
  })

  // Summing only the listed rows loses nothing, since a row that was filtered out has no unseen
  // items. `data_as_of` is the latest fetch of any feed, so others may be older. The extra 0 keeps
  // Math.max from returning -Infinity when there are no feeds.
  return {
    categories,
    total_feeds: feeds.length,
    total_unseen: categories.flatMap((category) => category.feeds).reduce((sum, { unseen }) => sum + unseen, 0),
    data_as_of: isoTime(Math.max(0, ...feeds.map(({ lastFetchedAt }) => lastFetchedAt ?? 0))),
    data_note: dataNote,
    note: pick(lang, NOTE),
  }
}
