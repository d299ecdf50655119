// The action `update`: changes the settings of feeds, or a category if the call names no feeds.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import { messageOf } from '../../messageOf.ts'
import { asString, boolArg, isGiven, listArg, missingArgError, type ToolArgs, type ToolResult } from '../args.ts'
import { argsOf } from '../defs/catalogue.ts'
import type { FeedChanges } from '../records.ts'
import { refuseUnusedArgs } from '../refuseUnusedArgs.ts'
import { RESULT_ROWS_MAX } from '../resultRows.ts'
import type { AppToolDeps } from '../toolDeps.ts'
import { pick, toolError } from '../toolError.ts'
import {
  type EnsuredFolder,
  ensureFeedFolder,
  type FeedScope,
  feedsInScope,
  firstTitles,
  isEmptyScope,
  loadSubscriptions,
  newlyCreatedText,
} from './subscriptions.ts'
import { deleteFeedCategories, updateFeedCategory } from './updateCategory.ts'

/**
 * Turns one `update` call into a change of feed settings or of the category itself. Deletion is
 * routed first, then any scope of feeds, and last a `category` given alone. For feeds, each
 * setting becomes a `Change` that pairs the patch to store with the text for the reply. The
 * patches are merged into one `updateFeeds` call, and the texts are joined into the note, so the
 * two have to be built together.
 */
const INTERVAL_MINUTES = new Map([
  ['15m', 15],
  ['1h', 60],
  ['6h', 360],
  ['1d', 1440],
])

/**
 * `text` stays in both languages here; the language is picked when the reply is put together.
 */
interface Change {
  patch: FeedChanges
  text: BothLanguages
}

/**
 * The meaning of `category` depends on the scope: feeds=["A"] with category="B" moves A into B,
 * while category="B" alone is about B itself.
 */
export function routeFeedUpdate(args: ToolArgs, deps: AppToolDeps, lang: UiLanguage): Promise<ToolResult> {
  // This must come before the scope is built: in a deletion `categories` names the categories to
  // delete, while below it would select the feeds inside them.
  if (boolArg(args.delete_category)) return deleteFeedCategories(args, deps, lang)
  const scope = { names: listArg(args.feeds, args.feed), categories: listArg(args.categories), all: boolArg(args.all) }
  if (!isEmptyScope(scope)) return updateFeedSettings(scope, args, deps, lang)

  const name = asString(args.category).trim()
  if (!name) {
    const wanted = pick(lang, {
      zh: 'feeds 或 category（要改的源也可以用 categories / all 指定）',
      en: 'feeds or category (the feeds to change can also be given by categories / all)',
    })
    throw missingArgError('update', wanted, '{"action":"update","feeds":["Quanta Magazine"],"paused":true}', lang)
  }
  // `updateFeedCategory` reads none of these settings. Without this check, category="AI" with
  // paused=true would create AI or report that it exists, and silently drop the pause.
  if (hasFeedSettingArgs(args)) {
    // JSON quoting escapes the name, so the hint can be copied into the next call as it stands: AI
    // becomes ["AI"].
    const categories = JSON.stringify([name])
    throw toolError(lang, {
      zh: `category 单独传时指分类本身，它没有 paused / interval / title。要改这个分类里的全部源，就用 categories=${categories}；要给分类改名，传 new_name。本次没有改任何东西。`,
      en: `category alone means the category itself, which has no paused / interval / title. To change every feed in it, pass categories=${categories}; to rename the category, pass new_name. Nothing was changed.`,
    })
  }
  return updateFeedCategory(name, args, deps, lang)
}

/**
 * `paused` is tested for being given, not for being true, because paused=false is a real request
 * to resume fetching.
 */
function hasFeedSettingArgs({ paused, interval, title }: ToolArgs): boolean {
  return isGiven(paused) || asString(interval).trim() !== '' || asString(title).trim() !== ''
}

async function updateFeedSettings(
  scope: FeedScope,
  args: ToolArgs,
  deps: AppToolDeps,
  lang: UiLanguage,
): Promise<ToolResult> {
  // Nothing further down reads `new_name`, so it would be ignored without a word if it were let
  // through.
  if (asString(args.new_name).trim()) {
    throw toolError(lang, {
      zh: 'new_name 是给分类改名的，要和 category 单独传，不能配 feeds / categories / all。改一个源的显示名称用 title。本次没有改任何东西。',
      en: 'new_name renames a category: pass it with category alone, without feeds / categories / all. To change the display name of a feed, pass title. Nothing was changed.',
    })
  }
  if (scope.names.length === 0) refuseUnusedArgs(args, argsOf('manage_feeds', 'update'), lang)
  const subscriptions = await loadSubscriptions(deps)
  const feeds = feedsInScope(scope, subscriptions, lang, 'write')
  // An empty scope is a normal result, not an error. Returning here also means that no category is
  // created for a call that has no feeds to put in it.
  if (feeds.length === 0) {
    const note = pick(lang, {
      zh: '这个范围里没有已关注的源，本次没有改任何东西。',
      en: 'There are no followed feeds in this scope; nothing was changed.',
    })
    return { action: 'update', feeds: [], changed: [], note }
  }

  const changes = settingChanges(args, feeds.length, lang)
  // This may create a category, so it comes after all checks that can refuse the call.
  const category = asString(args.category).trim()
  if (category)
    changes.push(folderChange(await ensureFeedFolder(category, subscriptions.folders, deps.createFeedFolder)))
  // Reached with no changes only if `category` was blank too, so no category has been created when
  // this throws.
  if (changes.length === 0) {
    throw toolError(lang, {
      zh: 'update 指定了要改的源但没说改什么：paused / interval / category / title 至少传一个。',
      en: 'update names feeds to change but not what to change: pass at least one of paused / interval / category / title.',
    })
  }

  const feedIds = feeds.map(({ id }) => id)
  // Each kind of change sets its own key, so the merge overwrites nothing: paused=true with
  // interval="6h" gives { paused: true, intervalMin: 360 }.
  await deps.updateFeeds(feedIds, Object.assign({}, ...changes.map(({ patch }) => patch))).catch((error) => {
    throw toolError(lang, {
      zh: `设置没能保存：${messageOf(error)}。${feeds.length} 个源里改了 0 个。`,
      en: `The settings could not be saved: ${messageOf(error)}. 0 of ${feeds.length} feed(s) were changed.`,
    })
  })

  const changed = changes.map(({ text }) => pick(lang, text))
  const isCut = feeds.length > RESULT_ROWS_MAX
  const note = pick(lang, {
    zh: `已更新 ${feeds.length} 个源：${changed.join('；')}。已有的文章没有动。${isCut ? `feeds 只列了前 ${RESULT_ROWS_MAX} 个。` : ''}`,
    en: `Updated ${feeds.length} feed(s): ${changed.join('; ')}. Existing articles were left untouched.${isCut ? ` feeds lists only the first ${RESULT_ROWS_MAX}.` : ''}`,
  })
  // `feed_count` is set just when there are more feeds than RESULT_ROWS_MAX, to give the full
  // number beside the shortened list.
  return { action: 'update', feeds: firstTitles(feeds), feed_count: isCut ? feeds.length : undefined, changed, note }
}

/**
 * Writes nothing and throws at the first bad value, so it can run before the category is created.
 * The order of the blocks is the order of the texts in the note.
 */
function settingChanges(args: ToolArgs, feedCount: number, lang: UiLanguage): Change[] {
  const changes: Change[] = []
  if (isGiven(args.paused)) {
    const paused = boolArg(args.paused)
    const text = paused ? { zh: '暂停拉取', en: 'paused fetching' } : { zh: '恢复拉取', en: 'resumed fetching' }
    changes.push({ patch: { paused }, text })
  }

  const interval = asString(args.interval).trim().toLowerCase()
  if (interval) {
    // The input was trimmed and lower-cased above, so " 6H " finds 6h and gives 360. Other
    // spellings, such as "360", are refused with the list of keys.
    const intervalMin = INTERVAL_MINUTES.get(interval)
    const options = [...INTERVAL_MINUTES.keys()].join(' / ')
    if (intervalMin === undefined) {
      throw toolError(lang, {
        zh: `interval「${interval}」认不出来，可选：${options}。`,
        en: `Unrecognized interval "${interval}". Options: ${options}.`,
      })
    }
    changes.push({
      patch: { intervalMin },
      text: { zh: `拉取频率改成 ${interval}`, en: `fetch interval set to ${interval}` },
    })
  }

  const title = asString(args.title).trim()
  if (title) {
    // The count is of the feeds found, not of the names passed, so a category that holds a single
    // feed gets past this check.
    if (feedCount > 1) {
      throw toolError(lang, {
        zh: '改显示名称一次只能改一个源：feeds 里只放那一个，不要配 categories / all。本次没有改任何东西。',
        en: 'A display name can only be changed for one feed at a time: put just that one in feeds, without categories / all. Nothing was changed.',
      })
    }
    changes.push({ patch: { title }, text: { zh: `显示名称改成「${title}」`, en: `display name set to "${title}"` } })
  }
  return changes
}

/**
 * No folder stands for "uncategorized". The patch then carries an explicit null, because leaving
 * the key out would say nothing about the category.
 */
function folderChange({ folder, created }: EnsuredFolder): Change {
  if (!folder) {
    const text = { zh: '移出分类（未分类）', en: 'taken out of its category (uncategorized)' }
    return { patch: { folderId: null }, text }
  }
  const text = {
    zh: `放进分类「${folder.name}」${newlyCreatedText(created, 'zh')}`,
    en: `moved into category "${folder.name}"${newlyCreatedText(created, 'en')}`,
  }
  return { patch: { folderId: folder.id }, text }
}
