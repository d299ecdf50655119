// The action `search`: finds words in topics, sources and pages. There is no index: the texts are read and searched one
// after the other, so only one is in memory.

import type { UiLanguage } from '../../language.ts'
import type { ToolArgs, ToolResult } from '../args.ts'
import { truncateList } from '../lists.ts'
import { collapseModules } from '../modules/moduleFold.ts'
import { PICTURE_PLACEHOLDER_RE } from '../modules/pictureFold.ts'
import { parseTerms, saysEnough } from '../searchTerms.ts'
import { bookShortId } from '../shortIds.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick, toolError } from '../toolError.ts'
import { askedScope, asSentence, type Browsing, bySize, joinNotes, startBrowsing } from './browsing.ts'
import { SEARCH_LIMIT } from './limits.ts'
import { bodyIfReadable } from './listRows.ts'
import { matchText, type TextMatch } from './matchText.ts'
import { stripBlockIds } from './pageText.ts'
import { bookPlainText } from './sourceText.ts'
import { topicIntros } from './topicIntros.ts'
import { appOffNote, bookTopicsText, pagesOfTopic, pageTopicsText, type TopicScope } from './topicWorld.ts'
import {
  ALL_PAGE_TYPES,
  isTranscribing,
  KIND_TYPES,
  type Kind,
  kindArg,
  PAGE_TYPE_LABEL,
  topicLabel,
} from './vocabulary.ts'

const SEARCHED_ONLY = {
  zh: '这一次只搜了资料原文与主题。',
  en: 'This search covered only source texts and topics.',
}

/**
 * Given by `search` when `sourceHits` counts at least one source whose text is not stored yet, so
 * that the model does not take a missing hit for proof that the word is nowhere.
 */
const notSearchedYet = (count: number) => ({
  zh: `有 ${count} 份刚导入的资料还在读取正文，这一次没有搜到它们。过一会儿再搜一次。`,
  en: `The app is still reading the text of ${count} source(s) that were just imported, so they were not searched. Search again in a while.`,
})

const NARROW_HINT = { zh: '加 kind 或 topic 缩小范围', en: 'add kind or topic to narrow it down' }

const SPREAD_NOTE = {
  zh: 'by_topic / by_kind 是全部命中的分布，按 topic 或 kind 缩小范围再搜。',
  en: 'by_topic / by_kind give the spread of all hits; narrow by topic or kind and search again.',
}

const HITS_NOTE = {
  zh: '原文的片段带 offset，接着读那一段就用 action=read 把短 ID 传给 title、offset 一起传，不用从头读。页面用 action=read 把标题（或 path）传给 title 读全文。',
  en: 'Source snippets carry an offset: to read on from that spot, use action=read with the short ID as title along with offset instead of reading from the start. Read pages in full with action=read and the title (or path) as title.',
}

/**
 * One topic, source or page that matches, however many times the words occur in it. `sourceHits`
 * sets `id`, `pageHits` sets `path`, and a topic gets neither. `topic` is display text that covers
 * the item's topics together, so it is not a key for looking up a scope.
 */
interface Hit {
  kind: Kind
  title: string
  topic: string
  id?: string
  path?: string
  hits: number
  snippets: TextMatch['snippets']
}

/**
 * What the three searches share. An empty `kind` and an undefined `scope` both mean that there is
 * no such restriction.
 */
interface Searching extends Browsing {
  terms: readonly string[]
  kind: Kind | ''
  scope: TopicScope | undefined
}

interface SourceHits {
  hits: Hit[]
  /** The number of sources whose text is not stored yet, since they were just imported. */
  unread: number
}

/**
 * The query is checked before `startBrowsing`, so one that is too short fails before anything is
 * loaded. The three searches then take the same `Searching` object, and each returns an empty list
 * if `kind` rules it out.
 */
export async function search(query: string, args: ToolArgs, deps: ToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const terms = parseTerms(query)
  if (!saysEnough(terms)) {
    throw toolError(lang, {
      zh: `query「${query}」太短了：一个字母会把整库都命中。至少两个字母或一个汉字，换一个更具体的词再搜。`,
      en: `query "${query}" is too short (at least 2 characters, or one Chinese character): a single letter matches the whole library. Search again with a more specific word.`,
    })
  }
  const kind = kindArg(args.kind, lang)
  const browsing = await startBrowsing(args, deps, lang)
  const scope = askedScope(browsing)
  const searching = { ...browsing, terms, kind, scope }
  const inTopics = await topicHits(searching)
  const { hits: inSources, unread } = await sourceHits(searching)
  // The order matters for ties: the sort in `ranked` is stable, so with equal counts topics come
  // before sources, and sources before pages.
  const hits = [...inTopics, ...inSources, ...(await pageHits(searching))]
  const unreadNote = unread > 0 ? pick(lang, notSearchedYet(unread)) : undefined

  const nothingFound = {
    zh: `没找到「${query}」。换个说法（同义词、更短的词）再搜一次，或者去掉 kind / topic 限定放宽范围，不要直接回用户「没有」。`,
    en: `Nothing found for "${query}". Search again with different wording (synonyms, shorter words), or drop the kind / topic filter to widen the scope. Do not just tell the user there is nothing.`,
  }
  // Without hits the answer has an empty `hits` list in place of `groups`. For a search of topics
  // alone `unreadNote` is undefined, because `sourceHits` returns before it counts anything, so
  // such an answer has no `data_note`.
  return {
    query,
    terms: terms.length > 1 ? terms : undefined,
    kind: kind || undefined,
    topic: scope && topicLabel(scope.name, lang),
    count: hits.length,
    ...(hits.length > 0 ? ranked(hits, lang) : { hits }),
    data_note: browsing.world.pages || kind === '主题' ? unreadNote : appOffNote(lang, SEARCHED_ONLY),
    note: pick(lang, hits.length > 0 ? HITS_NOTE : nothingFound),
  }
}

/**
 * The group of unsorted sources has no name or intro of its own to search, so it returns early, as
 * any other kind does, before the intro file is read.
 */
async function topicHits({ deps, world, terms, kind, scope }: Searching): Promise<Hit[]> {
  if ((kind && kind !== '主题') || scope?.uncategorized) return []
  const intros = await topicIntros(deps, world)
  const hits: Hit[] = []
  for (const { name, legacy } of scope ? [scope] : world.scopes) {
    // A row of the older table brings its own summary, while a wiki topic takes its intro by name.
    // The empty string stands in for a missing text; otherwise the template would insert
    // "undefined", and a search for that word would hit the topic.
    const match = await matchText(`${name}\n${(legacy ? legacy.summary : intros.get(name)) ?? ''}`, terms)
    if (match) hits.push({ kind: '主题', title: name, topic: name, ...found(match) })
  }
  return hits
}

/**
 * Looks through the books of the topic or, without one, of the whole library; `scope` and `world`
 * both have a `books` list, so one loop does for both.
 */
async function sourceHits({ deps, lang, world, terms, kind, scope }: Searching): Promise<SourceHits> {
  const hits: Hit[] = []
  let unread = 0
  if (kind && kind !== '原文') return { hits, unread }
  for (const book of (scope ?? world).books) {
    // Skipped before the text is read, so a source that is still being transcribed is not counted
    // in `unread` either.
    if (isTranscribing(book)) continue
    const { text } = await bookPlainText(book, deps)
    // Asked only when the text is empty. The comparison with `false` is strict because
    // `isTextStored` is optional: without it the result is undefined, and the source must not be
    // reported as unread.
    if (!text && (await deps.isTextStored?.(book.id, 0)) === false) unread++
    // Unlike for topics and pages, the title is not put before the text: it would shift the
    // positions in it, and `read` takes an offset into this same text.
    const match = await matchText(text, terms, true)
    if (!match) continue
    const topic = bookTopicsText(book, world, lang)
    hits.push({ kind: '原文', title: book.title, topic, id: bookShortId(book.id), ...found(match) })
  }
  return { hits, unread }
}

async function pageHits({ deps, lang, world, terms, kind, scope }: Searching): Promise<Hit[]> {
  if (!world.pages || !deps.readWikiPage) return []
  const types = kind ? KIND_TYPES[kind] : ALL_PAGE_TYPES
  const hits: Hit[] = []
  for (const page of scope ? pagesOfTopic(scope, world.pages) : world.pages) {
    if (!types.includes(page.type)) continue
    // If the body cannot be read, the empty string takes its place and the page can still be found
    // by its title.
    const body = stripBlockIds(collapseModules((await bodyIfReadable(page, deps)) ?? '').text)
    // A search for "picture" must not find the placeholders.
    const words = body.replace(PICTURE_PLACEHOLDER_RE, '')
    const match = await matchText(`${page.title}\n${words}`, terms)
    if (!match) continue
    const topic = pageTopicsText(page, world, lang)
    hits.push({ kind: PAGE_TYPE_LABEL[page.type], title: page.title, topic, path: page.rel, ...found(match) })
  }
  return hits
}

function found({ count, snippets }: TextMatch): Pick<Hit, 'hits' | 'snippets'> {
  return { hits: count, snippets }
}

/**
 * Sorts by number of matches, cuts, and then groups what is left by kind. `Map.groupBy` keeps the
 * order of first appearance, so the kind with the best hit leads: a concept with 9, a source with
 * 5 and a concept with 3 give the concepts (9, 3) and then the source (5).
 */
function ranked(hits: readonly Hit[], lang: UiLanguage): ToolResult {
  const mostFirst = hits.toSorted((a, b) => b.hits - a.hits)
  const { items, note } = truncateList(mostFirst, SEARCH_LIMIT, pick(lang, NARROW_HINT), lang)
  const groups = [...Map.groupBy(items, ({ kind }) => kind)].map(([kind, hits]) => ({ kind, hits }))
  if (!note) return { groups }
  // The groups hold the hits that survived the cut, whereas both counts are made from the full
  // `hits`. They therefore show where the omitted ones are.
  return {
    groups,
    truncated: joinNotes(lang, asSentence(lang, note), pick(lang, SPREAD_NOTE)),
    by_topic: countBy(hits, 'topic'),
    by_kind: countBy(hits, 'kind'),
  }
}

function countBy(hits: readonly Hit[], field: 'topic' | 'kind'): ToolResult[] {
  // Counts items, not matches: a source in which the word occurs 9 times adds 1. The field name
  // becomes the key, as in `{ kind: '原文', count: 3 }`.
  return bySize(Map.groupBy(hits, (hit) => hit[field])).map(([name, { length }]) => ({ [field]: name, count: length }))
}
