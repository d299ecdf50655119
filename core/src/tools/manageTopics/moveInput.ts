// Finds out what an item of a move is: a link, a file, a source, a feed item or a page. Changes nothing.

import { ownedByTopic } from '../../wiki/pageTypes.ts'
import { isHttpUrl, isRsshubRoute } from '../args.ts'
import { MATCHES_NAMED_MAX } from '../checkFeeds/feedItems.ts'
import { ambiguousText, isNamed, matchByName, norm, unmatchedText } from '../matchByName.ts'
import { pagesToChange } from '../pagesToChange.ts'
import type { ImportInput, McpBook, McpFeedItem } from '../records.ts'
import { bookShortId, FEED_ITEM_SHORT_ID_LENGTH } from '../shortIds.ts'
import type { AppToolDeps } from '../toolDeps.ts'
import { joinNames, McpToolError, pick, toolError } from '../toolError.ts'
import { type LibraryThing, pageNoun } from './filing.ts'
import type { WorldOfTopics } from './topics.ts'

/**
 * Accepts a leading slash or a drive letter followed by either slash: "/a.pdf", "C:\a.pdf" and
 * "c:/a.pdf" match, "C:a.pdf" does not.
 */
const FULL_PATH = /^(?:\/|[a-z]:[\\/])/i
/** The application reads files by their full path only. */
const PARTIAL_PATH = /^(?:~|\.\.?)[\\/]/
/**
 * Needs at least one character after "b_". A bare "b_" would leave an empty prefix, which every
 * source id starts with.
 */
const SOURCE_SHORT_ID = /^b_./i
/**
 * Four or more Latin letters, digits or hyphens. A title with a space or a Chinese character never
 * matches, so it causes no feed lookup.
 */
const SHORT_ID_LIKE = /^[a-z\d-]{4,}$/i

/** One item of the call. */
export type MoveInput =
  { kind: 'inLibrary'; thing: LibraryThing; remark?: string } | { kind: 'feedItem'; item: McpFeedItem } | ImportInput

const KNOWN_LINK = {
  zh: '这个链接已经在库里了，本次只改了归属',
  en: 'This link is already in the library; only its topic was changed',
}

const titleOf = ({ title }: { title: string }) => title

/** Throws if the input matches nothing or several things. */
export async function classifyMoveInput(input: string, world: WorldOfTopics, deps: AppToolDeps): Promise<MoveInput> {
  // The checks go from recognizable forms to free text. Titles come last, because any string could
  // be one.
  if (isRsshubRoute(input)) {
    throw toolError(world.lang, {
      zh: 'rsshub:// 是订阅源的路由，不是一篇内容；要关注这个源用 manage_feeds 的 follow',
      en: 'rsshub:// is a feed route, not a piece of content; to follow this feed use manage_feeds follow',
    })
  }
  if (isHttpUrl(input)) {
    // A link whose source is already in the library is treated as that source, so it is moved and
    // not imported a second time.
    const known = await deps.findBookBySourceUrl(input)
    return known
      ? { kind: 'inLibrary', thing: known, remark: pick(world.lang, KNOWN_LINK) }
      : { kind: 'url', value: input }
  }
  // Only the form of the path is tested; whether the file exists is not checked here.
  if (FULL_PATH.test(input)) return { kind: 'file', value: input }
  // Rejected here with its own message; "~/a.pdf" or "../a.pdf" would otherwise be searched for as
  // a title.
  if (PARTIAL_PATH.test(input)) {
    throw toolError(world.lang, {
      zh: '本机文件要传完整路径，不能以 ~ 或 ./ 开头',
      en: 'A local file needs its full path, not one that begins with ~ or ./',
    })
  }
  if (SOURCE_SHORT_ID.test(input)) return { kind: 'inLibrary', thing: findBookByShortId(input, world) }
  // A feed item wins over a title that merely resembles the input. If no item has this id, the
  // input is still tried as a title.
  const item = mayBeFeedItem(input, world) ? await findFeedItem(input, world, deps) : undefined
  return item ? { kind: 'feedItem', item } : findByTitle(input, world, deps)
}

function findBookByShortId(input: string, world: WorldOfTopics): McpBook {
  // Both sides are lowercased, so "B_3F" finds a source whose id begins with "3f".
  const prefix = input.slice('b_'.length).toLowerCase()
  const books = world.books.filter(({ id }) => id.toLowerCase().startsWith(prefix))
  // The first two matches are enough to tell none, one and several apart.
  const [book, another] = books
  if (!book) {
    throw toolError(world.lang, {
      zh: `没有短 ID 为「${input}」的资料。用 browse_topics 重新列一次，照清单里的 book_id 再传。`,
      en: `No source with short ID "${input}". List again with browse_topics and pass the book_id from that list.`,
    })
  }
  if (!another) return book
  const matches = joinNames(world.lang, firstOf(sourceLabels(books, world)))
  throw toolError(world.lang, {
    zh: `短 ID「${input}」匹配到多份资料：${matches}。照清单里的完整短 ID 再传一次。`,
    en: `Short ID "${input}" matches several sources: ${matches}. Pass the full short ID from the list again.`,
  })
}

/** Some item's id may begin with "1984", so a number or a title does not count as the start of a short id. */
function mayBeFeedItem(input: string, { books, pages }: WorldOfTopics): boolean {
  if (!SHORT_ID_LIKE.test(input)) return false
  // At full length the input is looked up as an id without comparing titles, even if it consists
  // of digits only.
  if (input.length >= FEED_ITEM_SHORT_ID_LENGTH) return true
  // A shorter input needs a character that is not a digit and must not equal a title in the
  // library. "1984" is refused at once, and "dune" is refused if a source or a page owned by a
  // topic is called "Dune".
  return /\D/.test(input) && ![...books, ...pages.filter(ownedByTopic)].some(({ title }) => norm(title) === norm(input))
}

async function findFeedItem(
  input: string,
  { lang }: WorldOfTopics,
  deps: AppToolDeps,
): Promise<McpFeedItem | undefined> {
  const items = await deps.findFeedItemsByIdPrefix(input.toLowerCase())
  // No match gives undefined, which sends the caller on to the titles. Several matches throw,
  // since picking one could import the wrong item.
  if (items.length <= 1) return items[0]
  const titles = joinNames(lang, firstOf(items.map(titleOf)))
  throw toolError(lang, {
    zh: `短 ID「${input}」匹配到多条订阅条目：${titles}。照 check_feeds 清单里的完整短 ID 再传一次。`,
    en: `Short ID "${input}" matches several feed items: ${titles}. Pass the full short ID from the check_feeds list again.`,
  })
}

/** Prefers a source with this exact title, then a page whose title matches or contains it, then a source. */
async function findByTitle(input: string, world: WorldOfTopics, deps: AppToolDeps): Promise<MoveInput> {
  const { books, lang } = world
  const sourceNoun = pick(lang, { zh: '原文', en: 'source' })
  const namesakes = books.filter(({ title }) => norm(title) === norm(input))
  // Sources with the same title can be told apart only by id, so the error lists each one with its
  // short id.
  if (namesakes.length > 1)
    throw new McpToolError(ambiguousText(lang, sourceNoun, input, firstOf(sourceLabels(namesakes, world))))
  if (namesakes[0]) return { kind: 'inLibrary', thing: namesakes[0] }

  // `world.pages` may lack a page that another program has just written, since it was checked for the topics only.
  const pages = await pagesToChange([input], deps.listWikiPages)
  // Pages that do not belong to a topic themselves are left out, so they can be neither matched
  // nor suggested.
  const ownPages = pages.filter(ownedByTopic)
  const amongPages = matchByName('move', input, ownPages, titleOf)
  if (amongPages.hit) return { kind: 'inLibrary', thing: amongPages.hit }
  const pageMiss = unmatchedText(
    lang,
    pick(lang, { zh: '总结 / 概念 / 实体', en: 'summary / concept / entity page' }),
    input,
    amongPages,
    titleOf,
    (page) => pick(lang, { zh: `${page.title}（${pageNoun(page).zh}）`, en: `${page.title} (${pageNoun(page).en})` }),
  )
  // Only pages that the name can mean count here, not similar ones, of which a large wiki always has some.
  const isInPageTitles = ownPages.some(({ title }) => isNamed('write', input, title))
  // The input fits a page title but gave no single hit. Stopping here keeps the search below from
  // moving a source when a page may have been meant.
  if (isInPageTitles) throw new McpToolError(pageMiss)

  const amongSources = matchByName('move', input, books, titleOf)
  if (amongSources.hit) return { kind: 'inLibrary', thing: amongSources.hit }
  const sourceMiss = unmatchedText(lang, sourceNoun, input, amongSources, titleOf)
  // Page suggestions are dropped when several sources fit the input, since those are the likelier
  // meaning. Otherwise the near misses of both kinds are reported together.
  const misses = [
    ...(amongPages.candidates.length > 0 && !amongSources.isAmbiguous ? [pageMiss] : []),
    ...(amongSources.candidates.length > 0 ? [sourceMiss] : []),
  ]
  if (misses.length > 0) throw new McpToolError(misses.join(pick(lang, { zh: '。', en: '. ' })))
  throw toolError(lang, {
    zh: `不认识的输入：「${input}」。可以是订阅条目短 ID（抄自 check_feeds）、链接、本机文件路径、原文标题或短 ID（b_ 开头），或总结 / 概念 / 实体标题`,
    en: `Unrecognized input "${input}". It can be a feed item short ID (copied from check_feeds), a link, a local file path, a source title or short ID (starting with b_), or a summary / concept / entity page title`,
  })
}

/**
 * The short id comes first, in the form that the next call can pass as an item.
 */
function sourceLabels(books: readonly McpBook[], { lang }: WorldOfTopics): string[] {
  return books.map(({ id, title }) => bookShortId(id) + pick(lang, { zh: `（${title}）`, en: ` (${title})` }))
}

function firstOf(names: readonly string[]): readonly string[] {
  // The mark is added only when names were cut off; a list of exactly `MATCHES_NAMED_MAX` names is
  // returned whole.
  return names.length > MATCHES_NAMED_MAX ? [...names.slice(0, MATCHES_NAMED_MAX), '…'] : names
}
