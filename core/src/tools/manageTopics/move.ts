// The action `move`: moves things into a topic, or removes sources from theirs. It is also the assistant's only way to
// import anything into the library. Every item gets a row. If one fails, the others are still moved.

import type { UiLanguage } from '../../language.ts'
import { isUnsortedTopic } from '../../wiki/titleRules.ts'
import { asString, asStringArray, boolArg, requiredArg, type ToolArgs, type ToolResult } from '../args.ts'
import { argsOf } from '../defs/catalogue.ts'
import { matchByName, norm } from '../matchByName.ts'
import type { WikiPageInfo } from '../records.ts'
import { refuseUnusedArgs } from '../refuseUnusedArgs.ts'
import { capResultRows, countStatus, joinNotes, RESULT_ROWS_MAX } from '../resultRows.ts'
import type { AppToolDeps } from '../toolDeps.ts'
import { joinNames, type McpToolError, pick, toolError } from '../toolError.ts'
import { MOVE_STATUS, type Move, type MoveRow, targetName } from './filing.ts'
import { carry, fromTopicNote, resolveFromTopic, sourceCount } from './fromTopic.ts'
import { findItems, moveEach } from './moveItems.ts'
import { addTopic, type Topic, topicName, unmatchedTopicText, type WorldOfTopics, withTopicWorld } from './topics.ts'

const PAGES_STAY_NOTE = {
  zh: '挂在原文上的摘录跟着原文走；总结、概念、实体留在它们自己的主题里。',
  en: 'Excerpts attached to a source move with it; summaries, concepts and entities stay in their own topic.',
}

const FILED_NOTE = {
  zh: '要看这个主题现在长什么样，用 browse_topics（action=list）只传 topic。',
  en: 'To see what the topic looks like now, call browse_topics with action=list and only topic.',
}

const UNSORTED_NOTE = {
  zh: '这些已经挪出主题，落在未归类。要再归类就把 topic 传成主题名。',
  en: 'These are now out of any topic, in Unsorted. To file them again, pass a topic name as topic.',
}

const FAILED_NOTE = {
  zh: '失败的照 reason 处理：名字不对就改好再传，拿不准就问用户；别的不用重做。',
  en: 'Handle failed rows according to their reason: correct the name and call again for them, or ask the user if unsure. The others need no retry.',
}

/**
 * Works in three stages. The arguments are checked first. The callback of `withTopicWorld` then
 * settles the target and moves what is already in the library. After that `finish` imports the
 * rest, and the pages are read once more for the counts.
 */
export async function moveIntoTopic(args: ToolArgs, deps: AppToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const items = asStringArray(args.items)
  const fromName = asString(args.from_topic).trim()
  if (items.length === 0 && !fromName) throw missingItemsError(lang)
  const name = singleTopicArg(args, lang)
  if (items.length === 0) refuseUnusedArgs(args, argsOf('manage_topics', 'move'), lang)
  const withPages = boolArg(args.with_pages)
  const mayCreate = boolArg(args.new_topic)

  // Lists the topics that the call refers to by name. Unsorted is not a topic, and an absent
  // `from_topic` is an empty string, so both are dropped: topic "Novels" with `from_topic`
  // Unsorted leaves only "Novels".
  const names = [name, fromName].filter((given) => given !== '' && !isUnsortedTopic(given))
  const { move, from, carried, finish, isCreated } = await withTopicWorld(deps, lang, names, async (world) => {
    const existing = findTarget(name, mayCreate, world)
    // Only undefined means that no topic matched; null is Unsorted, which exists without being
    // created. Testing for a falsy value here would confuse the two.
    const isCreated = existing === undefined
    // Items and `from_topic` are resolved before `addTopic` runs, so an error thrown while
    // resolving them leaves no new topic behind. An item that cannot be found does not throw; it
    // comes back with its failure and becomes a row.
    const named = await findItems(items, world, deps)
    const from = fromName ? resolveFromTopic(fromName, items.length > 0, existing, withPages, world) : undefined
    // Must stay ahead of `addTopic` and the moves, because the error tells the model that nothing
    // was changed.
    if (isCreated && !mayCreate) throw unknownTargetError(name, world)
    const given = { name, intro: args.intro, status: args.status }
    const move = { target: isCreated ? (await addTopic(given, 'move', world, deps)).topic : existing, world, deps }
    const carried = from ? await carry(from, move) : []
    // `moveEach` files the library items now and returns a function for the imports. That function
    // is handed out uncalled, so that slow imports do not hold up the turn.
    return { move, from, carried, finish: await moveEach(named, move), isCreated }
  })
  // Rows of the sources carried over from `from_topic` come first, then one row for each item in
  // the order given.
  const rows = [...carried, ...(await finish())]

  // Read after `finish`, so that the source count includes what was just imported.
  const pages = await pagesAfterwards(move)
  return {
    action: 'move',
    topic: targetName(move),
    created_topic: isCreated || undefined,
    from_topic: from?.name,
    ...moveReceipt(rows, pages, move),
    note: joinNotes(rowsNote(rows, move), from && fromTopicNote(from, items.length > 0 ? null : carried, pages, lang)),
  }
}

/**
 * Advice on success and advice on failure are chosen separately. With 3 rows of which 1 failed,
 * both are given; with 3 of 3 failed, only `FAILED_NOTE`; with no rows, neither, since 0 < 0 and 0
 * > 0 are both false.
 */
function rowsNote(rows: readonly MoveRow[], { target, world: { lang } }: Move): string {
  const failed = countStatus(rows, 'failed')
  // The row of a source has a `book_id`, so a row that has a topic but no `book_id` is a page.
  // Once a page itself was moved, the note that pages stay where they are would mislead, and it is
  // left out.
  const tookPages = rows.some(({ topic, book_id }) => topic !== undefined && book_id === undefined)
  const filed = target ? joinNotes(!tookPages && pick(lang, PAGES_STAY_NOTE), pick(lang, FILED_NOTE)) : undefined
  return joinNotes(failed < rows.length && (filed ?? pick(lang, UNSORTED_NOTE)), failed > 0 && pick(lang, FAILED_NOTE))
}

/** Finishes what `moveEach` began, and returns the part of the receipt that describes the items. */
export async function moveAndReport(finish: () => Promise<MoveRow[]>, move: Move): Promise<ToolResult> {
  return moveReceipt(await finish(), await pagesAfterwards(move), move)
}

/**
 * Reads the pages again for the counts in the receipt. If the folder cannot be read any more, returns the earlier
 * pages.
 */
function pagesAfterwards({ world, deps }: Move): Promise<readonly WikiPageInfo[]> {
  return deps.listWikiPages().catch(() => world.pages)
}

function singleTopicArg(args: ToolArgs, lang: UiLanguage): string {
  // A name given twice counts once: ["Novels", "Novels"] passes as "Novels", while ["Novels",
  // "Essays"] is refused. An empty list is left to `requiredArg`.
  const names = [...new Set(asStringArray(args.topic))]
  if (names.length <= 1) return names[0] ?? requiredArg(args, 'topic', lang)
  throw toolError(lang, {
    zh: `topic 只能给一个主题，收到了 ${names.length} 个（${joinNames(lang, names)}）：原文、总结、概念、实体都只属于一个主题，要放进哪个就只传那一个主题名。本次没有动任何东西。`,
    en: `topic takes exactly one topic, got ${names.length} (${joinNames(lang, names)}): sources, summaries, concepts and entities belong to a single topic, so pass only the name of the one to put them in. Nothing was changed.`,
  })
}

/**
 * Returns the topic that the name means, or null for Unsorted. If the call may create "Novels of the sea", the topic
 * "Novels" does not match.
 */
function findTarget(name: string, mayCreate: boolean, { refs }: WorldOfTopics): Topic | null | undefined {
  // Tested before any matching, so `new_topic` cannot create a topic that has the name of
  // Unsorted.
  if (isUnsortedTopic(name)) return null
  // When creation is allowed, only a name that is equal after `norm` counts as existing. Otherwise
  // all topics stay candidates for the looser matching below.
  const candidates = mayCreate ? refs.filter((topic) => norm(topic.name) === norm(name)) : refs
  return matchByName('write', name, candidates, topicName).hit
}

function moveReceipt(rows: readonly MoveRow[], pages: readonly WikiPageInfo[], { target, world }: Move): ToolResult {
  const { lang } = world
  // Only the listing is capped. The counts below are taken from `rows`, so they stay right when
  // some rows are not shown.
  const shown = capResultRows(rows)
  const failed = countStatus(rows, 'failed')
  const unfinished = countStatus(rows, 'background')
  // Everything that neither failed nor still runs in the background counts as done, including
  // sources being transcribed. Of 10 rows with 2 failed and 1 in the background, 7 are done.
  const done = rows.length - failed - unfinished
  // Stays undefined for Unsorted, and so does `topic_books` in the receipt.
  const sources = target ? sourceCount(target, pages) : undefined
  const cappedNote = pick(lang, {
    zh: `共 ${rows.length} 条，只逐行列出前 ${RESULT_ROWS_MAX} 条与全部失败的（${shown.length} 行），成功 / 失败计数见 summary。`,
    en: `${rows.length} rows in all; only the first ${RESULT_ROWS_MAX} plus every failed one are listed (${shown.length} rows); see summary for the counts.`,
  })
  // The claim that things are now in Unsorted is made only if at least one was moved; otherwise
  // the summary just ends with a full stop.
  const inUnsorted =
    done > 0 ? { zh: '；这些已挪到未归类。', en: '; these are now in Unsorted.' } : { zh: '。', en: '.' }
  const outcome = target
    ? { zh: `；「${target.name}」现在有 ${sources} 份原文。`, en: `; "${target.name}" now has ${sources} source(s).` }
    : inUnsorted
  return {
    results: shown.map((row) => ({ ...row, status: pick(lang, MOVE_STATUS[row.status]) })),
    results_note: rows.length > RESULT_ROWS_MAX ? cappedNote : undefined,
    topic_books: sources,
    summary: pick(lang, {
      zh: `${rows.length} 条里成功 ${done} 条、失败 ${failed} 条${unfinished > 0 ? `、还在导入 ${unfinished} 条` : ''}${outcome.zh}`,
      en: `${done} of ${rows.length} succeeded, ${failed} failed${unfinished > 0 ? `, ${unfinished} still importing` : ''}${outcome.en}`,
    }),
  }
}

function missingItemsError(lang: UiLanguage): McpToolError {
  return toolError(lang, {
    zh: '缺少 items 参数：要收进主题的东西至少给一条，可以是订阅条目短 ID、链接、本机文件路径、原文短 ID 或总结 / 概念 / 实体标题；要把一个主题（或未归类）里的原文整个挪过来就传 from_topic。用户没指明收哪几篇时，先用 check_feeds 或 browse_topics 列候选给他确认。',
    en: 'Missing items parameter: give at least one thing to put in the topic — a feed item short ID, a link, a local file path, a source short ID or a summary / concept / entity page title; to move every source of a topic (or Unsorted) at once, pass from_topic. If the user has not said which ones, list candidates with check_feeds or browse_topics and confirm with them first.',
  })
}

function unknownTargetError(name: string, { refs, lang }: WorldOfTopics): McpToolError {
  // Repeats the match of `findTarget` to get the near misses for the message. It searches the same
  // full list, since this error is thrown only when `new_topic` is not set.
  const unmatched = unmatchedTopicText(name, matchByName('write', name, refs, topicName), lang)
  return toolError(lang, {
    zh: `${unmatched}。先问用户是不是其中之一；确认要新建这个主题，再带 new_topic=true 与 intro（新主题的简介）重调一次，本次没有动任何东西。`,
    en: `${unmatched}. Ask the user whether they mean one of these; if they confirm a new topic, call again with new_topic=true and intro (a short description of the new topic). Nothing was changed.`,
  })
}
