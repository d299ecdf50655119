// The tool `check_feeds`: lists new feed items and reads single items and daily briefings. It changes nothing, except
// that an item counts as seen after it was read.

import type { UiLanguage } from '../../language.ts'
import {
  asString,
  ignoredArgsText,
  missingArgError,
  readActionArg,
  type ToolAction,
  type ToolArgs,
  type ToolResult,
  unusedArgs,
  withIgnored,
} from '../args.ts'
import { argsOf } from '../defs/catalogue.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { toolError } from '../toolError.ts'
import { asksForOverview, readListInput } from './listFilter.ts'
import { listItems } from './listItems.ts'
import { overview } from './overview.ts'
import { readDigestDay } from './readDigestDay.ts'
import { readItem } from './readItem.ts'

/**
 * The action that `readActionArg` returns for this list picks the handler in `checkFeeds`, where
 * anything other than `list` runs `read`. A third action therefore needs its own branch there as
 * well as an entry here.
 */
export const CHECK_ACTIONS: readonly ToolAction<'list' | 'read'>[] = [
  {
    action: 'list',
    usage: {
      zh: '有什么更新：什么都不传（或只传 status=unseen）= 未看概况，category(categories) / feed(feeds) / period / query / status 可叠加筛条目，offset 翻页',
      en: "what's new: nothing (or only status=unseen) = overview of unseen updates; category(categories) / feed(feeds) / period / query / status filter items, offset pages",
    },
  },
  {
    action: 'read',
    usage: {
      zh: '读一篇（item）或读一份速递（digest），二选一；offset / max_chars / mark_seen 可选',
      en: 'read one item (item) or one briefing (digest), exactly one of them; offset / max_chars / mark_seen optional',
    },
  },
]

/**
 * `list` and `read` are not async and may throw while they check arguments. Because this function
 * is async, such an error still reaches the caller as a rejected promise.
 */
export async function checkFeeds(args: ToolArgs, deps: ToolDeps): Promise<ToolResult> {
  const lang = await deps.uiLanguage()
  const action = readActionArg('check_feeds', args, CHECK_ACTIONS, lang)
  // The arguments that count as unused depend on the action, so this has to follow
  // `readActionArg`.
  const ignored = ignoredArgsText(action, unusedArgs(args, argsOf('check_feeds', action)), lang)
  return withIgnored((action === 'list' ? list : read)(args, deps, lang), ignored)
}

/**
 * An offset of 0 is enough to leave the overview, since only null counts as no offset:
 * `status=unseen` with `offset=0` lists items.
 */
function list(args: ToolArgs, deps: ToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const input = readListInput(args)
  return asksForOverview(input) ? overview(deps, lang) : listItems(input, deps, lang)
}

/**
 * Both texts are trimmed first, so a blank `item` beside a real `digest` is no conflict.
 */
function read(args: ToolArgs, deps: ToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const item = asString(args.item).trim()
  const digest = asString(args.digest).trim()
  if (item && digest) {
    throw toolError(lang, {
      zh: 'action=read 的 item 和 digest 只能传一个：读一篇传 item，读速递传 digest。',
      en: 'action=read takes either item or digest, not both: item to read an article, digest to read a briefing.',
    })
  }
  // With digests handled here, the missing-argument error below arises only when both texts are
  // empty. `readItem` alone gets `args`, for its further options.
  if (digest) return readDigestDay(digest, deps, lang)
  if (!item) throw missingArgError('read', 'item', '{"action":"read","item":"3f9a1c2e"}', lang)
  return readItem(item, args, deps, lang)
}
