// Shared by the actions of `manage_topics`: the snapshot of all topics, the rules for a new one, and the receipt for
// several.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import { ILLEGAL_TITLE_CHARS, isReservedPageName, isUnsortedTopic } from '../../wiki/titleRules.ts'
import { asString, type ToolResult } from '../args.ts'
import { loadWorld, type TopicWorld } from '../browseTopics/topicWorld.ts'
import { topicStatusValue } from '../browseTopics/vocabulary.ts'
import { inTurn } from '../inTurn.ts'
import {
  type ChangingUse,
  matchByName,
  type NameMatch,
  norm,
  unlessOtherIsNamed,
  unmatchedText,
} from '../matchByName.ts'
import { pagesToChange } from '../pagesToChange.ts'
import type { McpBook, TopicRef, TopicStatus, WikiPageInfo } from '../records.ts'
import { countStatus, joinNotes } from '../resultRows.ts'
import type { AppToolDeps } from '../toolDeps.ts'
import { McpToolError, pick, toolError } from '../toolError.ts'

/**
 * Used when `topicStatusValue` gives back a falsy value for the call's status.
 */
const DEFAULT_TOPIC_STATUS: TopicStatus = '未解答'

/**
 * Also the answer for an empty name. `validateTopicName` puts the text in the middle of its own
 * sentence, so it ends without a full stop.
 */
const TOPIC_NAME_RULE = {
  zh: '主题名不能包含 / \\ : * ? " < > | ，也不能以 . 开头',
  en: 'a topic name cannot contain / \\ : * ? " < > | or start with .',
}

export interface Topic extends TopicRef {
  name: string
  /** The sources of the library, in its order. */
  books: readonly McpBook[]
}

/**
 * A snapshot for one turn. Only `refs` is kept up to date within it, by `addTopic`; `topics`,
 * `scopes` and `scopesOfBook` stay as they were loaded.
 */
export interface WorldOfTopics extends TopicWorld {
  pages: readonly WikiPageInfo[]
  refs: Topic[]
  lang: UiLanguage
}

/**
 * Reads the topics and runs the job in one turn, so that no other call changes them. `names` must
 * include all names that the job looks up or creates.
 */
export function withTopicWorld<Result>(
  deps: AppToolDeps,
  lang: UiLanguage,
  names: readonly string[],
  job: (world: WorldOfTopics) => Promise<Result>,
): Promise<Result> {
  // The snapshot is loaded inside the turn, not before it. Otherwise a call that runs earlier in
  // the queue could change the topics after they were read, and the job would check names against
  // old data.
  return inTurn(async () => job(await loadTopicWorld(deps, lang, names)))
}

async function loadTopicWorld(deps: AppToolDeps, lang: UiLanguage, names: readonly string[]): Promise<WorldOfTopics> {
  const world = await loadWorld(deps, () => pagesToChange(names, deps.listWikiPages))
  // Ids are found by the exact name, without `norm`. If two rows had the same name, the later one
  // would win.
  const rowIds = new Map(world.topics.map(({ name, id }) => [name, id]))
  // Scopes without a question are left out, so no action can match or change them. A topic without
  // a row of its own stays in the list, with `topicId` null.
  const refs = world.scopes.flatMap(({ name, question, books }) =>
    question ? [{ name, rel: question.rel, topicId: rowIds.get(name) ?? null, books }] : [],
  )
  return { ...world, pages: world.pages ?? [], refs, lang }
}

export const topicName = ({ name }: Topic): string => name

export function unmatchedTopicText(name: string, match: NameMatch<Topic>, lang: UiLanguage): string {
  return unmatchedText(lang, pick(lang, { zh: '主题', en: 'topic' }), name, match, topicName)
}

/**
 * For callers that cannot go on without the topic. `matchTopic` applies the same rules but returns
 * the miss, so that its caller can decide what to do with it.
 */
export function resolveTopicRef(name: string, world: WorldOfTopics, use: ChangingUse): Topic {
  const found = matchTopic(name, world, use)
  if (found.hit) return found.hit
  throw new McpToolError(unmatchedTopicText(name, found, world.lang))
}

export function matchTopic(name: string, { refs, pages, books }: WorldOfTopics, use: ChangingUse): NameMatch<Topic> {
  const found = matchByName(use, name, refs, topicName)
  // "Unsorted" means the sources without a topic, never a topic "Unsorted thoughts". And a call that moves the page
  // "Sleep" does not mean the topic "Sleep and dreams".
  const others = use === 'move' ? [...pages, ...books].map(({ title }) => title) : []
  // Adding the name itself to the others makes `unlessOtherIsNamed` turn any inexact hit into a
  // mere candidate. A topic whose name equals the query after `norm` is still hit.
  return unlessOtherIsNamed(found, name, topicName, isUnsortedTopic(name) ? [...others, name] : others)
}

/** Returns the sources that are in no other topic. */
export function soleTopicBooks(topic: Topic, { scopesOfBook }: TopicWorld): McpBook[] {
  // The topic's own scope is the one that is counted, so a length of 1 means no other. A source
  // without an entry in the map is left out too.
  return topic.books.filter(({ id }) => scopesOfBook.get(id)?.length === 1)
}

/**
 * Throws at the first broken rule. `renamed` must be the very object from `refs`, because it is
 * recognised by identity; with a copy, a topic could not change "sleep" to "Sleep", as its own old
 * name would count as taken.
 */
export function validateTopicName(name: string, { refs, pages, lang }: WorldOfTopics, renamed?: Topic): void {
  const rule = brokenNameRule(name)
  if (rule) {
    throw toolError(lang, {
      zh: `主题名「${name}」不合法：${rule.zh}。换一个名字再试。`,
      en: `Invalid topic name "${name}": ${rule.en}. Try another name.`,
    })
  }
  if (refs.some((other) => other !== renamed && norm(other.name) === norm(name))) {
    throw toolError(lang, {
      zh: `已有主题叫「${name}」，换一个名字，或者直接把东西 move 进已有的那个。`,
      en: `A topic named "${name}" already exists. Pick another name, or move the items into the existing one.`,
    })
  }
  // Pages of the type `question` do not count here; names of topics are compared by the check
  // above.
  if (pages.some(({ title, type }) => type !== 'question' && norm(title) === norm(name))) {
    throw toolError(lang, {
      zh: `已有页面叫「${name}」，主题不能同名，否则指向它的链接会改指主题。换一个名字再试。`,
      en: `A page named "${name}" already exists, and its links would lead to the topic. Try another name.`,
    })
  }
}

function brokenNameRule(name: string): BothLanguages | null {
  // The category Cc holds tabs, carriage returns and line feeds, but not the line and paragraph
  // separators U+2028 and U+2029, so these are listed separately.
  if (/[\p{Cc}\u2028\u2029]/u.test(name))
    return { zh: '主题名不能包含换行等控制字符', en: 'a topic name cannot contain a line break or a control character' }
  if (name === '' || name.startsWith('.') || ILLEGAL_TITLE_CHARS.test(name)) return TOPIC_NAME_RULE
  if (isUnsortedTopic(name))
    return { zh: '这个名字留给不在任何主题里的原文', en: 'this name is reserved for the sources in no topic' }
  if (isReservedPageName(name))
    return { zh: '这个名字留给知识库的说明文件', en: "this name is reserved for the wiki's guide file" }
  return null
}

/**
 * Each run of whitespace becomes one blank, so an intro of several lines is stored as one, and an
 * intro of blanks alone counts as missing. The error says that nothing was changed, so call this
 * before the first write.
 */
export function requireIntro(value: unknown, verb: 'create' | 'move', lang: UiLanguage): string {
  const intro = asString(value).replace(/\s+/g, ' ').trim()
  if (intro) return intro
  throw toolError(lang, {
    zh: `${verb} 新建主题要传 intro：一到三句话写这个主题研究什么问题、关注什么、不关注什么，会记进「主题介绍」文档，以后对照订阅新内容时用。本次没有动任何东西。`,
    en: `Creating a topic with ${verb} requires intro: one to three sentences on what question this topic explores, what it covers and what it does not. It is recorded in the topic intro file (主题介绍.md) and used later to match new feed items. Nothing was changed.`,
  })
}

/** Checks the call's `intro` and `status`, creates the topic, and adds it to the snapshot. */
export async function addTopic(
  given: { name: string; intro: unknown; status: unknown },
  verb: 'create' | 'move',
  world: WorldOfTopics,
  deps: AppToolDeps,
): Promise<{ topic: Topic; status: TopicStatus }> {
  const { lang } = world
  // The intro, name and status are handled before `createTopic`, so a refused call leaves no
  // half-made topic behind.
  const intro = requireIntro(given.intro, verb, lang)
  validateTopicName(given.name, world)
  const status = topicStatusValue(given.status, lang) || DEFAULT_TOPIC_STATUS
  // `name` and `books` come after the spread, so they win over fields of the same name in the
  // result of `createTopic`. A new topic starts without sources.
  const topic = { ...(await deps.createTopic(given.name, status, intro)), name: given.name, books: [] }
  // Later items of the same job see the new topic: a second "Sleep" in one batch is refused as a
  // duplicate. If `createTopic` rejects, this line is not reached and the snapshot stays true.
  world.refs.push(topic)
  return { topic, status }
}

/**
 * Actions add their own facts to a row. A failed row needs a `reason`, since the note of
 * `batchReceipt` sends the model there.
 */
export interface ReceiptRow {
  topic: string
  status: 'created' | 'updated' | 'deleted' | 'failed'
  [fact: string]: unknown
}

export function batchReceipt(
  action: string,
  rows: readonly ReceiptRow[],
  { verb, note }: { verb: BothLanguages; note: BothLanguages },
  lang: UiLanguage,
): ToolResult {
  const failed = countStatus(rows, 'failed')
  // Every status but `failed` counts as done: five rows with two failed give three done.
  const done = rows.length - failed
  const failedNote = pick(lang, {
    zh: '标 failed 的照 reason 处理（名字不命中时 reason 里有相近的，照着问用户），别的不用重做。',
    en: 'Handle rows marked failed according to their reason (for unmatched names it lists close ones — ask the user); the others need no retry.',
  })
  return {
    action,
    results: rows,
    summary: pick(lang, {
      zh: `${rows.length} 个里${verb.zh} ${done} 个、失败 ${failed} 个。`,
      en: `Of ${rows.length}: ${done} ${verb.en}, ${failed} failed.`,
    }),
    note: joinNotes(pick(lang, note), failed > 0 && failedNote),
  }
}
