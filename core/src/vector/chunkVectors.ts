// Stores the vectors of passages, and finds the nearest by comparing a query with every vector of a book.

import type { DbReader } from '../db/connection.ts'
import { type Executor, inTransaction } from '../db/transaction.ts'
import { asksForNothing, type ChunkSearchRequest, chapterCondition, type ScoredChunk } from '../fts/searchRequest.ts'
import { messageOf } from '../messageOf.ts'
import { blobToF32, checkDim, cosineSimilarity, f32ToBlob } from './vectors.ts'

/** So many vectors take about four megabytes. Those of a large book are never in memory all at once. */
const VECTORS_PER_READ = 1000

export interface VectorRequest extends ChunkSearchRequest {
  queryEmbedding: readonly number[]
}

export interface VectorAnswer {
  /** Best first. */
  results: ScoredChunk[]
  /** The number of stored vectors that are damaged, or of another length than the query. */
  skipped: number
}

export interface ChunkEmbedding {
  chunkId: string
  bookId: string
  embedding: readonly number[]
  dim: number
  model: string
  /** Milliseconds since the epoch. */
  createdAt: number
}

interface StoredVector {
  rowid: number
  chunkId: string
  embedding: Uint8Array
  dim: number
}

export async function searchSimilarChunks(db: DbReader, request: VectorRequest): Promise<VectorAnswer> {
  if (request.queryEmbedding.length === 0) throw new Error('query_embedding 为空')
  if (asksForNothing(request)) return { results: [], skipped: 0 }
  const query = Float32Array.from(request.queryEmbedding)
  const hits: ScoredChunk[] = []
  let skipped = 0
  for await (const vectors of storedVectors(db, request)) {
    for (const vector of vectors) {
      const score = compare(query, vector)
      if (score === null) skipped++
      else hits.push({ chunkId: vector.chunkId, score })
    }
  }
  return { results: hits.sort((a, b) => b.score - a.score).slice(0, request.topK), skipped }
}

/** Stores all vectors or none. A passage's earlier vector is replaced. */
export async function writeChunkEmbeddingsBatch(db: Executor, embeddings: readonly ChunkEmbedding[]): Promise<void> {
  await inTransaction(db, async () => {
    for (const { chunkId, bookId, embedding, dim, model, createdAt } of embeddings) {
      try {
        checkDim(embedding.length, dim)
      } catch (error) {
        throw new Error(`chunk ${chunkId}: ${messageOf(error)}`)
      }
      await db.execute(
        `INSERT INTO chunk_embeddings (chunk_id, book_id, embedding, dim, model, created_at) VALUES (?, ?, ?, ?, ?, ?)
         ON CONFLICT (chunk_id) DO UPDATE
         SET embedding = excluded.embedding, dim = excluded.dim, model = excluded.model, created_at = excluded.created_at`,
        [chunkId, bookId, f32ToBlob(embedding), dim, model, createdAt],
      )
    }
  })
}

async function* storedVectors(db: DbReader, request: VectorRequest): AsyncGenerator<StoredVector[]> {
  const chapters = chapterCondition(request)
  let after: number | undefined = 0
  while (after !== undefined) {
    const vectors: StoredVector[] = await db.select(
      `SELECT rowid, chunk_id AS chunkId, embedding, dim FROM chunk_embeddings
       WHERE book_id = ? AND rowid > ? ${chapters.sql} ORDER BY rowid LIMIT ${VECTORS_PER_READ}`,
      [request.bookId, after, ...chapters.params],
    )
    yield vectors
    after = vectors[VECTORS_PER_READ - 1]?.rowid
  }
}

/** Returns null and logs a warning if the vector cannot be compared. */
function compare(query: Float32Array, { chunkId, embedding, dim }: StoredVector): number | null {
  if (query.length !== dim) {
    console.warn(`[search] 跳过 chunk=${chunkId}: query 维度 ${query.length} 与存储 dim ${dim} 不符`)
    return null
  }
  try {
    const score = cosineSimilarity(query, blobToF32(embedding, dim))
    // Sorting with a single score that is not a number would mix up all the others.
    if (!Number.isFinite(score)) throw new Error('embedding 含 NaN 或无穷大')
    return score
  } catch (error) {
    console.warn(`[search] 跳过损坏向量 chunk=${chunkId}: ${messageOf(error)}`)
    return null
  }
}
