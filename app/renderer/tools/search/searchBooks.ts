// The interface's book search for tools: the passages that answer a question together with those beside the best of
// them, or a reading by the table of contents. When the outside service cannot be used, it finds nothing and says
// nothing.

import { BOOK_SEARCH_TOP_K } from '@quillmere/core/retrieval/constants.ts'
import { withoutRepeats } from '@quillmere/core/retrieval/ranking.ts'
import type { SearchBooksInput } from '@quillmere/core/tools/records.ts'
import { bookRef, parseRef } from '@quillmere/core/tools/refs.ts'
import { type BookHit, fetchNeighborChunks, getChapterChunkIds, searchAcrossBooks, searchBookHits } from './bookHits.ts'
import { type BookSearchResult, hitToBookResult, type SearchAction } from './bookResults.ts'
import { searchCoverage } from './coverage.ts'

/** The best results, whose neighbours are added. */
const NEIGHBOR_ANCHORS = 2
const MAX_RESULTS_WITH_NEIGHBORS = 8

export interface BookSearchInput extends SearchBooksInput {
  action: SearchAction
  /** The targets that take the place of those in the action, even when the list is empty. */
  resolvedTargetRefs?: readonly string[]
  evidenceGoal?: 'relevance' | 'coverage'
}

const OPERATIONS = {
  searchSimilarChunks: searchBookHits,
  searchAcrossBooks,
  getChapterChunkIds,
  searchCoverage,
  fetchNeighborChunks,
}

type Operations = typeof OPERATIONS

export async function searchBooks(input: BookSearchInput, options?: Partial<Operations>): Promise<BookSearchResult[]> {
  const operations = { ...OPERATIONS, ...options }
  const { searchableBookIds, action, bookTitles } = input
  const named = input.resolvedTargetRefs ?? action.targetRefs ?? []
  const targetRefs = named.length > 0 ? named : searchableBookIds.map(bookRef)
  const namedBookIds = new Set(targetRefs.map(bookIdOf))
  const bookIds = searchableBookIds.filter((id) => namedBookIds.has(id))
  if (bookIds.length === 0) return []

  if (input.evidenceGoal === 'coverage') {
    const searchable = new Set<string | null>(bookIds)
    const readable = targetRefs.filter((ref) => searchable.has(bookIdOf(ref)))
    return readByContents(readable, action, operations)
  }

  const hits = withoutRepeats(await findHits(bookIds, targetRefs, action.query, operations))
  const results = hits.map((hit, rank) => hitToBookResult(hit, action, bookTitles, { rank, origin: 'search_anchor' }))
  try {
    return [...results, ...(await expandStructuralNeighbors(results, input, operations.fetchNeighborChunks))]
  } catch (error) {
    console.warn('[search] Structural neighbor expansion failed; returning search anchors only:', error)
    return results
  }
}

function bookIdOf(ref: string): string | null {
  const parsed = parseRef(ref)
  return parsed?.kind === 'book' || parsed?.kind === 'chapter' ? parsed.id : null
}

/**
 * Searches the targets. A chapter narrows the search only if it is the one target; several chapters stand for their
 * books.
 */
async function findHits(
  bookIds: readonly string[],
  targetRefs: readonly string[],
  query: string,
  operations: Operations,
): Promise<BookHit[]> {
  const [bookId = ''] = bookIds
  if (bookIds.length > 1) return operations.searchAcrossBooks(bookIds, query, BOOK_SEARCH_TOP_K, { rerank: true })
  const chapterHref = targetRefs.length === 1 ? parseRef(targetRefs[0])?.extra : undefined
  const chapterChunkIds = chapterHref ? await operations.getChapterChunkIds(bookId, chapterHref) : undefined
  if (chapterChunkIds?.length === 0) return []
  return operations.searchSimilarChunks(bookId, query, BOOK_SEARCH_TOP_K, { rerank: true, chapterChunkIds })
}

/** Returns the results to append. A book that was read whole has no neighbours to add. */
async function expandStructuralNeighbors(
  results: readonly BookSearchResult[],
  { action, bookTitles }: BookSearchInput,
  fetchNeighbors: Operations['fetchNeighborChunks'],
): Promise<BookSearchResult[]> {
  const room = MAX_RESULTS_WITH_NEIGHBORS - results.length
  if (room <= 0) return []
  const anchorIds = results
    .filter((result) => !result.directRead)
    .slice(0, NEIGHBOR_ANCHORS)
    .map((result) => result.book.chunkId)
  const neighbors = await fetchNeighbors(anchorIds)
  const seen = new Set(results.map((result) => result.resultRef))
  return withoutRepeats(anchorIds.flatMap((id) => neighbors.get(id) ?? []))
    .map((hit) => hitToBookResult(hit, action, bookTitles, { origin: 'structural_neighbor' }))
    .filter((result) => !seen.has(result.resultRef))
    .slice(0, room)
}

/**
 * Reads whole books first, each on its own, and then the chapters, those of one book together, since they share a
 * budget.
 */
async function readByContents(
  targetRefs: readonly string[],
  { actionId }: SearchAction,
  operations: Operations,
): Promise<BookSearchResult[]> {
  const { book = [], chapter = [] } = Object.groupBy(targetRefs, (ref) => parseRef(ref)?.kind ?? 'none')
  const groups = [...book.map((ref) => [ref]), ...Map.groupBy(chapter, bookIdOf).values()]
  const answers = await Promise.all(
    groups.map((group) =>
      operations.searchCoverage({
        actionId,
        targetRef: group[0] ?? '',
        ...(group.length > 1 && { targetRefs: group }),
      }),
    ),
  )
  return answers.flatMap(({ results, contextText }) =>
    results.map((result, index) => (index === 0 && contextText ? { ...result, coverageContext: contextText } : result)),
  )
}
