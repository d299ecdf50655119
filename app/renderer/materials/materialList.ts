// Searches, filters and sorts the sources of the table.

import type { Book } from '../library/book.ts'
import { sourceHost } from '../library/bookInfoLine.ts'
import { formatLabel } from '../library/formatLabel.ts'

export type MaterialSort = 'newest' | 'oldest'

/** Stands in a topic filter for the sources without a topic. */
export const UNCLASSIFIED_FILTER = '__unclassified'

/** The topics of each source, by the source's id. */
export type TopicsByBook = ReadonlyMap<string, readonly string[]>

export function sortByAdded<Source extends Pick<Book, 'createdAt'>>(
  books: readonly Source[],
  sort: MaterialSort,
): Source[] {
  return books.toSorted((a, b) => (sort === 'newest' ? b.createdAt - a.createdAt : a.createdAt - b.createdAt))
}

type Searched = Pick<Book, 'title' | 'sourceUrl'>

// Cached, because every key typed searches the whole library, and parsing the addresses is the slow part.
const searchedTexts = new WeakMap<Searched, readonly string[]>()

export function matchesMaterialQuery(book: Searched, query: string): boolean {
  const wanted = query.trim().toLowerCase()
  if (wanted === '') return true
  let texts = searchedTexts.get(book)
  if (!texts) {
    texts = [book.title.toLowerCase(), sourceHost(book.sourceUrl)?.toLowerCase() ?? '']
    searchedTexts.set(book, texts)
  }
  return texts.some((text) => text.includes(wanted))
}

/** An empty list of formats or topics lets everything through. */
export function filterMaterials<Source extends Pick<Book, 'id' | 'format'>>(
  books: readonly Source[],
  formats: readonly string[],
  topics: readonly string[],
  topicsByBook: TopicsByBook,
): readonly Source[] {
  if (formats.length === 0 && topics.length === 0) return books
  return books.filter(({ id, format }) => {
    if (formats.length > 0 && !formats.includes(format)) return false
    const own = topicsByBook.get(id) ?? [UNCLASSIFIED_FILTER]
    return topics.length === 0 || own.some((topic) => topics.includes(topic))
  })
}

/** Returns the source's site, or its format when it has none. */
export function sourceLabel(book: Pick<Book, 'sourceUrl' | 'format'>): string {
  return sourceHost(book.sourceUrl) ?? formatLabel(book.format)
}
