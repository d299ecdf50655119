// One call's snapshot of the library and the wiki, with the contents of each topic. While the application runs, a topic
// is a page of the wiki. Without it there are no pages, and the rows of the older topics table are used instead.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import { ownedByTopic } from '../../wiki/pageTypes.ts'
import { isUnsortedTopic, UNSORTED_TOPIC } from '../../wiki/titleRules.ts'
import { matchByName, unmatchedText } from '../matchByName.ts'
import type { McpBook, TopicRow, WikiPageInfo } from '../records.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { McpToolError, pick } from '../toolError.ts'
import { topicsText } from './vocabulary.ts'

export interface TopicWorld {
  /** The sources of the library, newest first. */
  books: readonly McpBook[]
  topics: readonly TopicRow[]
  /** The pages of the wiki; undefined while the application is not running. */
  pages: readonly WikiPageInfo[] | undefined
  /** The topic pages. */
  questions: readonly WikiPageInfo[]
  /** The contents of each topic. */
  scopes: readonly TopicScope[]
  booksById: ReadonlyMap<string, McpBook>
  /** The topics of each source, by its id. A source without a topic has no entry. */
  scopesOfBook: ReadonlyMap<string, readonly TopicScope[]>
}

export interface TopicScope {
  name: string
  question?: WikiPageInfo
  legacy?: TopicRow
  /** The topic's sources, in the library's order. */
  books: McpBook[]
  /** Set if this is not a topic, but the group of sources without one. */
  uncategorized?: true
}

export async function loadWorld(
  deps: Pick<ToolDeps, 'listBooks' | 'listTopics'>,
  listWikiPages: ToolDeps['listWikiPages'],
): Promise<TopicWorld> {
  const [books, topics, pages] = await Promise.all([deps.listBooks(), deps.listTopics(), listWikiPages?.()])
  const questions = pages?.filter(({ type }) => type === 'question') ?? []
  const scopes: TopicScope[] = pages
    ? questions.map((question) => ({ name: question.title, question, books: [] }))
    : topics.map((legacy) => ({ name: legacy.name, legacy, books: [] }))

  const booksByRow = Map.groupBy(pages ? [] : books, ({ topicId }) => topicId)
  const scopesOfBook = new Map<string, TopicScope[]>()
  for (const scope of scopes) {
    const bookIds = scope.legacy
      ? booksByRow.get(scope.legacy.id)?.map(({ id }) => id)
      : scope.question?.materialBookIds
    for (const id of new Set(bookIds)) scopesOfBook.set(id, [...(scopesOfBook.get(id) ?? []), scope])
  }
  for (const book of books) for (const scope of scopesOfBook.get(book.id) ?? []) scope.books.push(book)

  const booksById = new Map(books.map((book) => [book.id, book]))
  return { books, topics, pages, questions, scopes, booksById, scopesOfBook }
}

export function resolveTopic(name: string, world: TopicWorld, lang: UiLanguage = 'zh'): TopicScope {
  if (isUnsortedTopic(name)) return { name: UNSORTED_TOPIC, books: uncategorizedBooks(world), uncategorized: true }
  const nameOf = (scope: TopicScope) => scope.name
  const match = matchByName('read', name, world.scopes, nameOf)
  if (match.hit) return match.hit
  throw new McpToolError(unmatchedText(lang, pick(lang, { zh: '主题', en: 'topic' }), name, match, nameOf))
}

export function uncategorizedBooks({ books, scopesOfBook }: TopicWorld): McpBook[] {
  return books.filter(({ id }) => !scopesOfBook.has(id))
}

/** Returns the names of a source's topics, or `UNSORTED_TOPIC` alone for a source without a topic. */
export function bookTopics({ id }: Pick<McpBook, 'id'>, world: TopicWorld): string[] {
  return world.scopesOfBook.get(id)?.map(({ name }) => name) ?? [UNSORTED_TOPIC]
}

/** Returns the names of a page's topics, or `UNSORTED_TOPIC` alone. An excerpt belongs to the topics of its source. */
export function pageTopics(page: WikiPageInfo, world: TopicWorld): string[] {
  if (page.type === 'question') return [page.title]
  const names = ownedByTopic(page)
    ? (page.topicNames ?? [])
    : booksWithIds(pageBookIds(page), world).flatMap((book) => withoutUnsorted(bookTopics(book, world)))
  return names.length > 0 ? [...new Set(names)] : [UNSORTED_TOPIC]
}

export function withoutUnsorted(topicNames: readonly string[]): string[] {
  return topicNames.filter((name) => name !== UNSORTED_TOPIC)
}

export function bookTopicsText(book: McpBook, world: TopicWorld, lang: UiLanguage = 'zh'): string {
  return topicsText(bookTopics(book, world), lang)
}

export function pageTopicsText(page: WikiPageInfo, world: TopicWorld, lang: UiLanguage = 'zh'): string {
  return topicsText(pageTopics(page, world), lang)
}

export function pageBookIds({ bookId, bookIds = [] }: Pick<WikiPageInfo, 'bookId' | 'bookIds'>): string[] {
  return [...new Set(bookId ? [bookId, ...bookIds] : bookIds)]
}

/** Returns the sources with these ids that are still in the library. */
export function booksWithIds(ids: readonly string[], world: TopicWorld): McpBook[] {
  return ids.flatMap((id) => world.booksById.get(id) ?? [])
}

/** Returns the pages that name the topic as theirs, and those that are attached to one of its sources. */
export function pagesOfTopic(scope: TopicScope, pages: readonly WikiPageInfo[]): WikiPageInfo[] {
  const bookIds = new Set(scope.books.map(({ id }) => id))
  return pages.filter((page) => {
    // Pages without a topic are listed as unsorted, so the model may ask for them by that name.
    if (ownedByTopic(page))
      return scope.uncategorized ? !page.topicNames?.length : page.topicNames?.includes(scope.name)
    return page.type !== 'question' && pageBookIds(page).some((id) => bookIds.has(id))
  })
}

/** Returns the `data_note` of an answer that was made without the application. */
export function appOffNote(lang: UiLanguage, extra: BothLanguages = { zh: '', en: '' }): string {
  return pick(lang, {
    zh: `Quillmere app 未在运行，wiki 页面读不到，下面只有资料库那一侧的信息。主题按旧的分组表列出，可能与用户在 app 里看到的主题不一致。${extra.zh}`,
    en: `The Quillmere app is not running, so wiki pages cannot be read; below is only what the library side has. Topics are listed from the old grouping table and may differ from what the user sees in the app. ${extra.en}`,
  }).trim()
}
