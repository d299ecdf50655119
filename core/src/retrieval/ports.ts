// The search pipeline's only access to the database and the embedding service. Each process provides its connection,
// its searches in the two indexes, and the texts for its log.

import type { DbReader } from '../db/connection.ts'
import type { FtsRequest, ScoredChunk } from '../fts/searchRequest.ts'
import type { VectorAnswer, VectorRequest } from '../vector/chunkVectors.ts'
import { type ChunkRow, loadAllChunksOfBook, loadChunksByIds } from './chunkRows.ts'
import type { EmbeddingClient } from './embeddingClient.ts'

type Ids = readonly string[]

export type QueryClient = Pick<EmbeddingClient, 'embedQuery' | 'rerank'>

export interface RetrievalPorts extends QueryClient {
  vectorSearch(
    bookId: string,
    embedding: readonly number[],
    topK: number,
    chapterChunkIds?: Ids,
  ): Promise<ScoredChunk[]>
  ftsSearch(bookId: string, query: string, topK: number, chapterChunkIds?: Ids): Promise<ScoredChunk[]>
  /**
   * The map may lack ids whose passage no longer exists; the pipeline skips those, so callers must
   * not expect one entry per id.
   */
  loadChunksByIds(ids: Ids): Promise<Map<string, ChunkRow>>
  loadAllChunksOfBook(bookId: string, chapterChunkIds?: Ids): Promise<ChunkRow[]>
  /** Returns null if the length is unknown. */
  getBookIndexedChars(bookId: string): Promise<number | null>
  /**
   * Null covers both a book without a stored language and a failed read.
   */
  getBookLanguage(bookId: string): Promise<string | null>
}

export interface PortsSetup {
  db: DbReader
  client: QueryClient
  /**
   * Besides the results, the answer counts the vectors that were skipped; a count above 0 is
   * logged, and the search goes on with the rest.
   */
  searchVectors(request: VectorRequest): Promise<VectorAnswer>
  searchWords(request: FtsRequest): Promise<{ results: ScoredChunk[] }>
  warnings: {
    skippedVectors(count: number): string
    unknownChars(bookId: string): string
    unknownLanguage(bookId: string): string
  }
}

/** The ports read a book's length and language once and cache them. */
export function createRetrievalPorts({ db, client, searchVectors, searchWords, warnings }: PortsSetup): RetrievalPorts {
  return {
    async vectorSearch(bookId, queryEmbedding, topK, chapterChunkIds) {
      const { results, skipped } = await searchVectors({ bookId, queryEmbedding, topK, chapterChunkIds })
      if (skipped > 0) console.warn(warnings.skippedVectors(skipped))
      return results
    },
    async ftsSearch(bookId, query, topK, chapterChunkIds) {
      return (await searchWords({ bookId, query, topK, chapterChunkIds })).results
    },
    loadChunksByIds: (ids) => loadChunksByIds(db, ids),
    loadAllChunksOfBook: (bookId, chapterChunkIds) => loadAllChunksOfBook(db, bookId, chapterChunkIds),
    getBookIndexedChars: bookFact<number>(
      db,
      'SELECT COALESCE(SUM(char_count), 0) AS value FROM paragraph_chunks WHERE book_id = ?',
      warnings.unknownChars,
    ),
    getBookLanguage: bookFact<string>(db, 'SELECT language AS value FROM books WHERE id = ?', warnings.unknownLanguage),
    // Called through the client rather than passed as bare functions, so that its methods keep
    // their `this`.
    embedQuery: (text) => client.embedQuery(text),
    rerank: (query, documents) => client.rerank(query, documents),
  }
}

/** Returns a function that caches what it reads, but not its errors. */
function bookFact<T>(db: DbReader, sql: string, warning: (bookId: string) => string) {
  // Each call of `bookFact` has its own map, which lives as long as the ports. A length or
  // language that changes later is not noticed until new ports are created.
  const known = new Map<string, T | null>()
  return async (bookId: string): Promise<T | null> => {
    // Tests for the key, not the value, because null is a valid cached answer. Calls that overlap
    // before the first read ends each run the query.
    if (!known.has(bookId)) {
      try {
        // A book without passages has the length 0, since the sum is coalesced, while a book
        // without a row in `books` has the language null.
        const [row] = await db.select<{ value: T | null }>(sql, [bookId])
        known.set(bookId, row?.value ?? null)
      } catch (error) {
        // Nothing is stored here, so the next call reads again. This call returns null, and a book
        // of unknown length is then searched instead of being read whole.
        console.warn(warning(bookId), error)
      }
    }
    return known.get(bookId) ?? null
  }
}
