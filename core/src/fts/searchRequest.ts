// The requests and results of both passage indexes. They have a file of their own, since the page needs these types and
// cannot load the word segmenter.

export interface ChunkSearchRequest {
  bookId: string
  topK: number
  /** The chapters to search. Without a list the whole book is searched; with an empty one, nothing. */
  chapterChunkIds?: readonly string[] | null | undefined
}

export interface FtsRequest extends ChunkSearchRequest {
  query: string
}

export interface ScoredChunk {
  chunkId: string
  /** Larger is better. */
  score: number
}

export function asksForNothing({ topK, chapterChunkIds }: ChunkSearchRequest): boolean {
  return topK <= 0 || chapterChunkIds?.length === 0
}

/** Returns the SQL condition on `chunk_id` that limits a search to the request's chapters. */
export function chapterCondition({ chapterChunkIds }: ChunkSearchRequest): { sql: string; params: string[] } {
  if (!chapterChunkIds) return { sql: '', params: [] }
  return {
    sql: 'AND chunk_id IN (SELECT id FROM paragraph_chunks WHERE chapter_chunk_id IN (SELECT value FROM json_each(?)))',
    params: [JSON.stringify(chapterChunkIds)],
  }
}
