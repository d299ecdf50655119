// Finds the passages of one book that share words with a query, ranked by BM25.

import type { DbReader } from '../db/connection.ts'
import { messageOf } from '../messageOf.ts'
import { ftsTokenize } from './chunkTokens.ts'
import { asksForNothing, chapterCondition, type FtsRequest, type ScoredChunk } from './searchRequest.ts'

/** The first and the last row of the index that belong to a book. Rows of other books may lie between them. */
interface RowRange {
  bookId: string
  first: number
  last: number
}

const knownRanges = new WeakMap<DbReader, { version: string; byBook: Promise<Map<string, RowRange>> }>()

/** Never fails: a book that the index cannot answer for is searched by its vectors alone. */
export async function searchChunksFts(db: DbReader, request: FtsRequest): Promise<{ results: ScoredChunk[] }> {
  const tokens = ftsTokenize(request.query)
  if (tokens === '' || asksForNothing(request)) return { results: [] }
  // The words are quoted, so that none is read as an operator.
  const anyToken = tokens
    .split(' ')
    .map((token) => `"${token.replaceAll('"', '""')}"`)
    .join(' OR ')
  const chapters = chapterCondition(request)
  try {
    const range = (await rowRanges(db)).get(request.bookId)
    if (!range) return { results: [] }
    const rows = await db.select<{ chunkId: string; bm25: number }>(
      `SELECT chunk_id AS chunkId, bm25(chunk_fts) AS bm25 FROM chunk_fts
       WHERE chunk_fts MATCH ? AND rowid BETWEEN ? AND ? AND book_id = ? ${chapters.sql}
       ORDER BY 2 LIMIT ?`,
      [anyToken, range.first, range.last, request.bookId, ...chapters.params, request.topK],
    )
    return { results: rows.map(({ chunkId, bm25 }) => ({ chunkId, score: -bm25 })) }
  } catch (error) {
    console.warn(`[fts] searchChunksFts 降级为空（表未就绪或 MATCH 语法异常）: ${messageOf(error)}`)
    return { results: [] }
  }
}

/**
 * The index can skip by row number only: without bounds, the query for each book would walk the matches of all books.
 * Finding the bounds reads the whole index once, so they are kept until this or another connection has written.
 */
async function rowRanges(db: DbReader): Promise<Map<string, RowRange>> {
  const [row] = await db.select<{ version: string }>(
    "SELECT total_changes() || ' ' || data_version AS version FROM pragma_data_version",
  )
  const version = row?.version ?? ''
  const known = knownRanges.get(db)
  if (known?.version === version) return known.byBook
  const byBook = db
    .select<RowRange>('SELECT book_id AS bookId, MIN(rowid) AS first, MAX(rowid) AS last FROM chunk_fts GROUP BY 1')
    .then((ranges) => new Map(ranges.map((range) => [range.bookId, range])))
  knownRanges.set(db, { version, byBook })
  byBook.catch(() => knownRanges.delete(db)) // the caller gets the error; the next call tries again
  return byBook
}
