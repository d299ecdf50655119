// The tool `manage_feeds`: lists, follows and unfollows feeds, and changes their settings, their categories and the
// status of their items. A "category" is a folder of feeds here, never a research topic.

import {
  ignoredArgsText,
  readActionArg,
  type ToolAction,
  type ToolArgs,
  type ToolResult,
  unusedArgs,
  withIgnored,
} from '../args.ts'
import { argsOf } from '../defs/catalogue.ts'
import { inTurn } from '../inTurn.ts'
import { requireApp } from '../requireApp.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { followFeeds } from './follow.ts'
import { listDirectoryFeeds } from './list.ts'
import { markFeedItems } from './mark.ts'
import { unfollowFeeds } from './unfollow.ts'
import { routeFeedUpdate } from './update.ts'

/**
 * Dispatches one call to the function that does its work. The action is read first, because the
 * arguments it accepts, the app check and the choice of runner all depend on it. Arguments the
 * action does not use are worked out before the runner starts, and their text is joined to the
 * result at the end. Listing and following start at once, while unfollowing, updating and marking
 * are handed to `inTurn`.
 */
const RUNNERS = {
  list: listDirectoryFeeds,
  follow: followFeeds,
  unfollow: unfollowFeeds,
  update: routeFeedUpdate,
  mark: markFeedItems,
}

type FeedAction = keyof typeof RUNNERS

/** The others wait for no site. */
const ACTIONS_WITHOUT_TURN: readonly FeedAction[] = ['list', 'follow']

/**
 * The type rejects an action that has no entry in `RUNNERS`, but it does not notice a runner that
 * is absent from this list. A new action therefore has to be added in both places.
 */
export const FEED_ACTIONS: readonly ToolAction<FeedAction>[] = [
  {
    action: 'list',
    usage: { zh: '看源，followed / query / category 可选', en: 'list feeds; followed / query / category optional' },
  },
  {
    action: 'follow',
    usage: {
      zh: '关注，必传 targets（一个或几个），category 可选（新分类要带 new_category）',
      en: 'follow; targets (one or several) required, category optional (new_category for a new one)',
    },
  },
  {
    action: 'unfollow',
    usage: {
      zh: '取消关注，feeds（一个或几个）或 categories / all 指定范围；按范围取消、自己导入的源都要确认后带 confirm',
      en: 'unfollow; feeds (one or several) or categories / all for a scope; confirm needed for scopes and self-imported feeds',
    },
  },
  {
    action: 'update',
    usage: {
      zh: '改源（feeds / categories / all + paused / interval / category / title）或改分类（category + new_name / delete_category，categories + delete_category 一次删几个）',
      en: 'change feeds (feeds / categories / all + paused / interval / category / title) or categories (category + new_name / delete_category; categories + delete_category deletes several)',
    },
  },
  {
    action: 'mark',
    usage: {
      zh: '改文章状态，必传 status，items / feed(s) / category(categories) / all 至少一个',
      en: 'change article status; status required, plus items / feed(s) / category(categories) / all',
    },
  },
]

export async function manageFeeds(args: ToolArgs, deps: ToolDeps): Promise<ToolResult> {
  const lang = await deps.uiLanguage()
  const action = readActionArg('manage_feeds', args, FEED_ACTIONS, lang)
  const ignored = ignoredArgsText(action, unusedArgs(args, argsOf('manage_feeds', action)), lang)
  const app = requireApp(deps, 'manage_feeds', action, lang)
  // This is a function and not a started promise, so that `inTurn` can decide when the work
  // begins. Calling the runner here directly would start it before its turn.
  const run = () => RUNNERS[action](args, app, lang)
  return withIgnored(ACTIONS_WITHOUT_TURN.includes(action) ? run() : inTurn(run), ignored)
}
