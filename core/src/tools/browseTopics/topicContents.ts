// Everything in one topic: its sources with their excerpts, and the summaries, concepts and entities that it owns.

import { isoTime, type ToolResult } from '../args.ts'
import type { WikiPageInfo } from '../records.ts'
import { pick } from '../toolError.ts'
import type { Browsing } from './browsing.ts'
import { LIST_LIMIT, SOURCE_LIST_FULL } from './limits.ts'
import {
  bodyIfReadable,
  compactSourceRow,
  firstParagraph,
  newestFirst,
  pageSummary,
  rowsOf,
  sourceRow,
} from './listRows.ts'
import { bookLinkIds } from './pageText.ts'
import { introOf, scopeUpdatedAt, topicIntros } from './topicIntros.ts'
import { appOffNote, booksWithIds, pageBookIds, pagesOfTopic, type TopicScope } from './topicWorld.ts'
import { type Kind, PAGE_TYPE_LABEL, topicLabel, topicStatusLabel } from './vocabulary.ts'

/**
 * `key` is the field of the answer and also the stem of its `_count` and `_note` fields; `kind`
 * selects the pages by their label. The view functions are declared further down, which works
 * because function declarations are hoisted.
 */
const OWNED_LISTS = [
  { key: 'summaries', kind: '总结', viewOf: summaryView },
  { key: 'concepts', kind: '概念', viewOf: pageItem },
  { key: 'entities', kind: '实体', viewOf: pageItem },
] as const

const UNSORTED_NOTE = {
  zh: '这些资料还没归类。要把它们收进主题用 manage_topics 的 move。',
  en: 'These sources are not sorted into a topic yet. To move them into a topic, use manage_topics move.',
}

const CONTENTS_NOTE = {
  zh: '摘录挂在某一份原文上；总结、概念、实体属于主题（books 是正文引用的原文，引用不算归属）。要读其中一篇用 action=read 把标题传给 title（原文也认 short_id），可带上 topic 限定范围。',
  en: 'Excerpts are attached to a source; summaries, concepts and entities belong to the topic (books lists the sources cited in the body; citing is not ownership). To read one, use action=read with its title as title (a source also accepts its short_id); you can add topic to narrow the scope.',
}

/**
 * Without the application `pages` is undefined, not empty. That difference runs through the whole
 * answer: status, excerpts and the owned lists are then left out instead of being shown as empty,
 * and `data_note` gives the reason.
 */
export async function topicContents(scope: TopicScope, browsing: Browsing): Promise<ToolResult> {
  const { deps, lang, world } = browsing
  const pages = world.pages && pagesOfTopic(scope, world.pages)
  const sources = await sourcesOfScope(scope, pages, browsing)
  const data_note = pages ? undefined : appOffNote(lang)
  // The unsorted group is no topic, so it gets its sources without status, intro or owned pages.
  // It leaves before `topicIntros` reads the intro file.
  if (scope.uncategorized) {
    return { topic: topicLabel(scope.name, lang), ...sources, data_note, note: pick(lang, UNSORTED_NOTE) }
  }
  return {
    kind: '主题',
    topic: scope.name,
    status: pages && topicStatusLabel(scope.question?.status, lang),
    intro: introOf(scope, await topicIntros(deps, world), world),
    updated_at: isoTime(scopeUpdatedAt(scope, pages)),
    ...sources,
    ...(pages && (await ownedViews(scope, pages, browsing))),
    data_note,
    note: pick(lang, CONTENTS_NOTE),
  }
}

/**
 * Returns one of two shapes. Up to `SOURCE_LIST_FULL` sources get full rows with their excerpts;
 * beyond that come compact rows with a count and a note, and `sources_mode` tells the model which
 * shape it has.
 */
async function sourcesOfScope(
  scope: TopicScope,
  pages: readonly WikiPageInfo[] | undefined,
  browsing: Browsing,
): Promise<ToolResult> {
  const { lang } = browsing
  const count = scope.books.length
  if (count <= SOURCE_LIST_FULL) {
    const sources = await rowsOf(scope.books, async (book) => {
      // An excerpt can name several sources, and it is then listed under each of them that the
      // topic has. Without pages the result stays undefined, so the field does not claim that
      // there are no excerpts.
      const excerpts = pages?.filter((page) => page.type === 'excerpt' && pageBookIds(page).includes(book.id))
      return {
        ...sourceRow(book, lang),
        updated_at: isoTime(book.createdAt),
        excerpts: excerpts && (await rowsOf(excerpts, (page) => pageItem(page, browsing))),
      }
    })
    return { sources }
  }
  const call = nextPageCall('原文', scope, browsing)
  // More than `SOURCE_LIST_FULL` sources need not be more than `LIST_LIMIT`. In between, the
  // compact list is complete and the note mentions just the missing details; above `LIST_LIMIT`
  // rows are missing as well, so it shows how to page on.
  const note =
    count > LIST_LIMIT
      ? {
          zh: `原文有 ${count} 份，这里只给前 ${LIST_LIMIT} 份的精简行。用 kind=原文 配 topic 和 offset 翻页（如 ${call}），或用 search 找。`,
          en: `There are ${count} sources; only the first ${LIST_LIMIT} are listed as compact rows. Page with kind=原文 plus topic and offset (e.g. ${call}), or use search.`,
        }
      : {
          zh: `原文有 ${count} 份，精简清单不带摘录与时间。`,
          en: `There are ${count} sources; the compact list carries no excerpts or times.`,
        }
  // `sources_count` is the full number, also when `sources` was cut to `LIST_LIMIT` rows.
  return {
    sources_mode: 'compact',
    sources_count: count,
    sources: scope.books.slice(0, LIST_LIMIT).map((book) => compactSourceRow(book, lang)),
    sources_note: pick(lang, note),
  }
}

/**
 * Fills one field for each entry of `OWNED_LISTS`. A list that fits keeps the order of `pages` and
 * gets no count or note, so a `_count` field means that the list was cut.
 */
async function ownedViews(scope: TopicScope, pages: readonly WikiPageInfo[], browsing: Browsing): Promise<ToolResult> {
  const fields: ToolResult = {}
  for (const { key, kind, viewOf } of OWNED_LISTS) {
    // Compares labels instead of page types, so types that share a label end up in one list.
    // `summaryView` relies on this: it handles both `output` pages and older summaries.
    const owned = pages.filter(({ type }) => PAGE_TYPE_LABEL[type] === kind)
    const isCut = owned.length > LIST_LIMIT
    // The same order as in the list by kind, with which the model continues: otherwise it would miss pages.
    const shown = isCut ? newestFirst(owned).slice(0, LIST_LIMIT) : owned
    fields[key] = await rowsOf(shown, (page) => viewOf(page, browsing))
    if (!isCut) continue
    const call = nextPageCall(kind, scope, browsing)
    fields[`${key}_count`] = owned.length
    fields[`${key}_note`] = pick(browsing.lang, {
      zh: `${kind}有 ${owned.length} 篇，只给前 ${LIST_LIMIT} 篇。用 ${call} 翻页，或用 search 找。`,
      en: `There are ${owned.length} ${key}; only the first ${LIST_LIMIT} are listed. Page with ${call}, or use search.`,
    })
  }
  return fields
}

/** A summary cites its sources in its body. Only older summaries name them in the header. */
async function summaryView(page: WikiPageInfo, { deps, world, isDetailed }: Browsing): Promise<ToolResult> {
  // Reading a body costs a call for each page, so it is done only where needed: for the citations
  // of an `output` page, or for the first paragraph of a detailed answer.
  const body = page.type === 'output' || isDetailed ? await bodyIfReadable(page, deps) : undefined
  // A missing body must stay apart from one without links. Undefined leaves `books` out of the
  // answer, while an empty list says that the summary cites nothing.
  const citedInBody = body === undefined ? undefined : bookLinkIds(body)
  // `booksWithIds` below drops ids that are no longer in the library, so `books` can be shorter
  // than the list of citations.
  const citedIds = page.type === 'output' ? citedInBody : pageBookIds(page)
  return {
    kind: '总结',
    title: page.title,
    updated_at: isoTime(page.updatedAt),
    books: citedIds && booksWithIds(citedIds, world).map(({ title }) => title),
    summary: (isDetailed && firstParagraph(body ?? '')) || undefined,
  }
}

/**
 * Used for concepts and entities, and by `sourcesOfScope` for the excerpts under a source.
 */
async function pageItem(page: WikiPageInfo, browsing: Browsing): Promise<ToolResult> {
  return { kind: PAGE_TYPE_LABEL[page.type], title: page.title, summary: await pageSummary(page, browsing) }
}

/**
 * Returns the arguments of the follow-up call as JSON, for the model to copy. The rows shown have
 * the positions 0 to `LIST_LIMIT` - 1, so `LIST_LIMIT` itself is the offset of the first one left
 * out. `kind` is passed in its Chinese form in both languages.
 */
function nextPageCall(kind: Kind, scope: TopicScope, { lang }: Browsing): string {
  return JSON.stringify({ action: 'list', kind, topic: topicLabel(scope.name, lang), offset: LIST_LIMIT })
}
