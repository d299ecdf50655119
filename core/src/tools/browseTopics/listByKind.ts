// Lists all items of one kind, in the library or in one topic, page by page. If the library has too many, the first
// answer only counts them by topic.

import type { UiLanguage } from '../../language.ts'
import { asString, isoTime, spanArg, type ToolResult } from '../args.ts'
import { pick } from '../toolError.ts'
import { type Browsing, bySize } from './browsing.ts'
import { LIST_LIMIT } from './limits.ts'
import { newestFirst, pageSummary, rowsOf, sourceRow } from './listRows.ts'
import { appOffNote, bookTopics, pageTopics, type TopicScope } from './topicWorld.ts'
import { KIND_TYPES, type Kind, topicLabel, topicsText } from './vocabulary.ts'

/**
 * Lists sources or pages of one kind through a common `Entry`, so that the later steps need not
 * know which of the two they handle. A builder first collects title, topics and time for all
 * entries, and puts the costly part, such as a page's summary, into `row`. Then the answer is
 * either one page of rows or, for a long unscoped list, a count by topic. The count never calls
 * `row`, so it reads no page text.
 */
const LATEST_PER_GROUP = 3
const LATEST_IN_ALL = 60

const NO_PAGES = {
  zh: '页面清单这一次列不出来，不代表没有。',
  en: 'Pages cannot be listed this time, which does not mean there are none.',
}

const KIND_LIST_NOTE = {
  zh: '要读其中一篇用 action=read 把标题传给 title（原文也认 short_id）；看某个主题的全貌用 action=list 只传 topic。',
  en: 'To read one, use action=read with its title as title (a source also accepts its short_id); for everything in one topic, use action=list with only topic.',
}

interface Entry {
  title: string
  topics: string[]
  time: number
  /** Creates the entry's row. Called only for entries that are shown. */
  row(): Promise<ToolResult>
}

export async function listByKind(kind: Kind, scope: TopicScope | undefined, browsing: Browsing): Promise<ToolResult> {
  const { args, lang, world } = browsing
  const entries = kind === '原文' ? sourceEntries(scope, browsing) : pageEntries(kind, scope, browsing)
  // An offset of 0 counts as paging too, whether given as a number or as text. A caller can thus
  // get the flat list from its start even if the library has too many items. Blank text does not
  // count.
  const isPaging = typeof args.offset === 'number' || asString(args.offset).trim() !== ''
  // A named topic is paged however long it is. The comparison is strict: exactly LIST_LIMIT
  // entries still fit on one page and are listed.
  const isTooLong = !scope && !isPaging && entries.length > LIST_LIMIT
  return {
    kind,
    topic: scope && topicLabel(scope.name, lang),
    count: entries.length,
    ...(isTooLong ? kindSummary(kind, entries, lang) : await pageOf(entries, browsing)),
    data_note: world.pages ? undefined : appOffNote(lang, kind === '原文' ? undefined : NO_PAGES),
    note: pick(lang, KIND_LIST_NOTE),
  }
}

function sourceEntries(scope: TopicScope | undefined, { lang, world }: Browsing): Entry[] {
  // Sources keep the order of the book list here, unlike pages, which are sorted by date. Offsets
  // follow that order.
  return (scope ?? world).books.map((book) => {
    const topics = bookTopics(book, world)
    const row = async () => ({
      ...sourceRow(book, lang),
      topic: topicsText(topics, lang),
      updated_at: isoTime(book.createdAt),
    })
    // A missing date becomes 0, which puts the book last when `kindSummary` sorts by time.
    return { title: book.title, topics, time: book.createdAt ?? 0, row }
  })
}

function pageEntries(kind: Kind, scope: TopicScope | undefined, browsing: Browsing): Entry[] {
  const { lang, world } = browsing
  // Unavailable pages give an empty list and a count of 0. The caller's `data_note` then explains
  // that this does not mean there are none.
  const pages = world.pages?.filter(({ type }) => KIND_TYPES[kind].includes(type)) ?? []
  return newestFirst(pages)
    .map((page) => {
      const topics = pageTopics(page, world)
      const row = async () => ({
        kind,
        title: page.title,
        topic: topicsText(topics, lang),
        updated_at: isoTime(page.updatedAt),
        summary: await pageSummary(page, browsing),
      })
      return { title: page.title, topics, time: page.updatedAt ?? 0, row }
    })
    .filter(({ topics }) => !scope || topics.includes(scope.name))
}

async function pageOf(entries: readonly Entry[], { args, lang }: Browsing): Promise<ToolResult> {
  const total = entries.length
  const offset = spanArg(args.offset, 0, total)
  const items = await rowsOf(entries.slice(offset, offset + LIST_LIMIT), ({ row }) => row())
  // Counted from the rows returned. If LIST_LIMIT were 100, offset 200 of 250 entries would give
  // 50 rows and next = 250, which is the total, so no `next_offset` is added. The equality test
  // needs an offset of at most `total`: a larger one would give no rows and a `next` that never
  // matches.
  const next = offset + items.length
  const page = { offset: offset || undefined, items }
  if (next === total) return page
  const truncated = pick(lang, {
    zh: `返回第 ${offset + 1}–${next} 条，共 ${total} 条；把 next_offset=${next} 填进 offset 接着看，或用 action=search 按关键词找。`,
    en: `Showing ${offset + 1}–${next} of ${total}; pass next_offset=${next} as offset to continue, or use action=search to find by keyword.`,
  })
  return { ...page, next_offset: next, truncated }
}

/** An entry that is in two topics counts in both. */
function kindSummary(kind: Kind, entries: readonly Entry[], lang: UiLanguage): ToolResult {
  // Sorting comes before grouping, and Map.groupBy keeps the order within a group, so the first
  // members of each topic are its newest.
  const memberships = entries
    .toSorted((a, b) => b.time - a.time)
    .flatMap(({ title, topics }) => topics.map((topic) => ({ title, topic })))
  // All groups draw on this one budget. At 3 titles each, the first 20 groups use up the 60; the
  // next one gets an empty slice and shows only its count.
  let titlesLeft = LATEST_IN_ALL
  const groups = bySize(Map.groupBy(memberships, ({ topic }) => topic)).map(([topic, members]) => {
    const latest = members.slice(0, Math.min(LATEST_PER_GROUP, titlesLeft)).map(({ title }) => title)
    titlesLeft -= latest.length
    return { topic: topicLabel(topic, lang), count: members.length, latest: latest.length > 0 ? latest : undefined }
  })
  const call = JSON.stringify({ action: 'list', kind, topic: pick(lang, { zh: '<主题名>', en: '<topic name>' }) })
  // The total counts an entry once, so it need not equal the sum of the group counts, where an
  // entry in two topics adds 2.
  const expand = pick(lang, {
    zh: `${kind}有 ${entries.length} 篇，太多不平铺，这里是按主题的分布，每组附最新几篇标题（全部最多 ${LATEST_IN_ALL} 篇）。要看某个主题的清单照抄 ${call}，换上主题名；一页 ${LIST_LIMIT} 条，用 offset 翻页。`,
    en: `There are ${entries.length} items of kind ${kind}, too many to list flat; here is the spread by topic, each group with its newest few titles (at most ${LATEST_IN_ALL} in all). To list one topic, copy ${call} with the topic name filled in; ${LIST_LIMIT} per page, page with offset.`,
  })
  return { mode: 'summary', groups, expand }
}
