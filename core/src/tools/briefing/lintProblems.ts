// The problems that are reported to the model. Each text names the place and says how to mend it.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import { LIST_MARKER, wikiLinkRegExp } from '../../wikiMarkup.ts'
import { UNCATEGORIZED, UNCATEGORIZED_EN } from '../checkFeeds/categories.ts'
import { itemMatchesText, publishedDate } from '../checkFeeds/feedItems.ts'
import type { McpFeedItem } from '../records.ts'
import { McpToolError, pick } from '../toolError.ts'
import { DIGEST_WORDING, WATCH_MAX } from './digest.ts'
import { type Conflict, type Heading, type Section, type Unit, withoutCitations } from './digestSyntax.ts'

/**
 * `fail` lists this many problems and only counts the others, which keeps the error short for a
 * body with many mistakes.
 */
export const PROBLEMS_MAX = 12
/**
 * Counted in code points, without the ellipsis.
 */
const SNIPPET_MAX = 20
/**
 * The messages quote headings, reasons and phrases from here, so that they ask for the same words
 * that the rest of the briefing code uses.
 */
const { zh: ZH, en: EN } = DIGEST_WORDING

/**
 * A problem is built in both languages, and `fail` picks one when it makes the error. The
 * functions below therefore need no language argument.
 */
export type Problem = BothLanguages

/**
 * Throws one error with all the lines, so the model can mend several places before it sends the
 * body again. With 15 problems the first line says 15, numbers 1 to 12 follow, and then a line
 * says that 3 more remain. It throws for an empty list too, so call it only when there is a
 * problem.
 */
export function fail(problems: readonly Problem[], lang: UiLanguage): never {
  // Zero or negative when all problems fit, and the line about the remaining ones is then left
  // out.
  const rest = problems.length - PROBLEMS_MAX
  const lines = [
    {
      zh: `速递没有写入，有 ${problems.length} 处要改：`,
      en: `The briefing was not written; ${problems.length} problem(s) to fix:`,
    },
    ...problems.slice(0, PROBLEMS_MAX).map(({ zh, en }, at) => ({ zh: `${at + 1}. ${zh}`, en: `${at + 1}. ${en}` })),
    ...(rest > 0 ? [{ zh: `（还有 ${rest} 处，先改上面这些）`, en: `(${rest} more; fix the ones above first)` }] : []),
    { zh: '改完把整篇再传一次。', en: 'Fix them and send the whole briefing again.' },
  ]
  throw new McpToolError(lines.map((line) => pick(lang, line)).join('\n'))
}

// The body as a whole

export const hasFrontmatter: Problem = {
  zh: '正文开头写了页头（--- 包起来的那一块）：页头由工具生成，只传正文。',
  en: 'The body starts with frontmatter (the block wrapped in ---): the tool generates the frontmatter, send only the body.',
}

export const nothingToReport: Problem = {
  zh: `这次窗口里没有新的条目，正文只能写一句「${ZH.emptyText}」，不要标题和别的内容。`,
  en: `There are no new items in this window: the body must be just the sentence "${EN.emptyText}", with no headings or anything else.`,
}

export const noOpening: Problem = {
  zh: '开头缺今日总结：第一个二级标题之前先写一段今日总结（带 [[feed:短ID]] 角标）。',
  en: 'The opening summary is missing: before the first level-2 heading, write one paragraph summarizing the day (with [[feed:shortID]] citations).',
}

// Headings

export function strayHeading({ level, title, line }: Heading): Problem {
  // The title needs its own advice: this line is to be deleted, whereas a heading of another level
  // can become body text or a section. The level is not checked further, so a valid level-2
  // heading must not be passed in.
  if (level === 1) {
    return {
      zh: `第 ${line} 行是一级标题「${title}」：正文不要写一级标题（标题由 app 生成），删掉这一行。`,
      en: `Line ${line} is a level-1 heading "${title}": do not write a level-1 heading (the app generates the title); delete this line.`,
    }
  }
  return {
    zh: `第 ${line} 行是 ${level} 级标题「${title}」：速递只用二级标题分节，改成正文或二级标题。`,
    en: `Line ${line} is a level-${level} heading "${title}": a briefing only uses level-2 headings for sections; turn it into body text or a level-2 heading.`,
  }
}

export const repeatedHeading = ({ heading, line }: Section): Problem => ({
  zh: `第 ${line} 行的二级标题「${heading}」重复了：同一个分类只写一节，把两节并起来。`,
  en: `The level-2 heading "${heading}" on line ${line} is a duplicate: write one section per category; merge the two.`,
})

/** `categories` are the names of the user's folders. */
export const unknownCategory = (
  { heading, line }: Section,
  near: string[],
  categories: readonly string[],
): Problem => ({
  zh: `第 ${line} 行的二级标题「${heading}」不是已有分类${nearZh(near)}。二级标题只能写分类名原文（${[...categories, UNCATEGORIZED].join('、')}）或固定节「${ZH.watchHeading}」「${ZH.restHeading}」。`,
  en: `The level-2 heading "${heading}" on line ${line} is not an existing category${nearEn(near)}. Level-2 headings may only be exact category names (${[...categories, UNCATEGORIZED_EN].join(', ')}) or the fixed sections "${EN.watchHeading}" and "${EN.restHeading}".`,
})

// Paragraphs and list items

/** Returns the words that name a unit's place. `number` counts the units of its section from 1. */
export function placeOf({ heading }: Section, { text, list, line }: Unit, number: number): BothLanguages {
  const start = snippet(text)
  return {
    zh: `${heading === null ? '今日总结' : `「${heading}」节`}第 ${number} ${list ? '条' : '段'}（第 ${line} 行「${start}」）`,
    en: `${heading === null ? 'Summary' : `"${heading}"`} ${list ? 'item' : 'paragraph'} ${number} (line ${line} "${start}")`,
  }
}

/**
 * Reduces a unit to the words a reader would see, then cuts it to `SNIPPET_MAX` characters.
 */
export function snippet(text: string): string {
  // Citations go first, so that the link pattern after them meets only the other links. A link
  // keeps what follows its first "|": `[[a|b]]` becomes "b". Without a "|", `indexOf` gives -1 and
  // the slice starts at 0, so the whole inner text stays.
  const plain = withoutCitations(text)
    .replace(wikiLinkRegExp(), (_link, inner: string) => inner.slice(inner.indexOf('|') + 1))
    .replace(LIST_MARKER, '')
    .replace(/\s+/g, ' ')
  // Spreading the string splits it by code points, so the cut can't halve a surrogate pair such as
  // an emoji.
  const characters = [...plain.trim()]
  // Exactly 20 characters stay as they are; with 21, the first 20 are followed by an ellipsis.
  return characters.slice(0, SNIPPET_MAX).join('') + (characters.length > SNIPPET_MAX ? '…' : '')
}

export const restNotOneParagraph = ({ heading, line }: Section): Problem => ({
  zh: `「${heading}」节只写一段话、不用列表（第 ${line} 行起），把剩下的条目并成一句带过。`,
  en: `"${heading}" must be a single paragraph with no list (from line ${line}); fold the remaining items into one passing sentence.`,
})

/**
 * `place` comes from `placeOf` and already holds the line number, so this text and the others that
 * take a place don't add one.
 */
export const noCitation = (place: BothLanguages): Problem => ({
  zh: `${place.zh}没有出处角标：每段至少带一个 [[feed:短ID]]。`,
  en: `${place.en} has no source citation: every paragraph needs at least one [[feed:shortID]].`,
})

/**
 * Counts all units of the section, whether they are list items or paragraphs.
 */
export const watchTooLong = ({ heading, units }: Section): Problem => ({
  zh: `「${heading}」写了 ${units.length} 条，最多 ${WATCH_MAX} 条，删到 ${WATCH_MAX} 条以内。`,
  en: `"${heading}" has ${units.length} items; the limit is ${WATCH_MAX}, cut it down to ${WATCH_MAX} or fewer.`,
})

/**
 * Both texts say in words that there are three reasons, while the reasons themselves come from
 * `DIGEST_WORDING`. Whoever adds or removes one there must change the number here.
 */
export const noReason = (place: BothLanguages): Problem => ({
  zh: `${place.zh}缺理由。理由三选一，用全角括号写在句末：${ZH.watchReasons.join('、')}。`,
  en: `${place.en} is missing a reason. Pick one of the three, in parentheses at the end of the sentence: ${EN.watchReasons.join(', ')}.`,
})

export const severalReasons = (place: BothLanguages, count: number): Problem => ({
  zh: `${place.zh}写了 ${count} 个理由，只留一个。`,
  en: `${place.en} gives ${count} reasons; keep only one.`,
})

export const reasonNotLast = (place: BothLanguages, reason: string): Problem => ({
  zh: `${place.zh}的理由「${reason}」要放在句末。`,
  en: `In ${place.en}, the reason "${reason}" must come at the end of the sentence.`,
})

// Citations

export const emptyCitation = (line: number): Problem => ({
  zh: `第 ${line} 行有个空角标 [[feed:]]：冒号后面填条目短 ID。`,
  en: `Line ${line} has an empty citation [[feed:]]: put the item's short ID after the colon.`,
})

/**
 * `ref` is repeated as it was cited, so the model can search its own text for it.
 */
export const citesNoItem = (line: number, ref: string): Problem => ({
  zh: `第 ${line} 行的角标 [[feed:${ref}]] 找不到条目：短 ID 照抄 check_feeds(action="list") 给的 item。`,
  en: `The citation [[feed:${ref}]] on line ${line} matches no item: copy the short ID from item in check_feeds(action="list").`,
})

/**
 * The matches are formatted once per language, because `itemMatchesText` returns text in a single
 * language.
 */
export const citesSeveralItems = (line: number, ref: string, items: readonly McpFeedItem[]): Problem => ({
  zh: `第 ${line} 行的角标 [[feed:${ref}]] 匹配到多条：${itemMatchesText(items, 'zh')}，照清单抄完整的短 ID。`,
  en: `The citation [[feed:${ref}]] on line ${line} matches several items: ${itemMatchesText(items, 'en')}; copy the full short ID from the list.`,
})

/**
 * The title is included because a short ID alone doesn't tell the model which sentence content is
 * affected.
 */
export const citesDeletedItem = (line: number, ref: string, { title }: McpFeedItem): Problem => ({
  zh: `第 ${line} 行的角标 [[feed:${ref}]]（${title}）用户已经删掉了，换一条或删掉这句。`,
  en: `The citation [[feed:${ref}]] (${title}) on line ${line} was deleted by the user; cite another item or drop the sentence.`,
})

/**
 * `isBackfill` counts an item as old if it was published more than 48 hours before the window's
 * start, and never if it has no publication date. For a window from 7 March 09:00, that means
 * before 5 March 09:00.
 */
export const citesOldItem = (line: number, ref: string, item: McpFeedItem): Problem => ({
  zh: `第 ${line} 行的角标 [[feed:${ref}]]（${item.title}）发布于 ${publishedDate(item)}，是新关注源时补拉进来的老文章，速递不收：换一条或删掉这句。check_feeds 清单里带 old 标记的都是这类。`,
  en: `The citation [[feed:${ref}]] (${item.title}) on line ${line} was published on ${publishedDate(item)}; it is an old article pulled in when a feed was newly followed, and briefings skip those: cite another item or drop the sentence. Items marked old in the check_feeds list are all of this kind.`,
})

/**
 * Windows go by fetch time, so an article published on the day itself is still outside if it was
 * fetched after the window's end. The text speaks of fetching for that reason.
 */
export const citesOutsideWindow = (line: number, ref: string, { title }: McpFeedItem): Problem => ({
  zh: `第 ${line} 行的角标 [[feed:${ref}]]（${title}）不在这次速递的窗口里：只能引用 check_feeds(action="read", digest=…) 给出的素材时间范围内拉到的条目。`,
  en: `The citation [[feed:${ref}]] (${title}) on line ${line} is outside this briefing's window: cite only items fetched within the material time range given by check_feeds(action="read", digest=…).`,
})

// Links to pages

export const unknownTopic = (line: number, link: string, near: string[]): Problem => ({
  zh: `第 ${line} 行的链接 [[${link}]] 不是研究主题${nearZh(near)}。双方括号只用来链研究主题；不是主题就去掉方括号写成普通文字。`,
  en: `The link [[${link}]] on line ${line} is not a research topic${nearEn(near)}. Double brackets are only for research topics; otherwise drop the brackets and write plain text.`,
})

/**
 * The phrase is rebuilt in the language of the conflict sentence, not that of the message, so both
 * texts quote the body's wording. The similar names get the quotation marks of each language
 * before they are joined.
 */
export function unknownSummary(line: number, { lang, title }: Conflict, near: string[]): Problem {
  const phrase = DIGEST_WORDING[lang].conflict(title)
  return {
    zh: `第 ${line} 行「${phrase}」：《${title}》不是哪个研究主题下的总结${nearZh(near.map((name) => `《${name}》`))}。指不到具体一篇就别写这句。`,
    en: `Line ${line} "${phrase}": "${title}" is not a summary under any research topic${nearEn(near.map((name) => `"${name}"`))}. If you cannot point to a specific summary, leave this sentence out.`,
  }
}

/**
 * Brings its own leading comma and returns an empty string for no names, so callers can put it
 * right before a full stop.
 */
function nearZh(names: string[]): string {
  return names.length > 0 ? `，相近的有：${names.join('、')}` : ''
}

/**
 * Works like `nearZh`: two names give "; close matches: A, B", and none leave the sentence
 * unchanged.
 */
function nearEn(names: string[]): string {
  return names.length > 0 ? `; close matches: ${names.join(', ')}` : ''
}
