// The action `list`: all topics, one topic, or all items of one kind. Long lists shrink in steps, so that they never
// fill the model's context.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import { isoTime, type ToolArgs, type ToolResult } from '../args.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick } from '../toolError.ts'
import { askedScope, type Browsing, startBrowsing } from './browsing.ts'
import { LIST_LIMIT, TOPIC_LIST_FULL } from './limits.ts'
import { listByKind } from './listByKind.ts'
import { topicContents } from './topicContents.ts'
import { introOf, scopeUpdatedAt, topicIntros } from './topicIntros.ts'
import { appOffNote, pagesOfTopic, type TopicScope, type TopicWorld, uncategorizedBooks } from './topicWorld.ts'
import { kindArg, knownStatus, STATUS_ORDER, topicStatusLabel, topicStatusValue } from './vocabulary.ts'

/**
 * Answers a list call in one of three shapes: the items of one kind, the contents of one topic, or
 * the topics grouped by status. Each shape works from the same `Browsing`, whose world holds the
 * topics, books and pages. If the world has no pages, the topic list falls back to a single group,
 * ignores the status filter and says so in `data_note`. The size mode is settled before the rows
 * are built, because it decides both their form and the closing note.
 */
const NO_STATUS = { zh: '状态不可用', en: 'Status unavailable' }
const NO_STATUS_NOTE = {
  zh: '主题状态、页面数与按状态筛选这一次都不可用。',
  en: 'Topic status, page counts and filtering by status are unavailable this time.',
}

export async function list(args: ToolArgs, deps: ToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const kind = kindArg(args.kind, lang)
  const browsing = await startBrowsing(args, deps, lang)
  const scope = askedScope(browsing)
  // The kind 主题 is treated like no kind at all: with a named topic it gives that topic's contents,
  // without one the topic list.
  if (kind && kind !== '主题') return listByKind(kind, scope, browsing)
  return scope ? topicContents(scope, browsing) : topicList(browsing)
}

async function topicList({ args, deps, lang, world }: Browsing): Promise<ToolResult> {
  // The status is parsed even if pages are unavailable. The filter is then dropped, but the choice
  // of mode still depends on whether a status was asked for.
  const askedStatus = topicStatusValue(args.status, lang)
  const filter = world.pages ? askedStatus : ''
  // With a filter there is one group; without it, one for each entry of STATUS_ORDER, in that
  // order. A status that no topic has still gets its group, with count 0.
  const groups = world.pages
    ? (filter ? [filter] : STATUS_ORDER).map((status) => ({
        label: topicStatusLabel(status, lang),
        scopes: world.scopes.filter(({ question }) => knownStatus(question?.status) === status),
      }))
    : [{ label: pick(lang, NO_STATUS), scopes: world.scopes }]

  // LIST_LIMIT is compared with each group, not with the total, yet the mode holds for the whole
  // answer: if one group has LIST_LIMIT + 1 topics and another has 2, both are reduced to names.
  let mode: 'summary' | 'compact' | undefined
  if (!askedStatus && world.scopes.length > TOPIC_LIST_FULL) mode = 'summary'
  else if (groups.some(({ scopes }) => scopes.length > LIST_LIMIT)) mode = 'compact'

  const intros = await topicIntros(deps, world)
  return {
    kind: '主题',
    filter: filter ? { status: topicStatusLabel(filter, lang) } : undefined,
    mode,
    groups: groups.map(({ label, scopes }) => ({
      status: label,
      count: scopes.length,
      topics: scopes.map((scope) => (mode ? scope.name : topicView(scope, intros, world))),
    })),
    uncategorized: uncategorizedBooks(world).length,
    total_topics: world.scopes.length,
    total_books: world.books.length,
    data_note: world.pages ? undefined : appOffNote(lang, NO_STATUS_NOTE),
    note: pick(lang, topicListNote(mode, world)),
  }
}

function topicView(scope: TopicScope, intros: ReadonlyMap<string, string>, world: TopicWorld): ToolResult {
  // Without the page list this stays undefined, so that the row gives no page count instead of a
  // false 0.
  const pages = world.pages && pagesOfTopic(scope, world.pages)
  return {
    kind: '主题',
    topic: scope.name,
    intro: introOf(scope, intros, world),
    books: scope.books.length,
    pages: pages?.length,
    updated_at: isoTime(scopeUpdatedAt(scope, pages)),
  }
}

function topicListNote(mode: 'summary' | 'compact' | undefined, { scopes, pages }: TopicWorld): BothLanguages {
  // Status is suggested only if pages are there, since `topicList` ignores the filter without
  // them.
  if (mode === 'summary' && pages) {
    return {
      zh: `主题有 ${scopes.length} 个，这里每组只给主题名。要看某一组的详情传 status，要看某个主题传 topic。`,
      en: `There are ${scopes.length} topics, so each group lists names only. For details of one group pass status; to see one topic pass topic.`,
    }
  }
  if (mode === 'summary') {
    return {
      zh: `主题有 ${scopes.length} 个，这里只给主题名。要看某个主题传 topic。`,
      en: `There are ${scopes.length} topics, so only names are listed. To see one topic pass topic.`,
    }
  }
  if (mode === 'compact') {
    return {
      zh: `这一组超过 ${LIST_LIMIT} 个，只给主题名。要看某个主题传 topic；不知道在哪就用 action=search 传 query 搜。`,
      en: `This group has more than ${LIST_LIMIT} topics, so only names are listed. To see one topic pass topic; if you don't know where something is, use action=search with query.`,
    }
  }
  return {
    zh: '要看某个主题里有什么，用 action=list 把主题名传给 topic；不知道东西在哪就用 action=search 传 query 搜。只想看某一组主题就传 status（待研究 / 研究中 / 阶段完成）。',
    en: "To see what is in a topic, use action=list and pass its name to topic; if you don't know where something is, search with action=search and query. To see only one group of topics, pass status (待研究 / 研究中 / 阶段完成, i.e. to research / in progress / done for now).",
  }
}
