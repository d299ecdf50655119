// The action `follow`. A target is a name from the directory, the address of a site or a feed, or a route.

import { forEachAtOnce } from '../../forEachAtOnce.ts'
import type { UiLanguage } from '../../language.ts'
import {
  asString,
  boolArg,
  isHttpUrl,
  isRsshubRoute,
  listArg,
  missingArgError,
  type ToolArgs,
  type ToolResult,
} from '../args.ts'
import { isUncategorized } from '../checkFeeds/categories.ts'
import { inTurn } from '../inTurn.ts'
import { closest, matchByName, norm, unmatchedText } from '../matchByName.ts'
import type { McpFeed, McpFeedFolder } from '../records.ts'
import { countStatus, type FailedRow, failure, joinNotes } from '../resultRows.ts'
import type { AppToolDeps } from '../toolDeps.ts'
import { joinNames, type McpToolError, pick, toolError } from '../toolError.ts'
import {
  type EnsuredFolder,
  ensureFeedFolder,
  feedNoun,
  folderNamed,
  loadSubscriptions,
  newlyCreatedText,
} from './subscriptions.ts'

/**
 * Bounds how many targets of one call are resolved and followed at the same time, since each may
 * have to wait for a site.
 */
const FOLLOW_CONCURRENCY = 3

/**
 * Shared by both receipts. It is left out when no first fetch succeeded, since there are then no
 * seen items to speak of.
 */
const FIRST_FETCH_SEEN_NOTE = {
  zh: '**首次拉到的按已看处理、不算更新**——别接着说「订阅成功但没有更新」，想看这些内容就用 check_feeds（action=list）传 feed 列清单。',
  en: '**Items from the first fetch are treated as seen and do not count as updates**, so don\'t follow up with "subscribed, but there are no updates". To see them, call check_feeds with action=list and feed to list them.',
}

type Candidates = ReadonlyArray<{ url: string; title?: string | undefined }>

/**
 * What became of one target. Only "followed" changes the subscriptions; "choose" and "exists"
 * leave them as they were.
 */
type Outcome =
  | { status: 'choose'; candidates: Candidates }
  | { status: 'exists'; feed: string }
  | {
      status: 'followed'
      feed: string
      site: string | undefined
      first_fetch_items: number
      /**
       * Set when the feed was added but its first fetch failed. The status stays "followed", so
       * such a row is not counted among the failed ones.
       */
      first_fetch_error?: string
    }

type FollowRow = { target: string } & (Outcome | FailedRow)

/**
 * Settles the category before any target is touched, then resolves each target to an address and
 * follows it. A lone target lets its error reach the caller, while in a batch each error becomes a
 * row, so that the other targets still go through.
 */
export async function followFeeds(args: ToolArgs, deps: AppToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const targets = listArg(args.targets, args.target)
  const [first] = targets
  if (!first) throw missingArgError('follow', 'targets', '{"action":"follow","targets":["https://example.com"]}', lang)
  const { feeds, folders } = await loadSubscriptions(deps)
  const category = asString(args.category).trim()
  // An empty category and the names for "uncategorized" never count as new. An unknown name stops
  // the whole call below unless new_category is set, so a misspelt category does not become a
  // folder.
  const isNewCategory = category !== '' && !isUncategorized(category) && !folderNamed(category, folders)
  if (isNewCategory && !boolArg(args.new_category)) throw unknownCategoryError(category, folders, lang)

  // The new category is created by the first target that needs it, so that a call that follows nothing leaves none.
  let ensuring: Promise<EnsuredFolder> | undefined
  // The targets run at once but share one promise: ??= stores it before anything is awaited, so
  // with three targets the first starts the creation and the other two wait for the same folder.
  // Only the folder step takes a turn. The follow with its first fetch comes after it, because a
  // turn must not wait for the network.
  async function followAt(url: string) {
    if (category)
      ensuring ??= inTurn(async () => ensureFeedFolder(category, await deps.listFeedFolders(), deps.createFeedFolder))
    // If creating the folder failed, the await throws here and the feed is not followed, rather
    // than landing outside the wanted category. Without a category there is nothing to await and
    // the folder id is undefined.
    return deps.followFeed(url, (await ensuring)?.folder?.id)
  }

  // A second target with the same address waits for the first, and gets the same error.
  const byUrl = new Map(feeds.map((feed) => [norm(feed.url), Promise.resolve<{ title: string }>(feed)]))
  async function followTarget(target: string): Promise<Outcome> {
    // A string is the one address to follow; anything else is the list of candidates, and the
    // target ends there without creating the category.
    const found = await resolveFollowTarget(target, feeds, deps, lang)
    if (typeof found !== 'string') return { status: 'choose', candidates: found }
    const earlier = byUrl.get(norm(found))
    if (earlier) return { status: 'exists', feed: (await earlier).title || target }
    const following = followAt(found)
    // Nothing is awaited between the lookup in byUrl and this line, so two targets with one
    // address cannot both miss the map. If a name and its own address are passed together, one is
    // followed and the other reports "exists" with the title that the first one got. An await in
    // between would allow the feed to be followed twice.
    byUrl.set(norm(found), following)
    const { title, siteUrl, itemCount, fetchError } = await following
    const followed = {
      status: 'followed' as const,
      feed: title,
      site: siteUrl || undefined,
      first_fetch_items: itemCount,
    }
    return fetchError ? { ...followed, first_fetch_error: fetchError } : followed
  }

  // Arguments are evaluated from left to right, so ensuring is read only after followTarget has
  // had the chance to set it.
  if (targets.length === 1) return singleReceipt(await followTarget(first), await ensuring, lang)
  const rows: FollowRow[] = []
  await forEachAtOnce(targets.entries(), FOLLOW_CONCURRENCY, async ([at, target]) => {
    // The targets may finish in any order; storing by index keeps the rows in the order in which
    // they were passed.
    rows[at] = { target, ...(await followTarget(target).catch(failure)) }
  })
  // If the category could not be created, the rows already report the error.
  return batchReceipt(rows, await ensuring?.catch(() => undefined), lang)
}

/** Returns the feed's address, or several from which the user must choose. */
async function resolveFollowTarget(
  target: string,
  feeds: readonly McpFeed[],
  deps: AppToolDeps,
  lang: UiLanguage,
): Promise<string | Candidates> {
  // Routes and addresses are recognised by their form, and whatever remains is looked up as a
  // name. A route goes back as it is, without a search for feeds on a site.
  if (isRsshubRoute(target)) return target
  if (isHttpUrl(target)) {
    // A followed feed needs no request to the site, which may be down.
    if (feeds.some(({ url }) => norm(url) === norm(target))) return target
    const found = await deps.discoverFeed(target)
    // One candidate is no choice, so the user is asked only from two on; otherwise feedUrl is
    // taken.
    if (found) return found.candidates && found.candidates.length > 1 ? found.candidates : found.feedUrl
    throw toolError(lang, {
      zh: `打得开「${target}」但找不到订阅地址：这个站点没有公开 RSS。可以让用户试试 rsshub:// 路由，或者直接给一个 RSS 直链。`,
      en: `"${target}" opens, but no feed address was found: the site has no public RSS. The user can try an rsshub:// route, or provide a direct RSS link.`,
    })
  }

  type Named = { title: string; url: string }
  const titleOf = ({ title }: Named) => title
  const directory = await deps.listFeedDirectory()
  const inDirectory = matchByName<Named>('write', target, directory, titleOf)
  // The followed feeds are searched as well, so that the name of a feed outside the directory
  // resolves to its address, which followTarget then reports as "exists".
  const amongFollowed = matchByName<Named>('write', target, feeds, titleOf)
  // A feed with exactly this name is preferred to one whose name only contains it, whether followed or not.
  const hits = [inDirectory.hit, amongFollowed.hit].filter((feed) => feed !== undefined)
  // For the target "Ice", a followed feed "Ice" wins over the directory's "Ice Weekly". If neither
  // title is equal to the target, the directory's hit wins, as it stands first in hits.
  const hit = hits.find(({ title }) => norm(title) === norm(target)) ?? hits[0]
  if (hit) return hit.url
  // Suggestions come from the directory if it has some, else from the followed feeds. Inside this
  // function the name hides the imported function closest.
  const closest = inDirectory.candidates.length > 0 ? inDirectory : amongFollowed
  const unmatched = unmatchedText(lang, feedNoun(lang), target, closest, titleOf)
  throw toolError(lang, {
    zh: `${unmatched}。用户手里有网站链接或 RSS 地址的话，把地址直接放进 targets。`,
    en: `${unmatched}. If the user has a site link or RSS URL, put that address in targets directly.`,
  })
}

/**
 * Thrown before any target is resolved, which is why the text can say that nothing was followed.
 * It names all existing categories, so that the model can correct the call without listing them
 * first.
 */
function unknownCategoryError(category: string, folders: readonly McpFeedFolder[], lang: UiLanguage): McpToolError {
  const names = folders.map(({ name }) => name)
  const close = joinNames(
    lang,
    closest(category, names, (name) => name),
  )
  const all = joinNames(lang, names)
  return toolError(lang, {
    zh: `用户还没有叫「${category}」的分类，本次一个都没有关注。${close && `相近的有：${close}。`}用户已有的分类：${all || '还没有'}。放进已有分类就改填它的名字；用户没说放哪就去掉 category（进「未分类」）；用户明确要建这个新分类，才带 new_category: true 再调一次。`,
    en: `The user has no category named "${category}"; nothing was followed. ${close && `Close matches: ${close}. `}The user's categories: ${all || 'none yet'}. To use an existing one, pass its name; if the user didn't say where, drop category (they go to Uncategorized); only if the user explicitly wants this new category, call again with new_category: true.`,
  })
}

/**
 * Returns an empty string when no folder was used, so the receipts can insert it without a check.
 * The text begins with a comma because it continues their sentence.
 */
function inCategoryText(ensured: EnsuredFolder | undefined, lang: UiLanguage): string {
  if (!ensured?.folder) return ''
  const { name } = ensured.folder
  const placed = pick(lang, { zh: `，放进了分类「${name}」`, en: `, in category "${name}"` })
  return placed + newlyCreatedText(ensured.created, lang)
}

/**
 * The first two cases return early, which leaves only the "followed" outcome for the rest. They
 * name no category, since no feed was put into one by this call.
 */
function singleReceipt(outcome: Outcome, ensured: EnsuredFolder | undefined, lang: UiLanguage): ToolResult {
  const receipt = { action: 'follow', ...outcome }
  if (outcome.status === 'choose') {
    const note = pick(lang, {
      zh: '这个站点有几个订阅地址，所以还没有关注。把候选念给用户，再把选中的地址放进 targets。',
      en: 'This site has several feed addresses, so nothing was followed. Read the candidates to the user, then pass the chosen address in targets.',
    })
    return { ...receipt, note }
  }
  if (outcome.status === 'exists') {
    const note = pick(lang, {
      zh: `已经关注过了，名字是「${outcome.feed}」，没有重复添加。看它的更新用 check_feeds。`,
      en: `Already followed as "${outcome.feed}"; it was not added again. Use check_feeds to see its updates.`,
    })
    return { ...receipt, note }
  }
  const inCategory = inCategoryText(ensured, lang)
  // With an error the note leaves out the number of items, which the user could take for a feed
  // that has published nothing.
  const { first_fetch_error: error } = outcome
  if (error) {
    const note = pick(lang, {
      zh: `已关注「${outcome.feed}」${inCategory}，但首次拉取失败：${error}。它之后会自动重试；把原因告诉用户，别说它没有更新。`,
      en: `Now following "${outcome.feed}"${inCategory}, but the first fetch failed: ${error}. It will be retried automatically; tell the user the reason, and do not say that it has no updates.`,
    })
    return { ...receipt, category: ensured?.folder?.name, note }
  }
  const note = pick(lang, {
    zh: `已关注「${outcome.feed}」${inCategory}，首次拉到 ${outcome.first_fetch_items} 篇往期文章。${FIRST_FETCH_SEEN_NOTE.zh}`,
    en: `Now following "${outcome.feed}"${inCategory}; the first fetch pulled ${outcome.first_fetch_items} past articles. ${FIRST_FETCH_SEEN_NOTE.en}`,
  })
  return { ...receipt, category: ensured?.folder?.name, note }
}

function batchReceipt(rows: readonly FollowRow[], ensured: EnsuredFolder | undefined, lang: UiLanguage): ToolResult {
  const followed = countStatus(rows, 'followed')
  const exists = countStatus(rows, 'exists')
  const choose = countStatus(rows, 'choose')
  const failed = countStatus(rows, 'failed')
  const inCategory = inCategoryText(ensured, lang)
  const chooseNote = pick(lang, {
    zh: '标 choose 的有几个订阅地址，还没有关注：把候选念给用户，再把选中的地址放进 targets。',
    en: 'Rows marked choose have several feed addresses and were not followed: read the candidates to the user, then put the chosen address in targets.',
  })
  const failedNote = pick(lang, {
    zh: '标 failed 的照 reason 处理，别的不用重做。',
    en: 'Handle rows marked failed according to their reason; the others need no retry.',
  })
  // These rows are part of followed above. With 3 followed and 1 of them unfetched, both notes
  // appear; with 2 and 2, the note on seen items is dropped, since no first fetch brought any.
  const unfetched = rows.filter((row) => row.status === 'followed' && row.first_fetch_error).length
  const unfetchedNote = pick(lang, {
    zh: '带 first_fetch_error 的已经关注，但首次拉取失败，之后会自动重试：把原因告诉用户。',
    en: 'Rows with first_fetch_error are followed, but their first fetch failed; it will be retried automatically. Tell the user the reason.',
  })
  return {
    action: 'follow',
    category: ensured?.folder?.name,
    category_created: ensured?.created || undefined,
    results: rows,
    summary: pick(lang, {
      zh: `${rows.length} 个里新关注 ${followed} 个${inCategory}；已关注过 ${exists} 个、要选地址 ${choose} 个、失败 ${failed} 个。`,
      en: `Of ${rows.length}: ${followed} newly followed${inCategory}; ${exists} already followed, ${choose} need an address chosen, ${failed} failed.`,
    }),
    note: joinNotes(
      choose > 0 && chooseNote,
      failed > 0 && failedNote,
      unfetched > 0 && unfetchedNote,
      followed > unfetched && pick(lang, FIRST_FETCH_SEEN_NOTE),
    ),
  }
}
