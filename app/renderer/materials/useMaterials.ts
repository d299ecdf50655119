// The sources that the table shows, and the topics they belong to.

import { useCallback, useMemo } from 'react'
import type { Book } from '../library/book.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { topicRelsByBook } from '../wiki/topics/topicRelations.ts'
import { useWikiIndex, useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import { useWikiRoot } from '../wiki/useWikiRoot.ts'
import type { WikiPageEntry } from '../wiki/wikiIndex.ts'
import {
  filterMaterials,
  matchesMaterialQuery,
  sortByAdded,
  type TopicsByBook,
  UNCLASSIFIED_FILTER,
} from './materialList.ts'
import { useMaterialsFilterStore } from './useMaterialsFilterStore.ts'

export interface Materials {
  isLoading: boolean
  rows: readonly Book[]
  /** Null when the wiki folder could not be read, so that no source is taken for unsorted. */
  topics: readonly WikiPageEntry[] | null
  /** Returns null for a source in no topic, undefined while the topics are not known. */
  topicOf: (bookId: string) => WikiPageEntry | null | undefined
  /** The topics chosen in the filter, without those that have been deleted since. */
  topicFilter: readonly string[]
}

const byTitle = new Intl.Collator('zh')
const NO_TOPICS: TopicsByBook = new Map()

export function useMaterials(): Materials {
  const books = useBookStore((state) => state.books)
  const loaded = useBookStore((state) => state.loaded)
  const { query, formats, topics: chosen, sort } = useMaterialsFilterStore()
  const root = useWikiRoot()
  const { index, loading } = useWikiIndex()
  const indexedRoot = useWikiIndexStore((state) => state.indexedRoot)
  const isIndexed = root === null || root === indexedRoot

  const topics = useMemo(
    () => (isIndexed ? index.byType.question.toSorted((a, b) => byTitle.compare(a.title, b.title)) : null),
    [index, isIndexed],
  )
  const topicsByBook = useMemo(() => (isIndexed ? topicRelsByBook(index) : NO_TOPICS), [index, isIndexed])
  const topicFilter = useMemo(
    () =>
      chosen.filter((rel) => isIndexed && (rel === UNCLASSIFIED_FILTER || index.byRel.get(rel)?.type === 'question')),
    [chosen, index, isIndexed],
  )

  const sorted = useMemo(() => sortByAdded(books, sort), [books, sort])
  const rows = useMemo(
    () =>
      filterMaterials(sorted, formats, topicFilter, topicsByBook).filter((book) => matchesMaterialQuery(book, query)),
    [sorted, formats, topicFilter, topicsByBook, query],
  )
  const topicOf = useCallback(
    (bookId: string) => {
      const [rel] = topicsByBook.get(bookId) ?? []
      return isIndexed ? (rel !== undefined && index.byRel.get(rel)) || null : undefined
    },
    [index, isIndexed, topicsByBook],
  )
  return { isLoading: !loaded || (!isIndexed && loading), rows, topics, topicOf, topicFilter }
}
